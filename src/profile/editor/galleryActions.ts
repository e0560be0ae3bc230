/*
 * Adds and removes gallery pictures and panorama blocks on the server, in operations that take
 * turns through `enqueue`. An answer changes the stored record, the context rebases the drafts on
 * it, and so the steps here read drafts and record anew after a request instead of keeping copies.
 * While a picture uploads, `targetSlot` tells that rebase where it belongs. Panoramas are carried
 * out by the gallery workflows, which get their requests as callbacks; `owesStyle` stays set from
 * the moment a style is kept in the drafts until the workflow's result is shown.
 */
import { Failure, isAbortError, judge, ServerRefusal } from '../../core/failure';
import { excerptFileName } from '../../core/tools/excerpt';
import { fitForUpload } from '../../widgets/photo/fitForUpload';
import { detectImageFormatFromBlob } from '../../widgets/photo/imageFormat';
import { ensureCanonicalImageFile, isImageFileLike } from '../crop/canonicalFile';
import { applyGalleryTileDeletionStyle } from '../gallery/blockEdits';
import { findEmptySlots } from '../gallery/freeSlots';
import {
  type CutPanorama,
  executeAppendPanoramaWorkflow,
  executeDeleteGalleryBlockWorkflow,
  type GalleryBlockDeleteResult,
} from '../gallery/workflows';
import { PROFILE_GALLERY_MAX } from '../presets/gallery';
import type { BlockPlacement } from '../style/blocks';
import { clearTiles, rearrangeTiles } from '../style/moveTiles';
import { type ProfileStyle, resolveProfileStyle } from '../style/profileStyle';
import { trimGallerySlots } from '../style/slots';
import type { EditorContext } from './editorContext';
import { isEqual } from './profileDrafts';

/** Of the pictures that couldn't be added. */
const MAX_NAMED = 3;

const GALLERY_IS_FULL = `Максимум ${PROFILE_GALLERY_MAX} фото в профиле`;

