import { type RefObject, useEffect, useRef } from 'react';
import { returnFocus } from './focusTrap';

/** A form takes the focus with it when it goes. The element with this ref gets it then, unless the person has moved on. */
export function useFocusAfter<Next extends HTMLElement>(isFormShown: boolean): RefObject<Next | null> {
  const next = useRef<Next>(null);
  const wasShown = useRef(false);
  useEffect(() => {
    if (wasShown.current && !isFormShown) returnFocus(next.current);
    wasShown.current = isFormShown;
  }, [isFormShown]);
  return next;
}
