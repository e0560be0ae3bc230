import type { CallSignal } from '../../../../protocol/calls';
import type { Clock } from '../../../core/session/surroundings';

/** An answer that takes longer is lost, or its offer was. */
const ANSWER_PATIENCE_MS = 5000;

export interface Negotiation {
  /** The connection asks for it by itself, only later. */
  offer(): Promise<void>;
  receive(signal: CallSignal): Promise<void>;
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
}

/**
 * Agrees with one other device on what flows between the two. The connection itself remembers that an offer is owed:
 * it says so whenever it is stable and something isn't agreed upon yet, also after an offer that was taken back.
 */
export function createNegotiation(parts: NegotiationParts): Negotiation {
  const { connection, clock, isPolite, send, tune, onOffer, onAgreed } = parts;
  let lastTurn = Promise.resolve();
  let isClosed = false;
  let isIgnoringOffer = false;
  let callOffReminder = () => {};
  const earlyCandidates: RTCIceCandidateInit[] = [];

  /** Half an answer must never meet the next signal. */
  function inTurn(task: () => Promise<void>): Promise<void> {
    lastTurn = lastTurn
      .then(() => (isClosed ? undefined : task()))
      .catch((error) => {
        if (!isClosed) console.warn('[WebRTC] Negotiation failed:', error);
      });
    return lastTurn;
  }

  async function describe(type: 'offer' | 'answer'): Promise<void> {
    const description = type === 'offer' ? await connection.createOffer() : await connection.createAnswer();
    const sdp = tune(description.sdp ?? '');
    await connection.setLocalDescription({ type, sdp });
    if (isClosed) return;
    send({ type, sdp });
    if (type === 'offer') callOffReminder = clock.after(ANSWER_PATIENCE_MS, remind);
  }

  function remind(): void {
    const offer = connection.localDescription;
    if (connection.signalingState !== 'have-local-offer' || !offer) return;
    send({ type: 'offer', sdp: offer.sdp });
    callOffReminder = clock.after(ANSWER_PATIENCE_MS, remind);
  }

  async function accept(type: 'offer' | 'answer', sdp: string): Promise<void> {
    await connection.setRemoteDescription({ type, sdp });
    isIgnoringOffer = false;
    callOffReminder();
    for (const candidate of earlyCandidates.splice(0)) await addCandidate(candidate);
  }

  async function addCandidate(candidate: RTCIceCandidateInit): Promise<void> {
    if (!connection.remoteDescription) {
      earlyCandidates.push(candidate);
      return;
    }
    try {
      await connection.addIceCandidate(candidate);
    } catch (error) {
      // It may belong to an offer that was turned down.
      if (!isIgnoringOffer && !isClosed) console.warn('[WebRTC] Error adding ICE candidate:', error);
    }
  }

  const offer = () =>
    inTurn(async () => {
      if (connection.signalingState === 'stable') await describe('offer');
    });
  connection.onnegotiationneeded = offer;
  connection.onicecandidate = ({ candidate }) => {
    if (candidate) send({ type: 'candidate', candidate: candidate.toJSON() });
  };

  return {
    offer,
    receive: (signal) =>
      inTurn(async () => {
        if (signal.type === 'candidate') return addCandidate(signal.candidate);
        const isStable = connection.signalingState === 'stable';

        if (signal.type === 'answer') {
          if (isStable) return;
          await accept('answer', signal.sdp);
        } else {
          isIgnoringOffer = !isStable && !isPolite();
          if (isIgnoringOffer) return;
          // Takes back an own offer that is still open.
          await accept('offer', signal.sdp);
          onOffer();
          await describe('answer');
        }
        if (!isClosed) onAgreed();
      }),
    close: () => {
      isClosed = true;
      callOffReminder();
      connection.onnegotiationneeded = null;
      connection.onicecandidate = null;
    },
  };
}
