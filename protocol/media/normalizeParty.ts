/*
 * Turns what a server sends about watch parties into the complete records of the party types, so
 * that later code needn't check fields again. Each normalizer reads its input as a record, taking
 * an empty one where there is none, and gives every field a value of the right type or a default.
 * `normalizePartyState` leads through `normalizeParty` to members, queue, playback and chat; the
 * queue must come before the playback, which looks up its current track there. Lobby, invitation
 * and upload have entry points of their own. Input isn't changed, and no state is kept between
 * calls.
 */
import { normalizeParticipants } from '../room';
import {
  readCount,
  readList,
  readNumber,
  readRecord,
  readText,
  readTexts,
  readTime,
  readName as readWholeName,
  type UntrustedRecord,
} from '../untrusted';
import { embedFields, findServiceVideo, type ServiceVideo, YOUTUBE_FULL_ID_RE } from './links';
import {
  type ControlMode,
  MAX_MEDIA_LINK_LENGTH,
  MAX_PARTY_CHAT_LINES,
  MAX_PARTY_CHAT_TEXT,
  MAX_PLAYBACK_RATE,
  MIN_PLAYBACK_RATE,
  PARTY_MEDIA_PREFIX,
  type WatchParty,
  type WatchPartyChatMessage,
  type WatchPartyInvite,
  type WatchPartyLobby,
  type WatchPartyMember,
  type WatchPartyPlayback,
  type WatchPartyState,
  type WatchPartyTrack,
  type WatchPartyUpload,
} from './party';
import { MAX_TITLE_LENGTH } from './titles';

/** Another server may allow longer links than ours. */
const MAX_RECEIVED_LINK_LENGTH = 4 * MAX_MEDIA_LINK_LENGTH;

/**
 * Cuts names and titles to a common length; `readWholeName` stays in use where the full name is
 * wanted.
 */
const readName = (input: unknown) => readWholeName(input).slice(0, MAX_TITLE_LENGTH);
/**
 * Anything but the exact "host_only" means that all may control.
 */
const readMode = (input: unknown): ControlMode => (input === 'host_only' ? 'host_only' : 'all');

/** "wp:state", and the answers to creating, joining and "wp:join-socket". Null without a party. */
export function normalizePartyState(input: unknown): WatchPartyState | null {
  const state = readRecord(input) ?? {};
  const party = normalizeParty(state.party);
  return party && { party, serverNowMs: readNumber(state.serverNowMs) ?? 0 };
}

function normalizeParty(input: unknown): WatchParty | null {
  // Input that is no record goes on as an empty one, and the test of the id below turns it into
  // null.
  const party = readRecord(input) ?? {};
  const id = readText(party.id);
  if (!id) return null;
  // No entry is dropped: indexes into the queue must mean the same here as on the server.
  const queue = readList(party.queue).map(normalizePartyTrack);
  // `chat` is left out altogether when none was sent, so "not told" differs from "empty". The last
  // lines are cut out first and broken ones dropped afterwards, so fewer than
  // `MAX_PARTY_CHAT_LINES` may remain.
  return {
    id,
    name: readName(party.name),
    hostUserId: readText(party.hostUserId),
    controlMode: readMode(party.controlMode),
    members: recordsWith('userId', party.members).map(normalizeMember),
    invitedUserIds: readTexts(party.invitedUserIds),
    queue,
    playback: normalizePlayback(party.playback, queue),
    ...(Array.isArray(party.chat) && {
      chat: party.chat.slice(-MAX_PARTY_CHAT_LINES).flatMap((line) => normalizePartyChatMessage(line) ?? []),
    }),
    voiceParticipants: normalizeParticipants(party.voiceParticipants),
  };
}

/**
 * A flag that the server doesn't send comes out as false.
 */
function normalizeMember(member: UntrustedRecord): WatchPartyMember {
  return {
    userId: readText(member.userId),
    username: readName(member.username),
    displayName: readName(member.displayName),
    avatarUrl: readText(member.avatarUrl),
    frameId: readText(member.frameId),
    online: Boolean(member.online),
    isHost: Boolean(member.isHost),
    pauseRequested: Boolean(member.pauseRequested),
    cannotPlay: Boolean(member.cannotPlay),
    inVoice: Boolean(member.inVoice),
    voiceSpeaking: Boolean(member.voiceSpeaking),
    voiceMuted: Boolean(member.voiceMuted),
    voiceDeafened: Boolean(member.voiceDeafened),
  };
}

/** The frame's address is built here, never taken over: it would open in every member's client. */
export function normalizePartyTrack(input: unknown): WatchPartyTrack {
  const track = readRecord(input) ?? {};
  const src = readSource(track.src);
  // Without a recognised video no embed field is set at all, whatever the record claimed.
  const video = serviceVideoOf(track);
  return {
    id: readText(track.id),
    title: readName(track.title),
    artist: readName(track.artist),
    kind: track.kind === 'audio' ? 'audio' : 'video',
    src,
    originalSrc: readSource(track.originalSrc) || src,
    ...(video && embedFields(video)),
    duration: readNumber(track.duration) ?? 0,
    addedByUserId: readText(track.addedByUserId),
    addedByName: readName(track.addedByName),
    titleResolving: Boolean(track.titleResolving),
  };
}

