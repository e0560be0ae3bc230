import type { Clock } from '../../../core/platform';
import type { BitrateLadder } from './bitrate';
import { judgeLink, LinkWatch, type VoiceLinkStats } from './statistics';

const TICK_MS = 2500;

interface MonitorParts {
  clock: Clock;
  bitrate: BitrateLadder;
  getConnections(): ReadonlyMap<string, RTCPeerConnection>;
  onBitrate(): void;
  onStats(stats: Omit<VoiceLinkStats, 'workletActive'>): void;
}

/** Looks at the connections every few seconds, and adapts what is sent. The returned function ends it. */
export function monitorLinks({ clock, bitrate, getConnections, onBitrate, onStats }: MonitorParts): () => void {
  const watch = new LinkWatch();
  let isOver = false;
  let cancelTimer = clock.after(TICK_MS, look);

  async function look(): Promise<void> {
    const connections = getConnections();
    const reports = await Promise.all(
      [...connections].map(async ([socketId, connection]) => {
        const report = await connection.getStats().catch(() => null);
        return [socketId, report && readAll(report)] as const;
      }),
    );
    if (isOver) return;
    cancelTimer = clock.after(TICK_MS, look);

    const link = watch.look(new Map(reports));
    if (connections.size > 0 && bitrate.see(link)) onBitrate();
    const bitrateKbps = Math.round(bitrate.current / 1000);
    // A dead path loses no packets and keeps its last round-trip time: its figures look perfect.
    const quality = [...connections.values()].some(isBroken) ? 'poor' : judgeLink(link);
    onStats({ quality, ...link, bitrateKbps, peerCount: connections.size });
  }

  return () => {
    isOver = true;
    cancelTimer();
  };
}

function isBroken({ connectionState }: RTCPeerConnection): boolean {
  return connectionState === 'disconnected' || connectionState === 'failed';
}

function readAll(report: RTCStatsReport): RTCStats[] {
  const stats: RTCStats[] = [];
  report.forEach((one) => {
    stats.push(one);
  });
  return stats;
}
