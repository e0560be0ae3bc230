import { createContext, useContext } from 'react';

/** What every message of the open chat needs of the screen around it. It changes with the kind of room only. */
export interface RoomScreen {
  /** With one other person, nobody needs names and faces beside the messages. */
  isDirect: boolean;
  openMenu(messageId: string): void;
}

export const RoomScreenContext = createContext<RoomScreen>({ isDirect: false, openMenu: () => undefined });

export function useRoomScreen(): RoomScreen {
  return useContext(RoomScreenContext);
}