/**
 * A full YouTube id is taken first, then the first link that names a video, in the order below.
 * `embedProvider` only says that there should be a player: the service returned is the one the
 * link belongs to, even if the record names another.
 */
function serviceVideoOf(track: UntrustedRecord): ServiceVideo | undefined {
  if (!track.embedProvider) return undefined;
  const id = readText(track.youtubeVideoId);
  if (track.embedProvider === 'youtube' && YOUTUBE_FULL_ID_RE.test(id)) return { provider: 'youtube', id };
  // The received `embedUrl` serves as a last hint to the id; the address itself is built anew.
  // Links that `readSource` refuses become "", which names no video.
  const links = [track.originalSrc, track.src, track.embedUrl].map(readSource);
  return links.map(findServiceVideo).find((video) => video !== null);
}

/** A web address or a party's file, else "". */
function readSource(input: unknown): string {
  // A link that is too long is refused and not cut, since a shortened one would lead elsewhere.
  const source = readText(input);
  const isAllowed = /^https?:\/\//i.test(source) || source.startsWith(PARTY_MEDIA_PREFIX);
  return isAllowed && source.length <= MAX_RECEIVED_LINK_LENGTH ? source : '';
}

/**
 * The rate is clamped: 100 becomes 2, 0.1 becomes 0.5, and 0 or a missing one becomes 1.
 */
function normalizePlayback(input: unknown, queue: WatchPartyTrack[]): WatchPartyPlayback {
  const playback = readRecord(input) ?? {};
  // -1 matches no entry of the array, so a missing index and one past the end both leave `current`
  // undefined.
  const index = readCount(playback.currentIndex) ?? -1;
  const current = queue[index];
  // A media element throws on a rate that it can't play.
  const rate = Math.min(MAX_PLAYBACK_RATE, Math.max(MIN_PLAYBACK_RATE, readNumber(playback.playbackRate) || 1));
  // Index and track id both come from the entry found in the queue and so can't contradict each
  // other. With two tracks, a received index of 5 gives -1 and null. A received `currentTrackId`
  // isn't read.
  return {
    playing: Boolean(playback.playing),
    baseTime: readNumber(playback.baseTime) ?? 0,
    updatedAtMs: readNumber(playback.updatedAtMs) ?? 0,
    playbackRate: rate,
    seq: readNumber(playback.seq) ?? 0,
    currentIndex: current ? index : -1,
    currentTrackId: current?.id ?? null,
    repeat: playback.repeat === 'all' || playback.repeat === 'one' ? playback.repeat : 'off',
    lastActorName: readName(playback.lastActorName),
  };
}

/**
 * Null for a message without an id; `normalizeParty` drops such lines from the chat.
 */
export function normalizePartyChatMessage(input: unknown): WatchPartyChatMessage | null {
  const message = readRecord(input) ?? {};
  const id = readText(message.id);
  if (!id) return null;
  return {
    id,
    kind: message.kind === 'system' ? 'system' : 'user',
    text: readText(message.text).slice(0, MAX_PARTY_CHAT_TEXT),
    senderId: readText(message.senderId),
    senderUsername: readName(message.senderUsername),
    senderDisplayName: readName(message.senderDisplayName),
    createdAt: readTime(message.createdAt) ?? 0,
  };
}

export function normalizePartyLobby(input: unknown): WatchPartyLobby {
  const lobby = readRecord(input) ?? {};
  // The fields that rooms and invitations share.
  const common = (entry: UntrustedRecord) => ({
    id: readText(entry.id),
    name: readName(entry.name),
    memberCount: readCount(entry.memberCount) ?? 0,
  });
  // A list that is missing or no list comes out empty, so the lobby can be shown in any case.
  return {
    rooms: recordsWith('id', lobby.rooms).map((room) => ({
      ...common(room),
      queueCount: readCount(room.queueCount) ?? 0,
      currentTitle: readName(room.currentTitle),
    })),
    invites: recordsWith('id', lobby.invites).map((invite) => ({
      ...common(invite),
      hostName: readName(invite.hostName),
      controlMode: readMode(invite.controlMode),
    })),
  };
}

/**
 * Doesn't return null, unlike its neighbours: without a party's id, `partyId` is merely empty.
 */
export function normalizePartyInvite(input: unknown): WatchPartyInvite {
  const invite = readRecord(input) ?? {};
  return {
    partyId: readText(invite.partyId),
    inviterId: readText(invite.inviterId),
    inviterName: readName(invite.inviterName),
    hostName: readName(invite.hostName),
    partyName: readName(invite.partyName),
  };
}

/** Null when the answer names no file. */
export function normalizePartyUpload(input: unknown): WatchPartyUpload | null {
  const upload = readRecord(input) ?? {};
  const url = readSource(upload.url);
  const kind = upload.kind === 'audio' ? 'audio' : 'video';
  // The title is cut to `MAX_TITLE_LENGTH`, the file's name isn't.
  return url ? { url, title: readName(upload.title), kind, fileName: readWholeName(upload.fileName) } : null;
}

/**
 * Keeps the order and drops entries without the given id. Not for the queue, where a dropped entry
 * would shift every index after it.
 */
function recordsWith(idField: string, list: unknown): UntrustedRecord[] {
  return readList(list)
    .map((entry) => readRecord(entry) ?? {})
    .filter((record) => readText(record[idField]));
}
