import { useEffect, useEffectEvent, useLayoutEffect, useState } from 'react';
import { createStore } from 'zustand/vanilla';

interface PartyScreen {
  /** Whether the layout shows the party's screen. The film floats while it doesn't. */
  isShown: boolean;
  onRequestOpen(): void;
}

const NO_LAYOUT: PartyScreen = { isShown: false, onRequestOpen: () => undefined };

export const partyScreen = createStore<PartyScreen>(() => NO_LAYOUT);

/** The header of the chat that is open on a phone. The floating film starts below it, where it covers old messages. */
export const chatHeader = createStore<{ element: HTMLElement | null }>(() => ({ element: null }));

/** The `ref` of that header. */
export function filmStartsBelow(element: HTMLElement | null): (() => void) | undefined {
  if (!element) return undefined;
  chatHeader.setState({ element });
  return () => {
    if (chatHeader.getState().element === element) chatHeader.setState({ element: null });
  };
}

/** Connects a layout with the stage. Whoever was looking at the party in the previous layout stays with it. */
export function usePartyScreen(isShown: boolean, open: () => void): void {
  // Read while rendering, when the previous layout is still mounted.
  const [wasShown] = useState(partyScreen.getState().isShown);
  const onRequestOpen = useEffectEvent(open);

  useLayoutEffect(() => {
    partyScreen.setState({ isShown, onRequestOpen: () => onRequestOpen() });
    return () => partyScreen.setState(NO_LAYOUT);
  }, [isShown]);

  useEffect(() => {
    if (wasShown) onRequestOpen();
  }, [wasShown]);
}
