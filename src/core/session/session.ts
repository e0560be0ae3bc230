import type { StoreApi } from 'zustand/vanilla';
import type {
  Message,
  MessageType,
  OwnUser,
  PollData,
  ReplyRef,
  Room,
  RoomMember,
  User,
} from '../../../protocol/records';
import type { DraftStore } from './drafts';
import type { Environment, EventChannel } from './environment';
import type { FileLease, OpenFileOptions } from './files';
import type { LayoutPolicy } from './layoutPolicy';
import type { EventOf } from './sessionEvent';
import type { SessionState } from './sessionState';
import type { Batch, Upload } from './upload';

export interface AuthRequest {
  mode: 'login' | 'register';
  username: string;
  password: string;
  displayName: string;
  /** Receives a short progress text for each step. */
  onStatus?: (text: string) => void;
  /** Whoever has left the form is not signed in by a late answer. */
  signal?: AbortSignal;
}

export interface SendTextOptions {
  replyTo?: ReplyRef;
  forwardedFrom?: string;
  pollData?: PollData;
  type?: MessageType;
  signal?: AbortSignal;
}

export interface SendMediaRequest {
  file: Blob;
  fileName: string;
  /** Given when it differs from the file's own type, as for a recorder's type with its codecs. */
  fileMime?: string;
  type: 'file' | 'voice' | 'video_note';
  duration?: number;
  caption?: string;
  replyTo?: ReplyRef;
  forwardedFrom?: string;
}

/** A file that is fetched at its turn. */
export interface AwaitedMedia {
  fileName: string;
  size: number;
  /** Called again while the server is away. */
  load(): Promise<SendMediaRequest>;
}

export interface SendMediaOptions {
  signal?: AbortSignal;
  /** The file keeps its place among the messages, but is uploaded only once this settles, and fails with it. */
  turn?: Promise<unknown>;
  /** Shows it in an upload bar. */
  batch?: Batch;
}

/** What the server says to a change of the own record. The keys in it change with the password only. */
export interface OwnRecordAnswer {
  user?: Partial<User>;
}

export interface SearchResult {
  rooms: Room[];
  users: User[];
}

/** What happened to messages, for lists that are kept outside the open room. */
export type MessageChange = EventOf<
  | 'message:new'
  | 'message:updated'
  | 'message:deleted'
  | 'message:listened'
  | 'message:reactions-updated'
  | 'poll:updated'
>;

/**
 * An ability above the core that lives with the session (calls, players, stickers).
 * The core imports none of them: they register here.
 */
export interface SessionAbility {
  /** A new event channel is open; the returned function runs before it closes. */
  onChannel?(channel: EventChannel, user: OwnUser): (() => void) | undefined;
  /** The user leaves this room for good, or it is gone. */
  onRoomGone?(roomId: string): void;
  /** The session ends: stop, release, forget. */
  onEnd?(): void;
  /** Somebody calls in this room. The system's notification may go unseen. */
  onCall?(roomId: string): void;
  /** Whether this device takes part in the room's call, which then isn't announced to it. */
  isInCall?(roomId: string): boolean;
  /** Whether the person has declined the call that this record holds. Whoever joins it is announced without a sound. */
  isDeclined?(room: Room): boolean;
}

/**
 * The signed-in life of a person: one for both layouts, above them. Operations that fail throw a
 * `Failure` whose message is the sentence to show: an `Unreachable` when the server gave no answer.
 * Rooms are named by id, so that nobody acts on an old record.
 */
export interface Session {
  /** Screens read it; only the session writes it. */
  readonly store: StoreApi<SessionState>;
  readonly drafts: DraftStore;
  /** Vault, file transfer and the shell's copy of the token are the session's alone. */
  readonly environment: Omit<Environment, 'vault' | 'transfer' | 'shell'>;
  /** A change of layout replaces the policy and keeps the session. */
  setPolicy(policy: LayoutPolicy): void;
  getPolicy(): LayoutPolicy;
  /** Restores the person who was signed in, if the device still holds token and key. */
  start(): Promise<void>;
  /** Closes everything without signing out: the page goes away. */
  dispose(): void;
  registerAbility(ability: SessionAbility): () => void;
  onMessageChange(listener: (change: MessageChange) => void): () => void;
  /** People joined or left this room: lists of its members are out of date. */
  onMembersChange(listener: (roomId: string) => void): () => void;

  auth(request: AuthRequest): Promise<void>;
  logout(): void;
  clearAuthNotice(): void;
  changePassword(oldPassword: string, newPassword: string): Promise<void>;
  /**
   * Moves to the typed address, or to the default one for "", if a server answers there.
   * Another origin ends the session first, since the token belongs to the old server.
   */
  changeServer(text: string): Promise<'unchanged' | 'reconnecting' | 'signedOut'>;
  /** Settles with fresh lists of rooms and friends, and fails when there are none yet. Nobody has to wait for it. */
  refresh(): Promise<void>;

