import type { ChatContext } from '../chatContext';

const PAUSE_MS = 3000;

/** Lets the other members know that the user is typing, until a pause or `stop`. */
export interface TypingNotice {
  changed(text: string): void;
  stop(): void;
}

export function createTypingNotice({ session }: ChatContext, roomId: string): TypingNotice {
  let cancelTimer = () => {};
  const stop = () => {
    cancelTimer();
    session.stopTyping(roomId);
  };
  return {
    stop,
    changed: (text) => {
      if (!text.trim()) return stop();
      cancelTimer();
      session.startTyping(roomId);
      cancelTimer = session.environment.clock.after(PAUSE_MS, () => session.stopTyping(roomId));
    },
  };
}
