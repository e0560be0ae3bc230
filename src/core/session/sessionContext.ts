import type { StoreApi } from 'zustand/vanilla';
import type { OwnUser, Room, WireRoom } from '../../../protocol/records';
import { MissingKey } from '../failure';
import type { KeyedMutex } from '../tools/mutex';
import type { Channel } from './channel';
import type { Environment } from './environment';
import type { Journal } from './journal';
import type { Keyring } from './keyring';
import type { LayoutPolicy } from './layoutPolicy';
import type { Retries } from './retries';
import type { SessionEvent } from './sessionEvent';
import type { SessionState } from './sessionState';

/** What the parts of a session share. Each part is made once from it and keeps only what is its own. */
export interface SessionContext {
  readonly environment: Environment;
  readonly store: StoreApi<SessionState>;
  readonly keyring: Keyring;
  getPolicy(): LayoutPolicy;
  /**
   * The one way to change the user: also stores the record and notifies the keyring.
   * A new person opens the event channel, nobody closes it.
   */
  setSessionUser(user: OwnUser | null): void;
  /** Answers lack the own keys, so they are merged and never replace the record. */
  mergeSessionUser(patch: Partial<OwnUser>): OwnUser | null;
  patchRoom(roomId: string, patch: Partial<Room>): void;
  /** The newest records straight from the server; throws when they can't be had. */
  fetchRooms(): Promise<WireRoom[]>;
  /** Loads the rooms into the store: once, and after a failure again until they are there. Settles with the first try. */
  loadRooms(): Promise<void>;
  /** The same for whoever can go on with the old list: it never fails. */
  reloadRooms(): Promise<void>;
  readonly retries: Retries;
  /** A sentence for the screen that no operation is waiting for. */
  notice(text: string): void;
}

/** The context, and what the parts that handle server events need besides. */
export interface SessionCore extends SessionContext {
  readonly channel: Channel;
  readonly journal: Journal;
  /** Runs what the events of a room do one after the other, and those of different rooms side by side. */
  readonly inRoomOrder: KeyedMutex<string>;
  /** Lets an event change the state, and does what follows from it. */
  apply(event: SessionEvent): Promise<void>;
}

/**
 * What stays on the device for the same person's next sign-in. Sealed messages tell nothing, and whoever sent them
 * didn't choose to sign out.
 */
export type KeptAtLogout = 'nothing' | 'sealed messages' | 'everything';

export function missingKeyFailure({ store, getPolicy }: SessionContext): MissingKey {
  const { texts } = getPolicy();
  return new MissingKey(store.getState().user?.isDev ? texts.missingKeyForDevelopers : texts.missingKey);
}
