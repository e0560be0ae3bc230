import type { CallEventsToClient, CallSignal, CallUser, VoiceParticipant } from '../../../../protocol/calls';
import type { EventsToClient } from '../../../../protocol/events';
import { normalizeParticipants } from '../../../../protocol/room';
import type { Clock } from '../../../core/platform';
import type { EventChannel } from '../../../core/session/environment';
import { createKeyedMutex } from '../../../core/tools/mutex';
import { createNegotiation, type Negotiation } from './negotiation';
import { createRestarts, type Restarts } from './restarts';
import { createTrackSending, type SourceName, type StreamNames, type TrackSending } from './trackSending';

export type CallChannel = Pick<EventChannel, 'id' | 'connected' | 'emit' | 'on' | 'off'>;

/** A track that another device sends. */
export interface Arrival {
  socketId: string;
  track: MediaStreamTrack;
  /** The sender's id of the stream that it belongs to. */
  streamId: string;
}

export interface PeersParts {
  channel: CallChannel;
  roomId: string;
  user: CallUser;
  createConnection(): RTCPeerConnection;
  streams: StreamNames;
  clock: Clock;
  tune(sdp: string): string;
  getVoiceBitrate(): number;
  /** The server has answered a join: from now on the others know of this device. */
  onJoined(): void;
  /** Somebody else counted as in the call at the join, but was gone: no device of theirs has ever answered. */
  onNobodyThere(): void;
  onParticipants(): void;
  onTrack(arrival: Arrival): void;
  onTrackGone(socketId: string, track: MediaStreamTrack): void;
  onPeerClosed(socketId: string): void;
}

interface Peer {
  connection: RTCPeerConnection;
  negotiation: Negotiation;
  sending: TrackSending;
  /** Outlives the connection: a new one in its place counts as one more attempt. */
  restarts: Restarts;
}

export interface Peers {
  /** Before the join is sent, so that its answer isn't missed. */
  listen(): void;
  getParticipant(socketId: string): VoiceParticipant | undefined;
  getConnections(): ReadonlyMap<string, RTCPeerConnection>;
  /** To everybody in the call, and to whoever comes later. */
  send(name: SourceName, track: MediaStreamTrack | null): void;
  /** Puts the current bitrate on all voices. */
  applyVoiceBitrate(): void;
  /** The network is back. */
  rearm(): void;
  /** The connection to this device is broken, although it doesn't say so itself. */
  replace(socketId: string): void;
  close(): void;
}

/** Says only that this device is there: it belongs to no connection, so nobody uses it. */
const SIGN_OF_LIFE: CallSignal = { type: 'candidate', candidate: { usernameFragment: 'none' } };

/** Those without a connection to call them by are left out. */
const readParticipants = (list: unknown) => normalizeParticipants(list).filter(({ socketId }) => socketId);

