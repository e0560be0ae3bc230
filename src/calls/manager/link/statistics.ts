export interface VoiceLinkStats {
  quality: 'excellent' | 'good' | 'poor';
  rttMs: number | null;
  packetLossPct: number;
  bitrateKbps: number;
  /** The noise suppression runs on the audio thread. */
  workletActive: boolean;
  peerCount: number;
}

/** How the ways to the others did since the last look. */
export interface LinkState {
  rttMs: number | null;
  packetLossPct: number;
}

/** Below this, one lost packet would look like a broken connection. */
const MIN_PACKETS = 10;

interface Counts {
  lost: number;
  received: number;
}

type Report = RTCStats & {
  selectedCandidatePairId?: string;
  nominated?: boolean;
  currentRoundTripTime?: number;
  kind?: string;
  packetsLost?: number;
  packetsReceived?: number;
};

/** Compares each connection's counters with those of the last look. */
export class LinkWatch {
  #counts = new Map<string, Counts>();
  /** Where no sound has come since the last look. Even a muted microphone sends something. */
  readonly silent = new Set<string>();

  /** Connections whose reports couldn't be read are null: they keep their counters. */
  look(connections: ReadonlyMap<string, Iterable<Report> | null>): LinkState {
    const roundTrips: number[] = [];
    const sum = { lost: 0, received: 0 };
    const counts = new Map<string, Counts>();
    this.silent.clear();
    for (const [id, iterable] of connections) {
      const before = this.#counts.get(id) ?? { lost: 0, received: 0 };
      const reports = iterable && [...iterable];
      const now = reports ? countPackets(reports) : before;
      counts.set(id, now);
      if (reports && (now.received === 0 || now.received === before.received)) this.silent.add(id);
      sum.lost += Math.max(0, now.lost - before.lost);
      sum.received += Math.max(0, now.received - before.received);
      roundTrips.push(...readRoundTrips(reports ?? []));
    }
    this.#counts = counts;

    const packets = sum.lost + sum.received;
    return {
      rttMs: roundTrips.length > 0 ? Math.round(mean(roundTrips) * 1000) : null,
      packetLossPct: packets > MIN_PACKETS ? Math.round((sum.lost / packets) * 1000) / 10 : 0,
    };
  }
}

export function judgeLink({ rttMs, packetLossPct }: LinkState): VoiceLinkStats['quality'] {
  const rtt = rttMs ?? 0;
  if (packetLossPct >= 6 || rtt >= 260) return 'poor';
  return packetLossPct >= 2 || rtt >= 130 ? 'good' : 'excellent';
}

function countPackets(reports: Report[]): Counts {
  const voices = reports.filter(({ type, kind }) => type === 'inbound-rtp' && kind === 'audio');
  const total = (name: 'packetsLost' | 'packetsReceived') => voices.reduce((sum, voice) => sum + (voice[name] ?? 0), 0);
  return { lost: total('packetsLost'), received: total('packetsReceived') };
}

function readRoundTrips(reports: Report[]): number[] {
  const selected = reports.find(({ type }) => type === 'transport')?.selectedCandidatePairId;
  return reports
    .filter(({ type, id, nominated }) => type === 'candidate-pair' && (id === selected || nominated))
    .flatMap(({ currentRoundTripTime }) => currentRoundTripTime ?? []);
}

function mean(values: number[]): number {
  return values.reduce((sum, value) => sum + value, 0) / values.length;
}
