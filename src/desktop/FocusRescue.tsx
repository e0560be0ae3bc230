import { useEffect, useRef, useState } from 'react';

const REGION = ':is(aside, section, [role=dialog])[tabindex]';

/**
 * When the focused control disappears and nothing else takes the focus, the region that was used last gets it. A control
 * that was only disabled while it worked gets the focus back.
 */
export function FocusRescue() {
  /** The most recently used first. */
  const regions = useRef<HTMLElement[]>([]);
  const [losses, setLosses] = useState(0);

  useEffect(() => {
    let focused: HTMLElement | null = null;
    const remember = () => {
      focused = document.activeElement as HTMLElement | null;
      const region = focused?.closest<HTMLElement>(REGION);
      if (region) regions.current = [region, ...regions.current.filter((old) => old !== region && old.isConnected)];
    };
    const forget = ({ target }: PointerEvent) => {
      if (!focused?.contains(target as Node)) focused = null;
    };
    // Browsers fire no reliable event when the focused element is removed or disabled.
    const changes = new MutationObserver((records) => {
      if (!focused) return;
      if (focused.isConnected) {
        const isConcerned = records.some(({ type, target }) => type === 'attributes' && target.contains(focused));
        // As long as it is disabled, it refuses.
        if (isConcerned && document.activeElement === document.body) focused.focus({ preventScroll: true });
        return;
      }
      focused = null;
      setLosses((count) => count + 1);
    });

    changes.observe(document.body, { childList: true, subtree: true, attributeFilter: ['disabled'] });
    document.addEventListener('focusin', remember);
    document.addEventListener('pointerdown', forget, true);
    return () => {
      changes.disconnect();
      document.removeEventListener('focusin', remember);
      document.removeEventListener('pointerdown', forget, true);
    };
  }, []);

  // In a render of its own, so that the effects that know a better place (a closing dialog's) have run before.
  useEffect(() => {
    if (losses === 0) return;
    for (const region of [...regions.current, ...document.querySelectorAll<HTMLElement>(REGION)]) {
      // A region that is gone or inert refuses the focus.
      if (document.activeElement === document.body) region.focus({ preventScroll: true });
    }
  }, [losses]);

  return null;
}
