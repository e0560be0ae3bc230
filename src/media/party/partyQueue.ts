/*
 * Carries a member's changes to the party's queue to the server. Links go straight into a socket
 * request, while files are uploaded over HTTP one after another and queued by a request of their
 * own. One controller in `running` marks the link or batch in progress: `begin` sets it, `finish`
 * clears it, and a change of party drops it, so work that outlives its party notices by comparing
 * controllers. Progress and failures end up in the store.
 */
import { normalizePartyTrack, normalizePartyUpload } from '../../../protocol/media/normalizeParty';
import { DEMO_TRACK_PATH, DEMO_TRACK_SECONDS, type WatchPartyTrack } from '../../../protocol/media/party';
import type { NewPartyTrack } from '../../../protocol/media/partyEvents';
import { isPlaceholderTitle } from '../../../protocol/media/titles';
import { readText } from '../../../protocol/untrusted';
import { withToken } from '../../core/transfer/answers';
import { fetchResolvedMediaMeta } from '../links/mediaMeta';
import { sendCommand } from './commands';
import type { PartyQueue } from './partyClient';
import type { PartyContext } from './partyContext';
import { selectCanControl } from './partyState';
import { PARTY_ROOMS_PATH } from './partyStatus';

const DEMO_TRACK: NewPartyTrack = {
  url: DEMO_TRACK_PATH,
  title: 'Ambient Synth (демо)',
  artist: 'Аудио',
  kind: 'audio',
  duration: DEMO_TRACK_SECONDS,
};

