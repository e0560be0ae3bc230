import { useEffect, useEffectEvent, useState } from 'react';
import type { FileLease } from '../../core/session/files';
import type { LightboxItem } from './MediaLightbox';

interface PictureState {
  /** The picture this was said of, and which attempt to show it. */
  of: string;
  address?: string;
  outcome?: 'shown' | 'failed';
}

/** The address of the shown picture. A file of a message is held as long as it is shown. */
export function usePictureAddress({ url, open }: LightboxItem) {
  const [attempt, setAttempt] = useState(0);
  const shown = `${attempt} ${url}`;
  const [stored, setState] = useState<PictureState>({ of: shown });
  const state: PictureState = stored.of === shown ? stored : { of: shown };
  const openFile = useEffectEvent(() => open?.());

  useEffect(() => {
    let lease: FileLease | null = null;
    let isShown = true;
    openFile()?.then(
      (file) => {
        if (!isShown) return file.release();
        lease = file;
        setState({ of: shown, address: file.url });
      },
      () => isShown && setState({ of: shown, outcome: 'failed' }),
    );
    return () => {
      isShown = false;
      lease?.release();
    };
  }, [shown]);

  return {
    address: open ? state.address : url,
    outcome: state.outcome,
    finish: (outcome: PictureState['outcome']) => setState({ ...state, outcome }),
    retry: () => setAttempt(attempt + 1),
  };
}
