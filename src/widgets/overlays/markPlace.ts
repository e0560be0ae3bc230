import { topBackHandler } from './backHandlers';

/** Texts typed anywhere, letter by letter. */
let inputs = 0;
if (typeof document !== 'undefined') document.addEventListener('input', () => void inputs++, true);

/**
 * Remembers where the person asks for something that takes its time. The returned function tells whether they are
 * still there: nothing was opened or closed over the page since, and nothing was typed. What comes late may change
 * stores and show a notice, but must not pull the screen from under somebody who has gone on.
 */
export function markPlace(): () => boolean {
  const [overlay, typed] = [topBackHandler(), inputs];
  return () => topBackHandler() === overlay && inputs === typed;
}
