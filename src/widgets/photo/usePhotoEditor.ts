/*
 * Opens a photo and keeps its edit history and caption together as one piece of work, which `kept`
 * can hold outside the hook. The caller gets the snapshot to draw and the actions that replace the
 * history; `change` only sets `live`, and `release` settles it.
 */
import { useEffect, useState } from 'react';
import { type Kept, useKeptState } from '../overlays/keptState';
import {
  canRedo,
  canUndo,
  commit,
  type EditHistory,
  NEW_HISTORY,
  type PhotoWork,
  redo,
  settle,
  shownSnapshot,
  undo,
} from './editHistory';
import { openPicture } from './openPicture';
import type { Picture } from './renderPhoto';
import type { PhotoEditSnapshot } from './snapshot';

/** The opened photo and everything that was done to it. */
export function usePhotoEditor(file: File, initialCaption: string, kept?: Kept<PhotoWork>) {
  const [picture, setPicture] = useState<Picture | 'unreadable' | null>(null);
  const [{ history, caption }, setWork] = useKeptState(kept, { history: NEW_HISTORY, caption: initialCaption });
  // Builds on the newest work, so several calls before a render don't lose one another, and the
  // caption survives.
  const setHistory = (change: (before: EditHistory) => EditHistory) =>
    setWork((work) => ({ ...work, history: change(work.history) }));

  useEffect(() => {
    // After another file or an unmount, a late result of the old opening is dropped.
    let isOpen = true;
    openPicture(file).then(
      (opened) => isOpen && setPicture(opened),
      () => isOpen && setPicture('unreadable'),
    );
    return () => {
      isOpen = false;
    };
  }, [file]);

  return {
    picture,
    caption,
    setCaption: (text: string) => setWork((work) => ({ ...work, caption: text })),
    snapshot: shownSnapshot(history),
    canUndo: canUndo(history),
    canRedo: canRedo(history),
    undo: () => setHistory(undo),
    redo: () => setHistory(redo),
    /** One press, one step. */
    edit: (snapshot: PhotoEditSnapshot) => setHistory((before) => commit(settle(before), snapshot)),
    /** Shown at once; a step when `release` follows. */
    change: (live: PhotoEditSnapshot | null) => setHistory((before) => ({ ...before, live })),
    release: () => setHistory(settle),
  };
}
