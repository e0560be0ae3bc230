import { type ComponentType, useEffect, useEffectEvent, useState } from 'react';
import { showNotice } from '../../../widgets/notices/notices';

/** A component that reading and writing don't wait for. */
interface FetchedOnUse<Props> {
  component: ComponentType<Props> | null;
  fetch(): Promise<void>;
}

const pieces: FetchedOnUse<never>[] = [];

export function fetchedOnUse<Props>(load: () => Promise<ComponentType<Props>>): FetchedOnUse<Props> {
  const piece: FetchedOnUse<Props> = {
    component: null,
    fetch: async () => {
      piece.component ??= await load();
    },
  };
  pieces.push(piece as FetchedOnUse<never>);
  return piece;
}

/** In a quiet moment, so that everything opens at once, also without a connection. */
export function fetchInAdvance(): void {
  for (const piece of pieces) void piece.fetch().catch(() => undefined);
}

/** The component once it is wanted and here. If it cannot be had, the person is told and `onMissing` takes the wish back. */
export function useFetched<Props>(
  piece: FetchedOnUse<Props>,
  isWanted: boolean,
  onMissing: () => void,
): ComponentType<Props> | null {
  const [, redraw] = useState(0);
  const giveUp = useEffectEvent(() => {
    showNotice('Нет подключения к серверу', 'error');
    onMissing();
  });

  useEffect(() => {
    if (!isWanted || piece.component) return undefined;
    let isCurrent = true;
    piece.fetch().then(
      () => isCurrent && redraw((count) => count + 1),
      () => isCurrent && giveUp(),
    );
    return () => {
      isCurrent = false;
    };
  }, [piece, isWanted]);

  return isWanted ? piece.component : null;
}
