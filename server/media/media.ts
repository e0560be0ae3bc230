/*
 * Sets up the media features by handing the server to one function after another. A single
 * Outbound is made first and shared by streams and partyTracks, the two that receive it;
 * partyTables comes before the other party functions, and that order should be kept.
 */
import type { Server } from '../base/context';
import { Outbound } from './outbound/outbound';
import { partyAbsence } from './party/absence';
import { partyChat } from './party/chat';
import { partyControls } from './party/controls';
import { partyFiles } from './party/files';
import { partyMembership } from './party/membership';
import { partyAnnouncements } from './party/partyState';
import { partyTables } from './party/partyStore';
import { partyTracks } from './party/tracks';
import { partyVoice } from './party/voice';
import { streams } from './streams/streams';

/** The player's links and streams, and watch parties. */
export function media(server: Server): void {
  const outbound = new Outbound(server);
  streams(server, outbound);
  partyTables(server);
  partyAnnouncements(server);
  partyMembership(server);
  partyAbsence(server);
  partyControls(server);
  partyTracks(server, outbound);
  partyChat(server);
  partyFiles(server);
  partyVoice(server);
}