/** One connection to each other device in the call, from the moment of its creation. */
export function createPeers(parts: PeersParts): Peers {
  const { channel, roomId, user, clock, tune, getVoiceBitrate } = parts;
  const peers = new Map<string, Peer>();
  const participants = new Map<string, VoiceParticipant>();
  const sources = new Map<SourceName, MediaStreamTrack>();
  /** Devices of other people that the server named at a join. The line of each may have broken unnoticed. */
  const named = new Set<string>();
  /** A device that is there answers by itself, even if no sound gets through. */
  let isAnswered = false;
  /** Devices that this one has sent a signal to. */
  const signalled = new Set<string>();
  /** Each device's signals are handled one after the other, also when one of them makes a new connection. */
  const inTurn = createKeyedMutex<string>();

  function signalTo(to: string, signal: CallSignal): void {
    // Kept back until the connection returns, it would only confuse: by then everything is built anew.
    if (!channel.connected) return;
    signalled.add(to);
    channel.emit('voice:signal', signal.type === 'candidate' ? { to, signal } : { to, signal, fromUser: user });
  }

  const isOther = ({ userId, isBot }: VoiceParticipant) => userId !== user.id && !isBot;

  const isPoliteTo = (socketId: string) => (channel.id ?? '') < socketId;

  function open(socketId: string, restarts = createRestartsOf(socketId)): Peer {
    const connection = parts.createConnection();
    const sending = createTrackSending(connection, parts.streams);
    const negotiation = createNegotiation({
      connection,
      clock,
      isPolite: () => isPoliteTo(socketId),
      send: (signal) => signalTo(socketId, signal),
      tune,
      onOffer: () => sending.answer(sources),
      onAgreed: () => void sending.setVoiceBitrate(getVoiceBitrate()),
      onRefused: restarts.replace,
    });
    connection.onconnectionstatechange = restarts.stateChanged;
    connection.ontrack = ({ track, streams: [stream] }) => {
      parts.onTrack({ socketId, track, streamId: stream?.id ?? '' });
      stream?.addEventListener('removetrack', (event) => {
        if (event.track === track) parts.onTrackGone(socketId, track);
      });
    };
    const peer = { connection, negotiation, sending, restarts };
    peers.set(socketId, peer);
    restarts.opened();
    return peer;
  }

  function createRestartsOf(socketId: string): Restarts {
    return createRestarts({
      clock,
      getState: () => peers.get(socketId)?.connection.connectionState ?? 'closed',
      isOnline: () => channel.connected,
      isPolite: () => isPoliteTo(socketId),
      findPath: () => peers.get(socketId)?.connection.restartIce(),
      renew: () => call(renew(socketId)),
    });
  }

  /**
   * Puts a new connection in the place of one that can't be mended. Its first offer tells the other side to do the same;
   * whatever is still on its way for the old one is recognised by its names, and dropped.
   */
  function renew(socketId: string): Peer {
    const restarts = peers.get(socketId)?.restarts;
    disconnect(socketId);
    return open(socketId, restarts);
  }

  function call({ sending, negotiation }: Peer): void {
    sending.open(sources);
    void negotiation.offer();
  }

  function disconnect(socketId: string): void {
    const peer = peers.get(socketId);
    if (!peer) return;
    peers.delete(socketId);
    peer.negotiation.close();
    peer.connection.ontrack = null;
    peer.connection.onconnectionstatechange = null;
    peer.connection.close();
    parts.onPeerClosed(socketId);
  }

  function close(socketId: string): void {
    peers.get(socketId)?.restarts.close();
    disconnect(socketId);
  }

  function closeAll(): void {
    for (const socketId of [...peers.keys()]) close(socketId);
  }

  /** Who joins calls everybody who is there already; they wait for it. */
  const handleExistingPeers: CallEventsToClient['voice:existing-peers'] = (payload) => {
    if (payload.roomId && payload.roomId !== roomId) return;
    closeAll();
    for (const participant of readParticipants(payload.peers)) {
      if (participant.isBot || participant.socketId === channel.id) continue;
      participants.set(participant.socketId, participant);
      if (isOther(participant)) named.add(participant.socketId);
      call(open(participant.socketId));
    }
    parts.onJoined();
  };

  const handleSignal: CallEventsToClient['voice:signal'] = ({ from, signal }) => {
    const sender = participants.get(from);
    if (sender && isOther(sender)) isAnswered = true;
    inTurn(from, () => handle(from, signal)).catch((error) => console.warn('[WebRTC] A signal makes no sense:', error));
  };

  async function handle(from: string, signal: CallSignal): Promise<void> {
    // Whoever isn't in the call gets no answer: it would carry the microphone.
    if (!signal || !participants.has(from) || from === channel.id || participants.get(from)?.isBot) return;
    if (signal.type !== 'candidate') {
      if (peers.get(from)?.negotiation.isOutOfStep(signal)) {
        const peer = renew(from);
        // It has agreed with what this side offered before it took an older offer.
        if (signal.inReplyTo) return call(peer);
      }
      if (!peers.has(from) && (signal.inReplyTo || signal.type === 'answer')) return;
    }
    await (peers.get(from) ?? open(from)).negotiation.receive(signal);
  }

  const handlePeerLeft: CallEventsToClient['voice:peer-left'] = ({ socketId }) => {
    participants.delete(socketId);
    close(socketId);
    if (named.delete(socketId) && !isAnswered && ![...participants.values()].some(isOther)) parts.onNobodyThere();
  };

  const handleRoomState: EventsToClient['voice:room-state'] = (payload) => {
    if (payload.roomId !== roomId || !Array.isArray(payload.participants)) return;
    participants.clear();
    for (const participant of readParticipants(payload.participants))
      participants.set(participant.socketId, participant);
    for (const socketId of [...peers.keys()]) {
      if (!participants.has(socketId)) close(socketId);
    }
    parts.onParticipants();
  };

  function rearm(): void {
    for (const { restarts } of peers.values()) restarts.rearm();
  }

  return {
    listen: () => {
      channel.on('voice:existing-peers', handleExistingPeers);
      channel.on('voice:signal', handleSignal);
      channel.on('voice:peer-left', handlePeerLeft);
      channel.on('voice:room-state', handleRoomState);
      channel.on('connect', rearm);
    },
    getParticipant: (socketId) => participants.get(socketId),
    getConnections: () => new Map([...peers].map(([socketId, { connection }]) => [socketId, connection])),
    send: (name, track) => {
      if (track) sources.set(name, track);
      else sources.delete(name);
      for (const { sending } of peers.values()) sending.apply(sources);
    },
    applyVoiceBitrate: () => {
      for (const { sending } of peers.values()) void sending.setVoiceBitrate(getVoiceBitrate());
    },
    rearm,
    replace: (socketId) => peers.get(socketId)?.restarts.replace(),
    close: () => {
      channel.off('voice:existing-peers', handleExistingPeers);
      channel.off('voice:signal', handleSignal);
      channel.off('voice:peer-left', handlePeerLeft);
      channel.off('voice:room-state', handleRoomState);
      channel.off('connect', rearm);
      // Whoever has joined a moment ago would take this device for one that was gone all the time, and ring it.
      for (const [socketId, participant] of participants)
        if (isOther(participant) && !signalled.has(socketId)) signalTo(socketId, SIGN_OF_LIFE);
      participants.clear();
      closeAll();
    },
  };
}
