import type { ChatContext } from '../context';

const PAUSE_MS = 3000;

/** Tells the others of the room that somebody writes here. */
export interface TypingNotice {
  changed(text: string): void;
  stop(): void;
}

export function createTypingNotice({ session }: ChatContext, roomId: string): TypingNotice {
  let callOff = () => {};
  const stop = () => {
    callOff();
    session.stopTyping(roomId);
  };
  return {
    stop,
    changed: (text) => {
      if (!text.trim()) return stop();
      callOff();
      session.startTyping(roomId);
      callOff = session.surroundings.clock.after(PAUSE_MS, () => session.stopTyping(roomId));
    },
  };
}
