import { fitForUpload } from '../../widgets/photo/fitForUpload';
import { ensureCanonicalImageFile } from '../crop/canonicalFile';
import type { EditorContext } from './editorContext';

/** What the crop dialog passes on whole. Everything else comes out of it as PNG. */
const ANIMATED_TYPES: Partial<Record<string, string>> = { 'image/gif': 'gif', 'image/webp': 'webp' };

/** Avatar, banner and the own background. They change on the server at once. */
export function createPictureActions({ profile, run, requireUser }: EditorContext) {
  return {
    uploadCroppedAvatarOrBanner: (purpose: 'avatar' | 'banner', cropped: Blob, original?: File) => {
      const extension = ANIMATED_TYPES[cropped.type] ?? 'png';
      const file = new File([cropped], `${purpose}.${extension}`, { type: `image/${extension}` });
      const isGif = extension === 'gif';

      if (purpose === 'banner') {
        return run('uploadBanner', async () => {
          await profile.uploadBanner(file);
          return isGif ? 'GIF-шапка обновлена' : 'Шапка профиля обновлена';
        });
      }
      return run('uploadAvatar', async () => {
        // Without an uncropped picture the server shows the cropped one in its place.
        const uncropped = original && (await fitForUpload(original).catch(() => undefined));
        requireUser();
        await profile.uploadAvatar(file, uncropped);
        return isGif ? 'GIF-аватар обновлён' : 'Аватар обновлён';
      });
    },

    clearProfileBanner: () =>
      run('removeBanner', async () => {
        await profile.removeBanner();
        return 'Шапка возвращена к фону-пресету';
      }),

    uploadCustomProfileBackground: (picked: File) =>
      run('uploadBg', async () => {
        const { file } = await ensureCanonicalImageFile(picked, 'bg');
        const picture = await fitForUpload(file);
        requireUser();
        await profile.uploadCustomBg(picture);
        return 'Фон профиля обновлён';
      }),

    deleteCustomProfileBackground: () =>
      run('removeBg', async () => {
        await profile.removeCustomBg();
        return 'Свой фон удалён';
      }),
  };
}
