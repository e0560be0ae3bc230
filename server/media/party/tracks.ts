/*
 * Handles what members do to a party's queue: adding, moving, removing and clearing tracks, and
 * supplying titles and durations. Each handler checks the sender's rights, lets a pure timeline
 * function compute the new queue, and saves the result. An embedded track is saved first with its
 * title still open. A look-up then runs in the background and writes its result into the party as
 * it stands by that time. When the server starts, look-ups left open by an earlier run are
 * settled.
 */
import { randomUUID } from 'node:crypto';
import { parseMediaUrl } from '../../../protocol/media/links';
import {
  canControl,
  DEMO_TRACK_PATH,
  MAX_MEDIA_LINK_LENGTH,
  type WatchPartyTrack,
} from '../../../protocol/media/party';
import { isPlaceholderTitle, MAX_TITLE_LENGTH, type ResolvedMediaMeta } from '../../../protocol/media/titles';
import type { Server } from '../../base/context';
import { Fields } from '../../base/fields';
import { badRequest, clash, notFound } from '../../base/refusal';
import type { UserRow } from '../../people/users';
import { isWebAddress, type Outbound } from '../outbound/outbound';
import { findTitle } from '../titles';
import { readIndex, readSeconds, readTrackId } from './controls';
import { dropFilesOfRemovedTracks, hasPartyFile } from './files';
import { onMemberEvent, saveTimeline } from './partyState';
import { allPartyIds, findParty, type Party, requireControl, requireParty, storeParty } from './partyStore';
import { addTrack, changeTrack, clearQueue, moveTrack, removeTrack, type Timeline } from './timeline';

/** The whole queue goes to every member after each change. */
const MAX_TRACKS = 200;
/** Half of a character, which can't be encoded in an address. */
const LONE_SURROGATE = /\p{Surrogate}/u;

/** A party's queue. */
export function partyTracks(server: Server, outbound: Outbound): void {
  // A look-up may finish while the server shuts down. From then on its result is dropped, and the
  // store isn't touched.
  let isClosing = false;
  server.http.addHook('preClose', async () => {
    isClosing = true;
  });
  server.http.addHook('onReady', async () => abandonTitleLookups(server));

  onMemberEvent(server, 'wp:queue:add', ({ party, sender, payload, cause }) => {
    requireControl(party, sender.id);
    // Checked before the track is read: the 200th still gets in, the next is refused.
    if (party.timeline.queue.length >= MAX_TRACKS) throw clash(`В очереди не может быть больше ${MAX_TRACKS} треков`);
    const track = readTrack(server, party, new Fields(payload.value('track')), sender);
    saveTimeline(server, party, addTrack(party.timeline, track, Boolean(payload.value('autoPlay')), cause));
    // Only after saving, since the look-up searches the stored queue for this track. Nobody waits
    // for it: the sender gets the track at once, and the title follows.
    if (track.titleResolving) lookUpTitle(party.id, track).catch((error) => console.error('title:', error));
    return { track };
  });

  onMemberEvent(server, 'wp:queue:move', ({ party, sender, payload, cause }) => {
    requireControl(party, sender.id);
    const move = { from: readIndex(payload, 'from'), to: readIndex(payload, 'to'), trackId: readTrackId(payload) };
    saveTimeline(server, party, moveTrack(party.timeline, move, cause));
  });

  onMemberEvent(server, 'wp:queue:remove', ({ party, sender, payload, cause }) => {
    const track = findTrack(party, payload);
    // Pressed twice, or by two people at once, it is gone already.
    if (!track) return;
    // Whoever added a track may take it out again without having control.
    if (track.addedByUserId !== sender.id) requireControl(party, sender.id);
    saveShorterQueue(party, removeTrack(party.timeline, track.id, cause));
  });

  onMemberEvent(server, 'wp:queue:clear', ({ party, sender, cause }) => {
    requireControl(party, sender.id);
    saveShorterQueue(party, clearQueue(party.timeline, cause));
  });

  onMemberEvent(server, 'wp:track:update-title', ({ party, sender, payload }) => {
    const track = requireTrack(party, payload);
    // Any member may fill in a missing title, but a duration counts only from those in control or
    // from whoever added the track. For the others it is 0, which changes nothing.
    const maySetDuration = canControl(party, sender.id) || track.addedByUserId === sender.id;
    const duration = maySetDuration ? readSeconds(payload, 'duration') : 0;
    const change = {
      ...titleChange(track, readTitle(payload, 'title'), readTitle(payload, 'artist')),
      ...(duration > 0 && duration !== track.duration && { duration }),
    };
    // A report that brings nothing new leaves `change` empty, and then nothing is saved.
    if (Object.keys(change).length > 0) saveTimeline(server, party, changeTrack(party.timeline, track.id, change));
  });

  // Saves first, so that the stored queue no longer names a file by the time it is dropped.
  function saveShorterQueue(party: Party, timeline: Timeline): void {
    saveTimeline(server, party, timeline);
    dropFilesOfRemovedTracks(server, party, timeline.queue);
  }

  async function lookUpTitle(partyId: string, { id, addedByUserId, src }: WatchPartyTrack): Promise<void> {
    const found = await findTitle(outbound, addedByUserId, src);
    // Read again after the wait, because saving the party from the event would undo what others
    // did meanwhile. The party or the track may be gone, and then the result is dropped.
    const party = isClosing ? undefined : findParty(server, partyId);
    const track = party?.timeline.queue.find((entry) => entry.id === id);
    if (party && track) saveTimeline(server, party, changeTrack(party.timeline, id, lookupChange(track, found)));
  }
}

