import type { CallSignal, SessionSignal } from '../../../../protocol/calls';
import type { Clock } from '../../../core/platform';
import { createMutex } from '../../../core/tools/mutex';

/** An answer that takes longer is lost, or its offer was. */
const ANSWER_TIMEOUT_MS = 5000;

/**
 * Two people who send everything need seven, and some clients add one each time a camera is switched on. The page stands
 * still while the browser reads them: for seconds, if there are thousands.
 */
const MAX_LINES = 100;

export interface Negotiation {
  /** The connection asks for it by itself, only later. */
  offer(): Promise<void>;
  receive(signal: CallSignal): Promise<void>;
  /** It comes from another connection than the one that this side has agreed with: nothing fits any more. */
  isOutOfStep(signal: SessionSignal): boolean;
  close(): void;
}

interface NegotiationParts {
  connection: RTCPeerConnection;
  clock: Clock;
  /** Gives way when both sides offer at the same moment. */
  isPolite(): boolean;
  send(signal: CallSignal): void;
  /** Each own description passes through it. */
  tune(sdp: string): string;
  /** An offer arrived: the moment to put into its lines what this side sends. */
  onOffer(): void;
  onAgreed(): void;
  /** A description was refused. Sent again, it would be again: the two browsers disagree about this connection. */
  onRefused(): void;
}

/** The connection and which of its descriptions this is. It stays the same when candidates are added. */
const nameOf = (sdp = '') => /^o=\S+ (\S+ \S+)/m.exec(sdp)?.[1] ?? '';
const connectionOf = (name: string) => name.split(' ')[0];

/**
 * Agrees with one other device on what flows between the two. The connection itself remembers that an offer is owed:
 * it says so whenever it is stable and something isn't agreed upon yet, also after an offer that was taken back.
 */
export function createNegotiation(parts: NegotiationParts): Negotiation {
  const { connection, clock, isPolite, send, tune, onOffer, onAgreed, onRefused } = parts;
  const inTurn = createMutex();
  let isClosed = false;
  let resolveClosed = () => {};
  const closed = new Promise<void>((resolve) => {
    resolveClosed = resolve;
  });
  let cancelReminder = () => {};
  const earlyCandidates: RTCIceCandidateInit[] = [];
  let ownOffer: SessionSignal | null = null;
  let ownAnswer: SessionSignal | null = null;

  /** Half an answer must never meet the next signal. */
  function enqueue(task: () => Promise<void>): Promise<void> {
    const done = inTurn(() => (isClosed ? undefined : task())).catch((error) => {
      if (isClosed) return;
      console.warn('[WebRTC] Negotiation failed:', error);
      onRefused();
    });
    // A closed connection never answers what it was asked before.
    return Promise.race([done, closed]);
  }

  const isForThis = (name: string) => connectionOf(name) === connectionOf(nameOf(connection.localDescription?.sdp));

  async function sendOffer(): Promise<void> {
    const sdp = tune((await connection.createOffer()).sdp ?? '');
    await connection.setLocalDescription({ type: 'offer', sdp });
    if (isClosed) return;
    const inReplyTo = nameOf(connection.remoteDescription?.sdp);
    ownOffer = { type: 'offer', sdp, ...(inReplyTo && { inReplyTo }) };
    send(ownOffer);
    cancelReminder = clock.after(ANSWER_TIMEOUT_MS, remind);
  }

  function remind(): void {
    const sdp = connection.localDescription?.sdp;
    if (connection.signalingState !== 'have-local-offer' || !ownOffer || !sdp) return;
    send({ ...ownOffer, sdp });
    cancelReminder = clock.after(ANSWER_TIMEOUT_MS, remind);
  }

  async function sendAnswer(inReplyTo: string): Promise<void> {
    const sdp = tune((await connection.createAnswer()).sdp ?? '');
    await connection.setLocalDescription({ type: 'answer', sdp });
    if (isClosed) return;
    ownAnswer = { type: 'answer', sdp, inReplyTo };
    send(ownAnswer);
  }

  async function accept(type: 'offer' | 'answer', sdp: string): Promise<void> {
    if (sdp.split('\nm=').length > MAX_LINES) throw new Error('Too many lines');
    await connection.setRemoteDescription({ type, sdp });
    cancelReminder();
    for (const candidate of earlyCandidates.splice(0)) await addCandidate(candidate);
  }

  async function addCandidate(candidate: RTCIceCandidateInit): Promise<void> {
    if (!connection.remoteDescription) {
      earlyCandidates.push(candidate);
      return;
    }
    // It belongs to a connection that was replaced, or to an offer that was turned down.
    const { usernameFragment: path } = candidate;
    if (path && !connection.remoteDescription.sdp.includes(`a=ice-ufrag:${path}`)) return;
    try {
      await connection.addIceCandidate(candidate);
    } catch (error) {
      if (!isClosed) console.warn('[WebRTC] Error adding ICE candidate:', error);
    }
  }

  const offer = () =>
    enqueue(async () => {
      if (connection.signalingState === 'stable') await sendOffer();
    });
  connection.onnegotiationneeded = offer;
  connection.onicecandidate = ({ candidate }) => {
    if (candidate) send({ type: 'candidate', candidate: candidate.toJSON() });
  };

  return {
    offer,
    isOutOfStep: ({ type, sdp, inReplyTo }) => {
      const known = connectionOf(nameOf(connection.remoteDescription?.sdp));
      if (!known || known === connectionOf(nameOf(sdp))) return false;
      return inReplyTo ? isForThis(inReplyTo) : type === 'offer';
    },
    receive: (signal) =>
      enqueue(async () => {
        if (signal.type === 'candidate') return addCandidate(signal.candidate);
        const { inReplyTo } = signal;
        // Meant for a connection that this one has replaced.
        if (inReplyTo && !isForThis(inReplyTo)) return;
        const isStable = connection.signalingState === 'stable';

        if (signal.type === 'answer') {
          // The answer to a reminder, after the offer was answered.
          if (isStable || (inReplyTo && inReplyTo !== nameOf(ownOffer?.sdp))) return;
          await accept('answer', signal.sdp);
        } else {
          const offer = nameOf(signal.sdp);
          // A reminder: the answer was late or got lost. Meanwhile more may have been agreed upon.
          if (ownAnswer?.inReplyTo === offer) return send(ownAnswer);
          if (!isStable && !isPolite()) return;
          // Takes back an own offer that is still open.
          await accept('offer', signal.sdp);
          onOffer();
          await sendAnswer(offer);
        }
        if (!isClosed) onAgreed();
      }),
    close: () => {
      isClosed = true;
      resolveClosed();
      cancelReminder();
      connection.onnegotiationneeded = null;
      connection.onicecandidate = null;
    },
  };
}
