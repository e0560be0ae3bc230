import type { Clock } from '../../../core/platform';
import type { BitrateLadder } from './bitrate';
import { judgeLink, LinkWatch, type VoiceLinkStats } from './statistics';

const TICK_MS = 2500;
/** By then a connection whose path is broken has noticed it. */
const SILENT_TICKS = 4;

interface MonitorParts {
  clock: Clock;
  bitrate: BitrateLadder;
  getConnections(): ReadonlyMap<string, RTCPeerConnection>;
  onBitrate(): void;
  onStats(stats: Omit<VoiceLinkStats, 'workletActive'>): void;
  /** Somebody isn't heard, although the connection sees nothing wrong. Said once, until they are heard again. */
  onSilence(socketId: string): void;
}

/** Looks at the connections every few seconds, and adapts what is sent. The returned function ends it. */
export function monitorLinks({
  clock,
  bitrate,
  getConnections,
  onBitrate,
  onStats,
  onSilence,
}: MonitorParts): () => void {
  const watch = new LinkWatch();
  /** For how many ticks each person hasn't been heard, though connected. A new connection doesn't end a silence. */
  const silences = new Map<string, number>();
  /** Those who were here at the last look. Whoever has come since is still connecting. */
  let known = new Set<string>();
  let isOver = false;
  let cancelTimer = clock.after(TICK_MS, look);

  async function look(): Promise<void> {
    const connections = getConnections();
    const reports = await Promise.all(
      [...connections].map(async ([socketId, connection]) => [socketId, await readStats(connection)] as const),
    );
    if (isOver) return;
    cancelTimer = clock.after(TICK_MS, look);

    const link = watch.look(new Map(reports));
    if (connections.size > 0 && bitrate.adapt(link)) onBitrate();
    const bitrateKbps = Math.round(bitrate.current / 1000);
    // Where nothing comes, nothing gets lost, and a dead path keeps its last round-trip time: the figures look perfect.
    let isSomebodyUnheard = false;
    for (const [socketId, connection] of connections) {
      const isConnected = connection.connectionState === 'connected';
      const isSilent = isConnected && watch.silent.has(socketId) && isSoundExpected(connection);
      isSomebodyUnheard ||= known.has(socketId) && (!isConnected || isSilent);
      if (isConnected) silences.set(socketId, isSilent ? (silences.get(socketId) ?? 0) + 1 : 0);
      if (isSilent && silences.get(socketId) === SILENT_TICKS) onSilence(socketId);
    }
    known = new Set(connections.keys());
    const quality = isSomebodyUnheard ? 'poor' : judgeLink(link);
    onStats({ quality, ...link, bitrateKbps, peerCount: connections.size });
  }

  /** Null when there is no answer: a connection that is closed meanwhile may never give one. */
  function readStats(connection: RTCPeerConnection): Promise<RTCStats[] | null> {
    return new Promise((resolve) => {
      const cancelTimeout = clock.after(TICK_MS, () => resolve(null));
      const settle = (stats: RTCStats[] | null) => {
        cancelTimeout();
        resolve(stats);
      };
      connection.getStats().then(
        (report) => settle(readAll(report)),
        () => settle(null),
      );
    });
  }

  return () => {
    isOver = true;
    cancelTimer();
  };
}

/** Those without a microphone only listen. */
function isSoundExpected(connection: RTCPeerConnection): boolean {
  return connection
    .getTransceivers()
    .some(({ receiver, currentDirection }) => receiver.track.kind === 'audio' && /recv/.test(currentDirection ?? ''));
}

function readAll(report: RTCStatsReport): RTCStats[] {
  const stats: RTCStats[] = [];
  report.forEach((one) => {
    stats.push(one);
  });
  return stats;
}
