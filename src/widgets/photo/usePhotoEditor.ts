import { useEffect, useState } from 'react';
import { canRedo, canUndo, commit, NEW_HISTORY, redo, settle, shownSnapshot, undo } from './history';
import { openPicture } from './openPicture';
import type { Picture } from './renderPhoto';
import type { PhotoEditSnapshot } from './snapshot';

/** The opened photo and everything that was done to it. */
export function usePhotoEditor(file: File) {
  const [picture, setPicture] = useState<Picture | 'unreadable' | null>(null);
  const [history, setHistory] = useState(NEW_HISTORY);

  useEffect(() => {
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
