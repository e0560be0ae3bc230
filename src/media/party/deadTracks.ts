import { playsInElement } from '../engine/playerState';
import type { PartyContext } from './partyContext';
import { seenRecord } from './position';

/**
 * Tells the server when the party's track can't be opened here, with control or not. Only the server knows whether that
 * holds for everybody, and goes on to what was queued behind a dead link.
 */
export function reportDeadTracks({ store, engine, channel }: PartyContext): void {
  let openedId = '';
  let failedId = '';
  /** Unlike a track that was open before, or that failed in a gap of the connection. */
  let isDead = false;
  let reportedRecord = '';

  function follow(): void {
    const { party, youTubeError } = store.getState();
    const { currentTrack, error, loading } = engine.getState();
    const trackId = currentTrack?.id ?? '';
    if (playsInElement(currentTrack) && !loading && engine.getMediaElement().readyState > 0) openedId = trackId;
    const hasFailed =
      error !== null || (youTubeError !== null && youTubeError.videoId === currentTrack?.youtubeVideoId);
    if (failedId !== (hasFailed ? trackId : '')) {
      failedId = hasFailed ? trackId : '';
      isDead = hasFailed && trackId !== openedId && channel.isConnected();
    }

    // One report for each record: if it plays on after that, the server is waiting for the others' reports.
    const record = party?.playback;
    if (!isDead || !record?.playing || record.currentTrackId !== failedId) return;
    if (reportedRecord === `${party?.id}:${record.seq}`) return;
    reportedRecord = `${party?.id}:${record.seq}`;
    channel.emit('wp:track:failed', seenRecord(record));
  }

  store.subscribe(follow);
  engine.subscribe(follow);
}