/** The gallery's pictures. They change on the server at once, and the draft's slots follow the stored record. */
export function createGalleryActions(context: EditorContext) {
  const { profile, store, requireUser, enqueue, patchDrafts } = context;
  const getDrafts = () => store.getState().drafts;

  /** One request of several. A refusal without a reason says which one it was. */
  async function runStep<Answer>(request: () => Promise<Answer>, refused: string): Promise<Answer> {
    // Stands outside the `try`: once the owner has signed out, the abort error leaves unchanged
    // and the request isn't sent.
    requireUser();
    try {
      return await request();
    } catch (error) {
      // Only a refusal is reworded. A lost connection or an abort must keep its type, because
      // `run` decides by it whether to offer a repeat or to stay silent.
      throw error instanceof ServerRefusal ? new Failure(context.describeFailure(error, refused)) : error;
    }
  }

  /** Stores the draft's arrangement. The stored captions and badges move with their pictures: the draft may be discarded. */
  function syncSlots(profileMedia: string[]) {
    const stored = requireUser();
    // For each new slot, the stored slot its picture comes from, or -1 for an empty one. Stored
    // ['a'] arranged as ['', '', 'a'] gives [-1, -1, 0].
    const sources = profileMedia.map((url) => (url ? stored.profileMedia.indexOf(url) : -1));
    const profileStyle = rearrangeTiles(resolveProfileStyle(stored), sources);
    return runStep(
      () => profile.updateProfileStyle({ profileStyle, profileMedia }),
      'Не удалось синхронизировать ячейки галереи',
    );
  }

  /** A picture that was removed without a save leaves its caption, badge and block behind. The next must not get them. */
  async function clearEmptySlots() {
    const stored = requireUser();
    const storedStyle = resolveProfileStyle(stored);
    // The extra request is sent only if clearing the empty slots would change the stored style,
    // that is, if something was left behind.
    if (!isEqual(clearTiles(storedStyle, findEmptySlots(stored.profileMedia)), storedStyle)) {
      await syncSlots(trimGallerySlots(stored.profileMedia));
    }
    // The draft is cleared by its own empty slots, which can differ from the stored ones after a
    // move.
    const { style, slots } = getDrafts();
    patchDrafts({ style: clearTiles(style, findEmptySlots(slots)) });
  }

  async function uploadPicture(picked: File, slot: number | undefined): Promise<string> {
    const { file, isGif } = await ensureCanonicalImageFile(picked, 'media');
    const { maxGifMegabytes } = context.policy;
    // A GIF of exactly the limit passes: with 15 that is 15,728,640 bytes, and one more is
    // refused. An infinite limit refuses none.
    if (isGif && file.size > maxGifMegabytes * 1024 * 1024) {
      throw new Failure(`GIF файл слишком большой (максимум ${maxGifMegabytes} МБ)`);
    }
    const picture = await fitForUpload(file);
    // Must come before the upload: afterwards the slot counts as filled, and the leftovers would
    // pass for the new picture's own.
    await clearEmptySlots();
    const { profileMedia } = requireUser();
    context.targetSlot = slot;
    try {
      // A slot that is still filled on the server isn't asked for. The upload then names none, and
      // `targetSlot` alone puts the picture into the wanted slot of the draft.
      await profile.uploadGalleryMedia(picture, slot === undefined || profileMedia[slot] ? undefined : slot);
    } finally {
      // Reset after a failure too, or a later change of the record would steer another picture
      // into this slot.
      context.targetSlot = undefined;
    }
    return isGif ? 'GIF добавлена в профиль' : 'Фото добавлено в профиль';
  }

  /** Takes each uploaded picture out of `files`, so that a retry goes on with the rest. */
  async function uploadBatch(files: Set<File>, requestedSlot: number | undefined): Promise<undefined> {
    const pictures = await keepPictures([...files]);
    if (pictures.length === 0) throw new Failure('Этот файл не открывается как картинка');

    const { slots } = getDrafts();
    const free = findEmptySlots(slots);
    // The requested slot goes first if the draft has it free. With 24, 25 and 26 free and 26
    // requested, the order is 26, 24, 25.
    const targets = [
      ...free.filter((slot) => slot === requestedSlot),
      ...free.filter((slot) => slot !== requestedSlot),
    ];
    const { profileMedia } = requireUser();
    // A picture that was moved in the draft still fills its old slot on the server.
    if (targets.slice(0, pictures.length).some((slot) => profileMedia[slot])) await syncSlots(trimGallerySlots(slots));

    const problems = new Map<string, File[]>();
    for (const picture of pictures) {
      // Thrown outside the `try`, so a full gallery ends the batch instead of counting as a
      // problem of this picture.
      if (targets.length === 0) throw new Failure(GALLERY_IS_FULL);
      try {
        await uploadPicture(picture, targets[0]);
        // Only a success uses up the slot. If the first of three pictures meant for slot 2 is
        // refused, the second gets slot 2.
        targets.shift();
        files.delete(picture);
      } catch (error) {
        // Only what is wrong with this picture lets the others go on.
        if (isAbortError(error) || judge(error) !== 'refused' || pictures.length === 1) throw error;
        const reason = context.describeFailure(error, context.policy.failureTexts.addMedia);
        problems.set(reason, [...(problems.get(reason) ?? []), picture]);
      }
    }
    if (problems.size > 0) throw new Failure(Array.from(problems, describeProblem).join('. '));
  }

  const uploadSlice = async (file: File, slot: number) => {
    const refused = `Не удалось загрузить фрагмент панорамы (#${slot + 1})`;
    const user = await runStep(() => profile.uploadGalleryMedia(file, slot), refused);
    // An answer without a record counts as a failure too, since the workflow is handed that
    // record.
    if (!user) throw new Failure(refused);
    return user;
  };

  // Called when the operation's turn has come, so it describes the drafts as earlier operations
  // left them.
  const describeDrafts = () => ({
    initialUser: requireUser(),
    draftSlots: getDrafts().slots,
    draftStyle: getDrafts().style,
    keepStyle: (style: ProfileStyle) => {
      patchDrafts({ style });
      context.owesStyle = true;
    },
  });

  const showSaved = ({ workingSlots, nextStyle }: GalleryBlockDeleteResult) => {
    patchDrafts({ slots: workingSlots, style: nextStyle });
    context.owesStyle = false;
  };

  return {
    addGalleryMediaFiles: async (files: readonly File[], slot?: number) => {
      const [first] = files;
      if (!first) return;
      // Created once per call, outside `upload`: a retry runs the same closure and finds only the
      // files that are still missing.
      const remaining = new Set(files);
      const upload = () => (context.policy.uploadsBatches ? uploadBatch(remaining, slot) : uploadPicture(first, slot));
      await enqueue('addMedia', upload);
    },

    removeGalleryMediaItem: (url: string) =>
      enqueue('removeMedia', async () => {
        let slot = getDrafts().slots.indexOf(url);
        // The tile can still be moved while the request is under way.
        const stopTracking = store.subscribe(({ drafts }) => {
          // Once the answer has taken the picture out of the drafts, the last slot it was seen in
          // is kept, for clearing its caption below.
          if (drafts.slots.includes(url)) slot = drafts.slots.indexOf(url);
        });
        await profile.removeGalleryMedia(url, true).finally(stopTracking);
        const { slots, style } = getDrafts();
        patchDrafts({
          slots: slots.map((picture) => (picture === url ? '' : picture)),
          style: applyGalleryTileDeletionStyle(style, slot, false),
        });
        return 'Медиа удалено из профиля';
      }),

    /** Takes its turn while the picture is still being cut, so a save waits for it and closing the screen loses nothing. */
    applyPanoramaFiles: (cutting: Promise<CutPanorama | null>) =>
      enqueue('addPanorama', async () => {
        const panorama = await cutting;
        // A cut that yields nothing ends the operation as a success without a sentence, so no
        // notice appears.
        if (!panorama) return undefined;
        const result = await executeAppendPanoramaWorkflow({
          ...describeDrafts(),
          ...panorama,
          customizing: true,
          syncSlots,
          uploadSlice,
          saveProfile: (patch) =>
            runStep(() => profile.updateProfileStyle(patch), 'Панорама загружена, но не удалось сохранить стиль'),
        });
        // The workflow returns this failure as a value; throwing it lets `run` show it.
        if (!result.ok) throw new Failure(result.error);
        showSaved(result);
        return describeNewPanorama(result.blockCount, result.placement, panorama.meta.startSlot);
      }),

    deleteGalleryPanoramaBlock: (blockId: string) =>
      enqueue('deleteBlock', async () => {
        const result = await executeDeleteGalleryBlockWorkflow({
          ...describeDrafts(),
          blockId,
          deleteMediaKeepSlot: (url) =>
            runStep(() => profile.removeGalleryMedia(url, true), 'Не удалось удалить фрагмент блока'),
          saveProfile: (patch) => runStep(() => profile.updateProfileStyle(patch), 'Не удалось обновить список блоков'),
        });
        if (!result) return undefined;
        showSaved(result);
        return 'Блок панорамы удалён';
      }),
  };
}

