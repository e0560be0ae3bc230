import { createStore } from 'zustand/vanilla';
import type { Sticker } from '../../../protocol/stickers';
import { Failure } from '../../core/failure';
import { createKept, type Kept } from '../../widgets/overlays/keptState';
import type { BgEditor } from '../editor/bgEditor';
import { isAnimatedStickerFile } from '../preparation/animatedFiles';
import type { StudioFrame } from './studioFrame';
import type { Uploads } from './uploads';

export interface StickerEditQueue {
  files: File[];
  index: number;
  packId: string;
  /** Whether the editor cuts the background when it opens. */
  autoCut: boolean;
  /** Deleted once its edited copy is stored. */
  replaces?: Sticker;
}

interface EditState {
  queue: StickerEditQueue | null;
  /** The editor of the current picture, with what was cut so far. */
  work: Kept<BgEditor>;
  saving: boolean;
  /** The sticker whose file is being fetched for the editor. */
  openingId: string | null;
}

/** The pictures that wait for the background editor. */
export function createEditQueue(frame: StudioFrame, { addStickersToPack }: Uploads) {
  const { client } = frame;
  const store = createStore<EditState>(() => ({ queue: null, work: createKept(), saving: false, openingId: null }));
  const waiting: StickerEditQueue[] = [];

  function show(queue: StickerEditQueue | null): void {
    store.getState().work.getState()?.close();
    store.setState({ queue, work: createKept() });
  }

  /** The files are looked at first. By then the editor may hold other work, which must not be lost. */
  function start(queue: StickerEditQueue): void {
    if (store.getState().queue) waiting.push(queue);
    else show(queue);
  }

  /** The editor would keep only the first frame of an animation, so those go up as they are. */
  async function openManualBgQueue(packId: string, picked: File[]): Promise<void> {
    const files: File[] = [];
    const animated: File[] = [];
    frame.clearError();
    for (const file of picked) ((await isAnimatedStickerFile(file)) ? animated : files).push(file);
    if (files.length > 0) start({ files, index: 0, packId, autoCut: frame.store.getState().removeBg });
    if (animated.length > 0) await addStickersToPack(packId, animated, 'Не удалось загрузить GIF-стикер');
  }

  async function reeditStickerBackground(sticker: Sticker): Promise<void> {
    if (store.getState().openingId) return;
    const isSameTab = frame.markTab();
    frame.clearError();
    store.setState({ openingId: sticker.id });
    try {
      const blob = await client.getStickerBlob(sticker.imageUrl, sticker.packId);
      const file = new File([blob], `sticker_${sticker.id}.png`, { type: blob.type || 'image/png' });
      if (await isAnimatedStickerFile(file)) throw new Failure('У анимированного стикера нельзя изменить фон');
      // Whoever has gone on meanwhile must not find the editor over their work.
      if (isSameTab()) start({ files: [file], index: 0, packId: sticker.packId, autoCut: false, replaces: sticker });
    } catch (error) {
      frame.showFailure(error, 'Не удалось открыть стикер для редактирования фона');
    }
    store.setState({ openingId: null });
  }

  /** After a failure the editor stays on its picture. */
  async function save(file: File, hasTransparency: boolean): Promise<void> {
    const { queue, saving } = store.getState();
    if (!queue || saving) return;
    frame.clearError();
    store.setState({ saving: true });
    try {
      if (queue.replaces) await client.replaceSticker(queue.replaces, file, hasTransparency);
      else await client.uploadStickerToPack(queue.packId, file, hasTransparency);
      if (store.getState().queue === queue) advance();
    } catch (error) {
      frame.showFailure(error, 'Не удалось сохранить стикер');
    }
    store.setState({ saving: false });
  }

  function advance(): void {
    const { queue } = store.getState();
    if (queue && queue.index + 1 < queue.files.length) show({ ...queue, index: queue.index + 1 });
    else close();
  }

  function skip(): void {
    frame.clearError();
    advance();
  }

  function close(): void {
    const { queue } = store.getState();
    if (queue) frame.selectPack(queue.packId);
    show(waiting.shift() ?? null);
  }

  /** With the sign-out: what the editor is just saving must not go out in the next person's name. */
  const end = () => show(null);

  return { store, openManualBgQueue, reeditStickerBackground, save, skip, close, end };
}
