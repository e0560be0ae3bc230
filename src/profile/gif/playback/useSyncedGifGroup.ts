import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react';
import { createSyncedGifGroup, type GifEntry, type SyncedGifGroup } from './syncedGifGroup';

export interface SyncedGifBinding {
  /** The `ref` of the element around the tiles. Nothing plays without it, or while it is off screen. */
  containerRef(element: Element | null): void;
  /** Every entry's tile lays a canvas over its picture and registers it, and null when it goes. */
  registerCanvas(slot: number, canvas: HTMLCanvasElement | null): void;
  /** Only these tiles show their canvas instead of their picture. */
  syncedSlots: ReadonlySet<number>;
}

const NO_SLOTS: ReadonlySet<number> = new Set();

/** Plays the GIFs of some tiles in step. The entries are compared by value, so the list may be new at every render. */
export function useSyncedGifGroup(entries: readonly GifEntry[]): SyncedGifBinding {
  const identity = entries.map(({ slotIdx, url }) => `${slotIdx}:${url}`).join('|');
  const [container, setContainer] = useState<Element | null>(null);
  const [synced, setSynced] = useState<{ identity: string; slots: ReadonlySet<number> } | null>(null);
  const [canvases] = useState(() => new Map<number, HTMLCanvasElement>());
  const group = useRef<SyncedGifGroup | null>(null);
  const currentEntries = useEffectEvent(() => entries);

  useEffect(() => {
    if (!container) return;
    const started = createSyncedGifGroup({
      entries: currentEntries(),
      getCanvas: (slot) => canvases.get(slot) ?? null,
      containerEl: container,
      onSyncedChange: (slots) => setSynced({ identity, slots }),
    });
    group.current = started;
    return () => {
      started.dispose();
      setSynced(null);
    };
  }, [identity, container, canvases]);

  const registerCanvas = useCallback(
    (slot: number, canvas: HTMLCanvasElement | null) => {
      if (canvas) canvases.set(slot, canvas);
      else canvases.delete(slot);
      group.current?.redraw();
    },
    [canvases],
  );

  // New entries are painted once before the effect runs, and their canvases are still empty then.
  const syncedSlots = synced?.identity === identity ? synced.slots : NO_SLOTS;
  return { containerRef: setContainer, registerCanvas, syncedSlots };
}
