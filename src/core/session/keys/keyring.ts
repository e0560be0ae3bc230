import type { Message, OwnUser, PollData, Room, WireMessage, WireRoom } from '../../../../protocol/records';

/** The fields of a room record that lead to its keys. */
export type KeyedRoom = Pick<
  Room,
  | 'id'
  | 'type'
  | 'dmPeer'
  | 'keyEpoch'
  | 'encryptedCode'
  | 'invitedEncryptedCode'
  | 'inviterPublicKeyJwk'
  | 'encryptedKeyHistory'
  | 'earlierCodes'
>;

/** A key with the epoch it belongs to: whoever seals with the one labels with the other. */
export interface RoomKey {
  key: CryptoKey;
  /** Absent for direct chats. */
  keyEpoch?: number;
}

/** The one store of keys of a session. */
export interface Keyring {
  setUser(user: OwnUser | null): void;
  setMasterKey(key: CryptoKey | null): void;
  /** The master key, from the vault when it isn't in memory yet. */
  getMasterKey(): Promise<CryptoKey | null>;
  /** The current key of a room, or that of an earlier epoch. */
  roomKey(room: KeyedRoom, keyEpoch?: number): Promise<RoomKey | null>;
  /** The current key, or a `Failure` that says it is missing. */
  requireRoomKey(room: KeyedRoom): Promise<RoomKey>;
  /** The current secret of a group, for its own epoch only. */
  resolveRoomSecret(room: KeyedRoom): Promise<string | null>;
  /** Takes in a record from the server, which may bring a new epoch, a wrap or a peer's new key. */
  noteRoom(room: WireRoom): void;
  /** Never fails: what cannot be read becomes a placeholder. */
  decryptMessage(message: WireMessage, room: KeyedRoom | undefined): Promise<Message>;
  /** `keyEpoch` is that of the poll's message. */
  decryptPoll(poll: PollData | string, room: KeyedRoom | undefined, keyEpoch?: number): Promise<PollData | null>;
  /** After a rotation elsewhere, or when the room is gone. */
  forgetRoomKeys(roomId: string): void;
  reset(): void;
}