/** Takes only what the sender may choose: a frame's address of their choosing would open in every member's client. */
function readTrack(server: Server, party: Party, wanted: Fields, sender: UserRow): WatchPartyTrack {
  const url = wanted.text('url', MAX_MEDIA_LINK_LENGTH, 'Слишком длинная ссылка').trim();
  const { normalizedUrl: src, ...link } = parseMediaUrl(url);
  if (src.startsWith('/')) {
    // A path on this server must be the demo track or a file of this same party.
    if (src !== DEMO_TRACK_PATH && !hasPartyFile(server, party.id, src)) throw notFound('Файл не найден на сервере');
  } else if (!isWebAddress(src) || hasOtherScheme(url) || isBareWord(url) || LONE_SURROGATE.test(url)) {
    throw badRequest('Нужна ссылка, которая начинается с http:// или https://');
  }

  const kind = wanted.value('kind');
  // For an embedded link this is `false`, which spreads nothing below: the sender's title, kind
  // and duration are ignored, and the look-up supplies title and duration. For other links these
  // values replace the parsed ones and the duration of 0.
  const chosen = !link.embedProvider && {
    title: readTitle(wanted, 'title') || link.title.slice(0, MAX_TITLE_LENGTH),
    artist: readTitle(wanted, 'artist') || link.artist,
    kind: kind === 'audio' || kind === 'video' ? kind : link.kind,
    duration: readSeconds(wanted, 'duration'),
  };
  return {
    id: randomUUID(),
    ...link,
    duration: 0,
    ...chosen,
    src,
    originalSrc: src,
    addedByUserId: sender.id,
    addedByName: sender.displayName,
    titleResolving: Boolean(link.embedProvider),
  };
}

/** With "https://" put in front, "ftp://host" would pass for a host named "ftp". A colon before a port is no scheme. */
function hasOtherScheme(url: string): boolean {
  return /^(?!https?:\/\/)[a-z][a-z\d+.-]*:(?!\d)/i.test(url);
}

/** Such as a chat line typed into the wrong field, which would pass for the name of a host too. */
function isBareWord(url: string): boolean {
  // "hello" is one, while "example.com" and "localhost:3000" are not.
  return !/[.:/]/.test(url);
}

/**
 * Too long a title is cut, not refused.
 */
function readTitle(payload: Fields, name: string): string {
  return payload.text(name, Number.POSITIVE_INFINITY).trim().slice(0, MAX_TITLE_LENGTH);
}

function findTrack({ timeline }: Party, payload: Fields): WatchPartyTrack | undefined {
  return timeline.queue.find(({ id }) => id === payload.value('trackId'));
}

function requireTrack(party: Party, payload: Fields): WatchPartyTrack {
  const track = findTrack(party, payload);
  if (!track) throw notFound('Такого трека в очереди нет');
  return track;
}

/** The first real title stays, whoever finds it. */
function titleChange(track: WatchPartyTrack, title: string, artist: string): Partial<WatchPartyTrack> {
  // Once a title is real and no look-up is open, nothing replaces it. If a member's title arrives
  // before the look-up ends, it closes the question, and the look-up can then only add a duration.
  const needsTitle = track.titleResolving || isPlaceholderTitle(track.title);
  if (!needsTitle || !title || isPlaceholderTitle(title)) return {};
  return { title, artist: artist || track.artist, titleResolving: false };
}

/**
 * Ends the waiting even if nothing was found. A known duration stays: 180 remains 180, while 0
 * becomes the 215 that was found.
 */
function lookupChange(track: WatchPartyTrack, found: ResolvedMediaMeta | null): Partial<WatchPartyTrack> {
  return {
    ...titleChange(track, found?.title ?? '', found?.artist ?? ''),
    duration: track.duration || (found?.duration ?? 0),
    titleResolving: false,
  };
}

/** Look-ups that a restart has interrupted would be shown as running for ever. */
function abandonTitleLookups(server: Server): void {
  for (const id of allPartyIds(server)) {
    const party = requireParty(server, id);
    const interrupted = party.timeline.queue.filter((track) => track.titleResolving);
    const settle = (timeline: Timeline, track: WatchPartyTrack) =>
      changeTrack(timeline, track.id, { titleResolving: false });
    // Only the flag changes, and all of a party's open tracks are settled in one save. Parties
    // without any aren't written.
    if (interrupted.length > 0) storeParty(server, { ...party, timeline: interrupted.reduce(settle, party.timeline) });
  }
}
