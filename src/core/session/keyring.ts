import type { Message, OwnUser, PollData, Room, WireMessage, WireRoom } from '../../../protocol/records';

/** The fields of a room record that lead to its keys. */
export type KeyedRoom = Pick<
  Room,
  | 'id'
  | 'type'
  | 'dmPeer'
  | 'createdBy'
  | 'keyEpoch'
  | 'encryptedCode'
  | 'invitedEncryptedCode'
  | 'inviterPublicKeyJwk'
  | 'secretFrom'
  | 'encryptedKeyHistory'
  | 'earlierCodes'
  | 'neededEpochs'
>;

/** Secrets of a room by key epoch. */
export type RoomKeyHistory = ReadonlyMap<number, string>;

/** A key with the epoch it belongs to: whoever seals with the one labels with the other. */
export interface RoomKey {
  key: CryptoKey;
  /** Absent for direct chats. */
  keyEpoch?: number;
}

/** Every secret of a group that this person knows. */
export interface RoomSecrets {
  current: string | null;
  earlier: RoomKeyHistory;
}

/**
 * The one store of keys of a session. It remembers room secrets by epoch, so nothing need be forgotten
 * when a room's key changes: a fresh record is enough.
 */
export interface Keyring {
  setUser(user: OwnUser | null): void;
  setMasterKey(key: CryptoKey | null): void;
  /** The master key, from the vault when it isn't in memory yet. */
  getMasterKey(): Promise<CryptoKey | null>;
  /**
   * For everything that sends texts sealed with the master key (new rooms, own copies of secrets):
   * the key stays the account's until the work is done. Throws a `Failure` when it is missing.
   */
  withMasterKey<Result>(work: (masterKey: CryptoKey) => Promise<Result>): Promise<Result>;
  /** Runs alone, while no such work goes on: for whatever replaces the master key. */
  replacingMasterKey<Result>(work: () => Promise<Result>): Promise<Result>;
  /**
   * The current key of a room, or that of another epoch; never one for the other.
   * Throws a `Failure` for a room that the server calls something else than before.
   */
  roomKey(room: KeyedRoom, keyEpoch?: number): Promise<RoomKey | null>;
  /** The current secret of a group, for its own epoch only, to hand to other members. That of notes to oneself never. */
  resolveRoomSecret(room: KeyedRoom): Promise<string | null>;
  /** Whether other members may get its secret: not if it is a direct chat or the saved notes, whatever the server says. */
  isGroup(room: KeyedRoom): boolean;
  roomSecrets(room: KeyedRoom): Promise<RoomSecrets>;
  /** A secret that this client made and the server accepted. */
  rememberRoomSecret(roomId: string, keyEpoch: number, secret: string): void;
  /** Learns the secrets in a record as it comes from the server, before its plain `code` is dropped. */
  importRoom(room: WireRoom): void;
  /**
   * Never fails: what cannot be read becomes a placeholder. The result's `keyEpoch` is that of the key that
   * opened it, so it also leads to the key of its file, its edits and its poll.
   * A message of a newer epoch than the record's needs a fresh record first.
   */
  decryptMessage(message: WireMessage, room: KeyedRoom | undefined): Promise<Message>;
  /** `keyEpoch` is that of the poll's message, where it is known. */
  decryptPoll(poll: PollData | string, room: KeyedRoom | undefined, keyEpoch?: number): Promise<PollData | null>;
  /** What both people of a direct chat compare, or "" without a usable key on either side. */
  safetyNumber(peerPublicKeyJwk: string): Promise<string>;
  /** The room is gone for this person. Not for a change of its key. */
  forgetRoomKeys(roomId: string): void;
  reset(): void;
}
