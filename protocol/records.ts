import type { VoiceParticipant } from './calls';

export type { VoiceParticipant };

/**
 * What client and server tell each other. Ids are texts, times milliseconds since the epoch,
 * sizes bytes, durations seconds. Fields marked "sealed" hold "e2ee:v1:" texts on the wire.
 */

export interface User {
  id: string;
  username: string;
  displayName: string;
  avatarUrl: string;
  avatarOriginalUrl: string;
  bannerUrl: string;
  bgUrl: string;
  statusText: string;
  profileStyle: ProfileStyle;
  profileMedia: string[];
  online: boolean;
  lastSeen: number;
  isDev: boolean;
  isBot: boolean;
  /** JSON text of the public P-256 key. */
  publicKeyJwk: string;
}

/** Decoration chosen in the profile, by preset ids. */
export interface ProfileStyle {
  frameId?: string;
  [field: string]: unknown;
}

/** One's own record: only its owner ever gets these fields. */
export interface OwnUser extends User {
  encryptedPrivateKey: string;
  kdfSalt: string;
  kdfVersion: number;
}

export type RoomType = 'dm' | 'text' | 'voice' | 'saved';

interface RoomFields {
  id: string;
  type: RoomType;
  name: string;
  displayName: string;
  displayAvatar: string;
  createdBy: string;
  memberCount: number;
  unreadCount: number;
  /** Only direct chats. */
  dmPeer?: User;
  online?: boolean;
  lastSeen?: number;
  voiceParticipants: VoiceParticipant[];
  pinnedMessageId: string | null;
  pinnedBy: string | null;
  pinnedAt: number;
  /** Grows by one at each change of the room's secret; not for direct chats. */
  keyEpoch?: number;
  /** The room's secret under this member's master key. */
  encryptedCode?: string;
  /** The room's secret wrapped for this member, and the public key of who wrapped it. */
  invitedEncryptedCode?: string;
  inviterPublicKeyJwk?: string;
  /** Who wrapped it. */
  secretFrom?: string;
  /** Earlier secrets by epoch, as this member saved them. */
  encryptedKeyHistory?: string;
  /** Copies and wraps of earlier epochs that this member hasn't saved in a history yet. */
  earlierCodes?: EarlierCode[];
  /** The earlier epochs whose secrets are still worth keeping. Absent: all of them. */
  neededEpochs?: number[];
}

export interface EarlierCode {
  keyEpoch: number;
  encryptedCode?: string;
  invitedEncryptedCode?: string;
  inviterPublicKeyJwk?: string;
}

/** A room as the server sends it. Very old servers add a plain `code`. */
export interface WireRoom extends RoomFields {
  lastMessage: WireMessage | null;
  code?: string;
}

/** A room as screens see it: its last message is readable. */
export interface Room extends RoomFields {
  lastMessage: Message | null;
}

export interface RoomMember {
  id: string;
  username: string;
  displayName: string;
  avatarUrl: string;
  online: boolean;
  isBot: boolean;
  isDev: boolean;
  publicKeyJwk: string;
  profileStyle: ProfileStyle;
}

export interface Friendship {
  friendshipId: string;
  status: 'pending' | 'accepted';
  user: User;
}

export const MESSAGE_TYPES = ['text', 'file', 'voice', 'video_note', 'poll', 'system'] as const;
export type MessageType = (typeof MESSAGE_TYPES)[number];

interface MessageFields {
  id: string;
  roomId: string;
  senderId: string;
  senderUsername: string;
  senderDisplayName: string;
  senderAvatar: string;
  senderAvatarOriginal: string;
  senderIsDev: boolean;
  senderIsBot: boolean;
  senderFrameId: string;
  type: MessageType;
  /** Sealed. */
  text: string;
  /** "/uploads/…" is an encrypted container, anything else plain media. */
  fileUrl: string;
  /** Sealed. */
  fileName: string;
  fileSize: number;
  /** Sealed. */
  fileMime: string;
  duration: number;
  createdAt: number;
  editedAt?: number | null;
  isRead: boolean;
  readAt?: number | null;
  isListened: boolean;
  listenedAt?: number | null;
  reactions: Reaction[];
  /** Sealed. */
  forwardedFrom: string | null;
  /** Absent in direct chats. */
  keyEpoch?: number;
  /** The newest message of a listed room whose text is too long for a list: other words stand in its place. */
  lacksText?: boolean;
}

export interface WireMessage extends MessageFields {
  /** JSON text of a sealed `ReplyRef`. */
  replyTo: string | null;
  pollData: PollData | string | null;
}

/** A message as screens see it: every text is readable or a placeholder. */
export interface Message extends MessageFields {
  replyTo: ReplyRef | null;
  pollData: PollData | null;
}

export interface Reaction {
  emoji: string;
  count: number;
  userIds: string[];
}

export interface ReplyRef {
  id: string;
  senderName: string;
  text: string;
}

export interface PollOption {
  id: string;
  text: string;
  /** Ids of who chose it; empty in an anonymous poll. */
  votes: string[];
  /** The server's own count and flag. Where one is absent, `votes` tells. */
  votesCount?: number;
  votedByMe?: boolean;
}

export interface PollData {
  id: string;
  question: string;
  options: PollOption[];
  isAnonymous: boolean;
  isMultiple: boolean;
  totalVotes: number;
  closed: boolean;
}

/** Payload of "message:send"; absent and null mean the same. */
export interface OutgoingMessage {
  roomId: string;
  senderId: string;
  text: string;
  type: MessageType;
  fileUrl?: string;
  fileName?: string;
  fileSize?: number;
  fileMime?: string;
  duration?: number;
  replyTo?: string | null;
  forwardedFrom?: string | null;
  pollData?: string | null;
  keyEpoch?: number;
  /** Refused when the room has a newer key: whoever joined since could not read it. The sender can seal it again. */
  needsNewestKey?: boolean;
}

export interface UploadResult {
  fileUrl: string;
  fileName: string;
  fileSize: number;
  fileMime: string;
}

export interface KeyRequest {
  roomId: string;
  userId: string;
  publicKeyJwk: string;
}
