/*
 * Prepares picked files and sends them to a pack, either an existing one or one made for them.
 * Both entry points refuse to start while the frame's store holds a progress, then hand their
 * files to the same sequential loop, which counts the failures. Its outcome decides the banner,
 * and a null outcome means that the batch was cut off and nothing is said.
 */
import { createAbortError, failureText, isAbortError } from '../../core/failure';
import type { ProcessedSticker, StickerProcessOptions } from '../preparation/processStickerImage';
import type { StudioFrame } from './studioFrame';

/**
 * Stands in for a blank name, and is also what the import form starts with.
 */
export const DEFAULT_IMPORT_TITLE = 'Telegram стикеры';

export type PrepareSticker = (file: File, options: StickerProcessOptions) => Promise<ProcessedSticker>;

interface BatchOutcome {
  total: number;
  failed: number;
  /** Of the last failure that had a sentence. */
  reason: string;
}

export type Uploads = ReturnType<typeof createUploads>;

/** Batches of picked files. They go one after another, so that only one picture is held at a time. */
export function createUploads(frame: StudioFrame, prepare: PrepareSticker) {
  const { client, store } = frame;

  /** Preparing takes seconds: by then the upload could go out in the next person's name. */
  async function prepareForAccount(picked: File, options: StickerProcessOptions): Promise<ProcessedSticker> {
    const isSameAccount = client.watchAccount();
    const prepared = await prepare(picked, options);
    // The abort makes runBatch drop the remaining files in silence.
    if (!isSameAccount()) throw createAbortError();
    return prepared;
  }

  /** Goes on after a failed file. Null when the account has signed out meanwhile. */
  async function runBatch(
    packId: string,
    files: File[],
    status: string,
    upload: (file: File, onStatus: (status: string) => void) => Promise<unknown>,
  ): Promise<BatchOutcome | null> {
    const isSameAccount = client.watchAccount();
    const outcome = { total: files.length, failed: 0, reason: '' };
    try {
      for (const [index, file] of files.entries()) {
        const showStatus = (status: string) =>
          store.setState({ progress: { packId, current: index + 1, total: files.length, status } });
        showStatus(status);
        try {
          await upload(file, showStatus);
        } catch (error) {
          // After a sign-out any error ends the batch, since a request may then fail with
          // something other than an abort.
          if (isAbortError(error) || !isSameAccount()) return null;
          outcome.failed += 1;
          // An error without a sentence keeps the reason found before it, so a refusal followed by
          // a raw TypeError still reports the refusal.
          outcome.reason = failureText(error, outcome.reason);
        }
      }
      return outcome;
    } finally {
      // Runs after the null return too. A progress left behind would block later batches.
      store.setState({ progress: null });
    }
  }

  function reportPartialFailure({ total, failed, reason }: BatchOutcome): void {
    if (failed === 0) return;
    frame.showError(
      reason ? `${reason} (ошибок: ${failed} из ${total})` : `Не удалось загрузить ${failed} из ${total} файлов`,
    );
  }

  async function addStickersToPack(
    packId: string,
    files: File[],
    failure = 'Не удалось добавить стикеры',
  ): Promise<void> {
    // Read once, so a switch flipped during the batch doesn't affect its remaining files.
    const { removeBg, progress } = store.getState();
    if (progress) return;
    frame.clearError();
    frame.selectPack(packId);
    const outcome = await runBatch(packId, files, 'Подготовка...', async (picked, onStatus) => {
      const { file, hasTransparency } = await prepareForAccount(picked, { removeBg, onStatus });
      await client.uploadStickerToPack(packId, file, hasTransparency);
    });
    if (!outcome) return;
    // An empty list lands here as well, with 0 equal to 0.
    if (outcome.failed === outcome.total) frame.showError(outcome.reason || failure);
    else reportPartialFailure(outcome);
  }

  /** Makes a new pack of the files, and leaves no empty one behind. */
  async function importStickerFilesManually(files: File[], name: string, isPublic: boolean): Promise<void> {
    if (store.getState().progress) return;
    const { maxTitleLength, maxStickersPerPack } = client.getStickerLimits();
    const title = (name.trim() || DEFAULT_IMPORT_TITLE).slice(0, maxTitleLength);
    const isSameTab = frame.markTab();
    frame.clearBanners();
    // Set before the pack exists, so that a second batch can't start while the server creates it.
    store.setState({ progress: { packId: null, current: 0, total: files.length, status: 'Создание пака...' } });
    const pack = await client.createStickerPack(title, isPublic).catch((error) => {
      store.setState({ progress: null });
      frame.showFailure(error, 'Не удалось создать пак для импорта файлов');
    });
    if (!pack) return;

    const outcome = await runBatch(
      pack.id,
      files.slice(0, maxStickersPerPack),
      'Загрузка стикеров...',
      async (picked, onStatus) => {
        const { file } = await prepareForAccount(picked, { removeBg: false, onStatus });
        await client.uploadStickerToPack(pack.id, file, true);
      },
    );
    if (!outcome) return;
    if (outcome.failed === outcome.total) {
      // A failed deletion is ignored, so the person still learns why the files were not taken.
      await client.deleteStickerPack(pack.id).catch(() => undefined);
      frame.showError(
        outcome.reason || 'Ни один выбранный файл не подошёл (поддерживаются .tgs, .webm, .webp, .gif, .png, .jpg)',
      );
      return;
    }
    // Has to precede showImported: once that has switched the tab to 'mine', an open studio would
    // no longer select the new pack.
    frame.offerPack(pack.id);
    frame.showImported(`Импортировано ${outcome.total - outcome.failed} стикеров в пак «${title}»`, isSameTab());
    reportPartialFailure(outcome);
  }

  return { addStickersToPack, importStickerFilesManually };
}