export function createQueue(context: PartyContext): PartyQueue {
  const { session, store, channel, access, showError } = context;
  const { server, clock } = session.environment;
  const send = withToken(server, context.send);
  /** The link or the files that are being added. Leaving the party forgets them. */
  let running: AbortController | null = null;
  /** Refused while the field held new text. Each comes back once the field is free. */
  let refusedLinks: string[] = [];

  // Compares ids because the party object also changes with ordinary updates, which must not abort
  // an upload. Clearing `running` lets an addition start in the next party at once.
  store.subscribe(({ party }, before) => {
    if (party?.id === before.party?.id) return;
    running?.abort();
    running = null;
    refusedLinks = [];
  });

  const mayAdd = () => !running && selectCanControl(store.getState());

  // Callers check `mayAdd` first, since a second call would replace the controller of work still
  // under way.
  function begin(): AbortController {
    running = new AbortController();
    store.setState({ adding: true, notice: null });
    return running;
  }

  /** False when the party has been left meanwhile. */
  function finish(work: AbortController): boolean {
    // Compared by identity, not with null: after a change of party `running` may already belong to
    // newer work, which the old one must not end.
    if (running !== work) return false;
    running = null;
    store.setState({ adding: false, upload: null });
    return true;
  }

  async function addLinkToPartyQueue(): Promise<void> {
    const { party, userId, linkText } = store.getState();
    const url = linkText.trim();
    if (!url || !mayAdd()) return;
    const work = begin();
    // Emptied before the wait, so that the next link can be typed meanwhile.
    store.setState({ linkText: '' });
    const answer = await channel.request('wp:queue:add', { track: { url }, autoPlay: true });
    if (!finish(work)) return;
    // `party` is the snapshot from before the request. If its queue held a and b, and now holds a,
    // b and this user's c, then c is the link just added.
    const isNew = ({ id, addedByUserId }: WatchPartyTrack) =>
      addedByUserId === userId && !party?.queue.some((before) => before.id === id);
    // Only the acknowledgement may have been lost.
    const added = answer ? answer.ok && answer.track : store.getState().party?.queue.find(isNew);
    if (added) {
      void resolveTitle(normalizePartyTrack(added), url);
    } else {
      refusedLinks.push(url);
      showError(readText(answer?.error) || 'Не удалось добавить ссылку в очередь');
    }
    // Gives back one refused link per finished addition, the latest first. If A is refused while
    // the field holds B, A stays in the list; once B has been sent and accepted, the field is
    // empty and A returns.
    if (!store.getState().linkText.trim()) store.setState({ linkText: refusedLinks.pop() ?? '' });
  }

  async function resolveTitle(track: WatchPartyTrack, link: string): Promise<void> {
    if (!track.titleResolving && !isPlaceholderTitle(track.title)) return;
    const meta = await fetchResolvedMediaMeta(link, access);
    // The track may have been removed, or the party left, while the metadata was loading.
    if (!meta || !store.getState().party?.queue.some(({ id }) => id === track.id)) return;
    const { title, artist, duration } = meta;
    channel.emit('wp:track:update-title', { trackId: track.id, title, artist, duration });
  }

  async function uploadFilesToParty(files: readonly File[]): Promise<void> {
    const { party } = store.getState();
    if (!party || files.length === 0 || !mayAdd()) return;
    const work = begin();
    // A copy: a picker empties its own list right after the choice.
    for (const file of [...files]) {
      if (!work.signal.aborted) await uploadFile(party.id, file, work.signal);
    }
    // `cancelUpload` aborts but leaves `running` set, so `finish` succeeds and the cancellation is
    // reported. Leaving the party clears it, and nothing is shown.
    if (finish(work) && work.signal.aborted) showError('Загрузка файла отменена');
  }

  async function uploadFile(partyId: string, file: File, signal: AbortSignal): Promise<void> {
    const failed = `Ошибка загрузки файла ${file.name}`;
    const onUploadProgress = (share: number) => {
      // A late progress event must not bring back the upload display after an abort. A share of
      // 0.426 shows as 43.
      if (!signal.aborted) store.setState({ upload: { fileName: file.name, pct: Math.round(share * 100) } });
    };
    const body = new FormData();
    body.append('file', file, file.name);
    const url = `${PARTY_ROOMS_PATH}/${encodeURIComponent(partyId)}/upload`;

    onUploadProgress(0);
    const answer = await send({ method: 'POST', url, headers: {}, body, signal, onUploadProgress }, clock).catch(
      () => null,
    );
    // Comes before the failure check, because an aborted request would otherwise be reported as a
    // failed upload.
    if (signal.aborted) return;
    const upload = answer?.ok && normalizePartyUpload(answer.record);
    if (!upload) return showError(answer?.reason || failed);

    const { fileName: uploadedFileName, ...described } = upload;
    const track = { ...described, artist: file.type || 'Загружено в комнату', uploadedFileName };
    // Not awaited, so a lost connection doesn't hold up the next file. The batch may therefore
    // finish first, which is why `queueUpload` compares party ids instead of controllers.
    void queueUpload(partyId, track, failed);
  }

  /** Unlike a command, this waits for the connection: the file is on the server already. */
  async function queueUpload(partyId: string, track: NewPartyTrack, failed: string): Promise<void> {
    const answer = await channel.requestWhenConnected('wp:queue:add', { track, autoPlay: true });
    const { party } = store.getState();
    if (party?.id !== partyId) return;
    // Only the acknowledgement may have been lost.
    const isQueued = answer ? answer.ok !== false : party.queue.some(({ src }) => src === track.url);
    if (!isQueued) showError(readText(answer?.error) || failed);
  }

  return {
    addLinkToPartyQueue,
    uploadFilesToParty,
    cancelUpload: () => running?.abort(),
    addDemoTrackToParty() {
      if (selectCanControl(store.getState()))
        sendCommand(context, 'wp:queue:add', { track: DEMO_TRACK, autoPlay: true });
    },
    moveTrack: (trackId, from, to) => sendCommand(context, 'wp:queue:move', { from, to, trackId }),
    removeTrack: (trackId) => sendCommand(context, 'wp:queue:remove', { trackId }),
    clearQueue: () => sendCommand(context, 'wp:queue:clear', {}),
  };
}