  setOpenRoom(roomId: string | null): void;
  /** A hidden room counts and announces new messages as a closed one does. They are read when it shows again. */
  setOpenRoomHidden(isHidden: boolean): void;
  reloadOpenRoom(): Promise<void>;
  loadOlderMessages(): Promise<void>;
  loadMessages(
    roomId: string,
    page?: { limit?: number; before?: number; beforeId?: string; signal?: AbortSignal },
  ): Promise<{ messages: Message[]; hasMore: boolean }>;
  fetchSingleMessage(roomId: string, messageId: string): Promise<Message | null>;
  /** Loads the newest message of a room that was listed without its text. It never fails: the next list tries again. */
  completePreview(roomId: string, signal?: AbortSignal): Promise<void>;
  /** For deletions that may have been missed. True only when the server says so: silence is no deletion. */
  isMessageDeleted(roomId: string, messageId: string): Promise<boolean>;

  sendText(roomId: string, text: string, options?: SendTextOptions): Promise<void>;
  sendMedia(roomId: string, media: SendMediaRequest | AwaitedMedia, options?: SendMediaOptions): Promise<void>;
  /** Files on their way to the server, in the order in which they were sent. They end with the page. */
  readonly uploads: StoreApi<readonly Upload[]>;
  editMessage(roomId: string, messageId: string, text: string, allowEmpty?: boolean): Promise<Message | null>;
  deleteMessage(messageId: string, roomId: string): Promise<void>;
  /** Optimistic: shows at once, and is rolled back on failure. */
  toggleReaction(messageId: string, emoji: string): Promise<void>;
  votePoll(pollId: string, optionId: string, place: { messageId: string; roomId: string }): Promise<void>;
  closePoll(pollId: string, place: { messageId: string; roomId: string }): Promise<void>;
  markAsRead(roomId: string): void;
  markMessageListened(messageId: string, roomId: string): void;
  startTyping(roomId: string): void;
  stopTyping(roomId: string): void;

  /** The readable file of a message. Its object URL is valid until the lease is released. */
  openFile(message: Message, options?: OpenFileOptions): Promise<FileLease>;
  /** The same without waiting, when the file is cached. */
  openCachedFile(message: Message): FileLease | null;

  openDM(userId: string): Promise<Room>;
  /** `onListed` runs before the invitations are sent; `notInvited` names the friends who could not be invited. */
  createRoom(
    name: string,
    type: 'text' | 'voice',
    friendIds: string[],
    onListed?: (room: Room) => void,
  ): Promise<{ room: Room; notInvited: User[] }>;
  openSavedMessages(): Promise<Room>;
  inviteToRoom(roomId: string, user: User): Promise<void>;
  roomMembers(roomId: string): Promise<RoomMember[]>;
  renameRoom(roomId: string, name: string): Promise<void>;
  uploadRoomAvatar(roomId: string, picture: Blob): Promise<void>;
  /** Removes the member and changes the room's key; `keyRotated` is false while the rotation is still pending. */
  kickMember(roomId: string, userId: string): Promise<{ keyRotated: boolean }>;
  /** Runs another kind of removal, and changes the key as after a kick. False while the rotation is still pending. */
  rotateAfterRemoval(roomId: string, removal: () => Promise<unknown>): Promise<boolean>;
  /** Whether this device has the group's current secret, and the own keys to wrap it with. */
  canShareRoomKey(roomId: string): Promise<boolean>;
  /** Sends the current secret, wrapped as for an invited member. Resolves to the server's unchecked record of the bot. */
  shareKeyWithBot(roomId: string, bot: Pick<User, 'id' | 'publicKeyJwk'>): Promise<unknown>;
  /** 60 digits that both people of a direct chat compare, or "" without a usable key on either side. */
  safetyNumber(peerPublicKeyJwk: string): Promise<string>;
  leaveRoom(roomId: string): Promise<void>;
  deleteRoom(roomId: string): Promise<void>;
  pinMessage(roomId: string, messageId: string): Promise<void>;
  unpinMessage(roomId: string): Promise<void>;

  search(query: string, signal?: AbortSignal): Promise<SearchResult>;
  friendRequest(target: { targetUserId: string } | { targetUsername: string }): Promise<string>;
  friendRespond(friendshipId: string, action: 'accept' | 'reject'): Promise<void>;

  fetchUser(userId: string): Promise<User | null>;
  /**
   * Takes over the answer to a request that changes the own record, where nothing newer has arrived meanwhile.
   * Resolves to the record as it is then, or to null when the answer holds none.
   */
  changeOwnRecord(request: Promise<OwnRecordAnswer>): Promise<OwnUser | null>;
}
