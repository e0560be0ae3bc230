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
  const typed = inputs;
  let overlay = topBackHandler();
  // What the same press closes, such as the profile it was made in, is gone by then.
  setTimeout(() => {
    overlay = topBackHandler();
  });
  return () => topBackHandler() === overlay && inputs === typed;
}