/**
 * Names at most three files per reason: five files with one reason give three names and "и ещё 2".
 */
function describeProblem([reason, files]: [string, File[]]): string {
  const names = files.slice(0, MAX_NAMED).map(({ name }) => `«${excerptFileName(name, 40)}»`);
  const others = files.length - names.length;
  return `${reason}: ${names.join(', ')}${others > 0 ? ` и ещё ${others}` : ''}`;
}

/**
 * The contents are examined only for files that `isImageFileLike` turns down. The order of choice
 * is kept, because slots are handed out by it.
 */
async function keepPictures(files: readonly File[]): Promise<File[]> {
  const verdicts = await Promise.all(files.map((file) => isImageFileLike(file) || detectImageFormatFromBlob(file)));
  return files.filter((_, place) => verdicts[place]);
}

/**
 * Slots count from 0 and the text from 1. The type check matters because slot 0 is a valid start
 * and reads "#1".
 */
function describeNewPanorama(blockCount: number, placement: BlockPlacement, startSlot?: number | null): string {
  const at = typeof startSlot === 'number' ? ` (с ячейки #${startSlot + 1})` : '';
  if (blockCount <= 1) return `Панорама нарезана и добавлена${at}!`;
  if (placement === 'beside') return `Новая панорама добавлена рядом${at || ' с предыдущей'}!`;
  return `Новая панорама добавлена ниже${at || ' предыдущей'}!`;
}
