import { createSliceDecoder, type GifFrameDecoder } from './frameDecoder';
import { type PlaybackClock, startPlaybackClock } from './playbackClock';
import { findFrameAtElapsed, hasEnded } from './timeline';

export interface GifEntry {
  slotIdx: number;
  url: string;
}

export interface SyncedGifGroupOptions {
  entries: readonly GifEntry[];
  /** Asked at every draw. */
  getCanvas(slot: number): HTMLCanvasElement | null;
  /** Playback pauses while it is off screen. */
  containerEl: Element | null;
  /** The slots whose canvas has been drawn. All others must keep showing their plain picture. */
  onSyncedChange(slots: ReadonlySet<number>): void;
}

export interface SyncedGifGroup {
  /** Call when a canvas has appeared: a group that has played to its end would not notice. */
  redraw(): void;
  dispose(): void;
}

interface Tile {
  slot: number;
  decoder: GifFrameDecoder;
  shown?: { canvas: HTMLCanvasElement; frame: number };
}

/** A single GIF has nothing to keep in step with. */
const MIN_GROUP_SIZE = 2;

/** Plays GIFs on one clock, so that the tiles of a panorama move as one picture. Failures leave plain pictures. */
export function createSyncedGifGroup(options: SyncedGifGroupOptions): SyncedGifGroup {
  const { entries, getCanvas, containerEl, onSyncedChange } = options;
  const tiles: Tile[] = [];
  let clock: PlaybackClock | null = null;
  let syncedCount = 0;
  let isRendering = false;
  let isDisposed = false;
  /** Tiles that are scrolled out of sight rest, and catch up when they come back. */
  const outOfSight = new WeakSet<Element>();
  const observer = new IntersectionObserver((changes) => {
    for (const { target, isIntersecting } of changes) {
      if (isIntersecting) outOfSight.delete(target);
      else outOfSight.add(target);
    }
    clock?.requestTick();
  });

  async function start(): Promise<void> {
    await Promise.all(entries.map(load));
    if (tiles.length < MIN_GROUP_SIZE) return dispose();
    await show(0);
    if (isDisposed) return;
    clock = startPlaybackClock(containerEl, tick);
    clock.requestTick();
  }

  async function load({ slotIdx, url }: GifEntry): Promise<void> {
    const decoder = await createSliceDecoder(url);
    if (isDisposed) decoder?.dispose();
    else if (decoder) tiles.push({ slot: slotIdx, decoder });
  }

  /** The next tick is asked for only after this one has drawn: a slow decoder lowers the frame rate and queues nothing. */
  async function tick(elapsedMs: number): Promise<void> {
    if (isRendering) return clock?.requestTick();
    isRendering = true;
    await show(elapsedMs);
    isRendering = false;
    if (!tiles.every(({ decoder }) => hasEnded(decoder, elapsedMs))) clock?.requestTick();
  }

  /** Waits for the slowest tile and draws all in one go, so that no refresh shows two different moments. */
  async function show(elapsedMs: number): Promise<void> {
    const due = tiles
      .map((tile) => ({ tile, frame: findFrameAtElapsed(tile.decoder, elapsedMs) }))
      .filter(({ tile, frame }) => needsDrawing(tile, frame));
    const rendered = await Promise.all(due.map(({ tile, frame }) => tile.decoder.renderFrameToSource(frame)));
    for (const [index, { tile, frame }] of due.entries()) {
      const picture = rendered[index];
      if (picture && !isDisposed) draw(tile, frame, picture.source);
      picture?.close();
    }
    if (!isDisposed) reportSynced();
  }

  function needsDrawing({ slot, shown }: Tile, frame: number): boolean {
    const canvas = getCanvas(slot);
    if (!canvas) return false;
    return shown?.canvas !== canvas || (shown.frame !== frame && !outOfSight.has(canvas));
  }

  function draw(tile: Tile, frame: number, source: CanvasImageSource): void {
    const canvas = getCanvas(tile.slot);
    const context = canvas?.getContext('2d');
    if (!canvas || !context) return;
    const { width, height } = tile.decoder;
    // Setting a size allocates the canvas anew, even when it is the same.
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
    context.clearRect(0, 0, width, height);
    context.drawImage(source, 0, 0, width, height);
    canvas.dataset.qelGifFrame = String(frame);
    if (tile.shown?.canvas !== canvas) observer.observe(canvas);
    tile.shown = { canvas, frame };
  }

  function reportSynced(): void {
    const slots = tiles.filter(({ shown }) => shown).map(({ slot }) => slot);
    if (slots.length === syncedCount) return;
    syncedCount = slots.length;
    onSyncedChange(new Set(slots));
  }

  function dispose(): void {
    isDisposed = true;
    observer.disconnect();
    clock?.dispose();
    clock = null;
    for (const { decoder } of tiles.splice(0)) decoder.dispose();
  }

  if (entries.length >= MIN_GROUP_SIZE) void start();
  return { redraw: () => clock?.requestTick(), dispose };
}
