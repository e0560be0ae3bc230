import { type RefObject, useEffect, useEffectEvent } from 'react';

/** Closes a popover when a press or the focus goes elsewhere. Its openers toggle it themselves, so they don't count. */
export function useLightDismiss(
  popover: RefObject<HTMLElement | null>,
  isOpener: (target: Element) => boolean,
  onClose: () => void,
): void {
  const closeFromOutside = useEffectEvent(({ target }: Event) => {
    if (target instanceof Element && !popover.current?.contains(target) && !isOpener(target)) onClose();
  });

  useEffect(() => {
    const listening = new AbortController();
    const options = { capture: true, signal: listening.signal };
    document.addEventListener('pointerdown', (event) => closeFromOutside(event), options);
    document.addEventListener('focusin', (event) => closeFromOutside(event), options);
    return () => listening.abort();
  }, []);
}
