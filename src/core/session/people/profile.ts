import type { OwnUser } from '../../../../protocol/records';
import { normalizeUsers } from '../../../../protocol/user';
import { Failure } from '../../failure';
import type { SessionCore } from '../context';
import type { Session } from '../session';
import { nameOfPicture, uploadPicture } from './pictures';

export type ProfileActions = Pick<
  Session,
  | 'updateProfile'
  | 'updateProfileStyle'
  | 'uploadAvatar'
  | 'uploadBanner'
  | 'removeBanner'
  | 'uploadCustomBg'
  | 'removeCustomBg'
  | 'uploadGalleryMedia'
  | 'removeGalleryMedia'
  | 'activateDev'
  | 'getDevUsers'
  | 'deleteDevUser'
>;

interface UserAnswer {
  user?: Partial<OwnUser>;
}

export function createProfileActions(core: SessionCore): ProfileActions {
  const { surroundings, store } = core;
  const { server } = surroundings;

  const ownId = () => {
    const { user } = store.getState();
    if (!user) throw new Failure('Пользователь не авторизован');
    return user.id;
  };
  const ownPath = (part: string) => `/api/users/${encodeURIComponent(ownId())}/${part}`;
  const merge = ({ user }: UserAnswer) => (user ? core.mergeSessionUser(user) : null);
  const updateProfile: Session['updateProfile'] = async (patch) =>
    merge(await server.apiFetch<UserAnswer>(ownPath('profile'), patch));

  return {
    updateProfile,
    updateProfileStyle: updateProfile,

    uploadAvatar: async (picture, original) => {
      const form = new FormData();
      form.append('avatar', picture, nameOfPicture('avatar', picture));
      if (original) {
        const type = original.type || picture.type;
        form.append('original', original, nameOfPicture('avatar-original', original, type));
      }
      merge(await uploadPicture<UserAnswer>(server, ownPath('avatar'), form, 'Ошибка загрузки'));
    },
    uploadBanner: async (picture) => {
      const form = new FormData();
      form.append('banner', picture, nameOfPicture('banner', picture));
      merge(await uploadPicture<UserAnswer>(server, ownPath('banner'), form, 'Ошибка загрузки шапки'));
    },
    removeBanner: async () => {
      merge(await server.apiFetch<UserAnswer>(ownPath('banner'), undefined, 'DELETE'));
    },
    uploadCustomBg: async (picture) => {
      const form = new FormData();
      form.append('bg', picture, nameOfPicture('bg', picture));
      return merge(await uploadPicture<UserAnswer>(server, ownPath('bg'), form, 'Ошибка загрузки фона'));
    },
    removeCustomBg: async () =>
      merge(await uploadPicture<UserAnswer>(server, ownPath('bg'), null, 'Ошибка удаления фона')),
    uploadGalleryMedia: async (picture, slot) => {
      const form = new FormData();
      form.append('media', picture, nameOfPicture('media', picture));
      const path = ownPath(slot === undefined ? 'gallery' : `gallery?slot=${slot}`);
      return merge(await uploadPicture<UserAnswer>(server, path, form, 'Ошибка загрузки фото'));
    },
    removeGalleryMedia: async (url, keepSlot = false) => {
      const path = ownPath(`gallery?url=${encodeURIComponent(url)}${keepSlot ? '&keepSlot=1' : ''}`);
      return merge(await server.apiFetch<UserAnswer>(path, undefined, 'DELETE'));
    },

    activateDev: async (code) => {
      const user = merge(await server.apiFetch<UserAnswer>('/api/dev/activate', { userId: ownId(), code }));
      if (!user) throw new Failure('Ошибка сервера');
    },
    getDevUsers: async () => {
      const query = new URLSearchParams({ userId: ownId() });
      const { users } = await server.apiFetch(`/api/dev/users?${query}`);
      return normalizeUsers(users);
    },
    deleteDevUser: async (userId) => {
      const query = new URLSearchParams({ userId: ownId() });
      await server.apiFetch(`/api/dev/users/${encodeURIComponent(userId)}?${query}`, undefined, 'DELETE');
    },
  };
}
