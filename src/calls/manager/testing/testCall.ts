/*
 * Builds callers that share one TestRoom and one manual clock, with a TestConnection in place of
 * each browser connection. What the peers of a caller emit waits in the room as letters until the
 * test delivers them. Closed peers and calls without anybody are noted on the caller, where the
 * test can read them.
 */
import { createManualClock } from '../../../core/session/testing/manualClock';
import { createPeers, type Peers } from '../connection/peers';
import type { SourceName } from '../connection/trackSending';
import { TestConnection } from './testConnection';
import { type TestChannel, TestRoom } from './testRoom';

export interface TestCaller {
  id: string;
  peers: Peers;
  channel: TestChannel;
  /** Whose connections were closed. */
  gone: string[];
  /** How often it was told that nobody was there. */
  foundNobody: number;
  connectionTo(id: string): TestConnection;
}

/** A call without sound or network, whose signals travel only when the test lets them. */
export function createTestCall() {
  const room = new TestRoom();
  const clock = createManualClock();

  function connect(id: string, sources: SourceName[] = ['voice']): TestCaller {
    const channel = room.connect(id);
    const gone: string[] = [];
    const peers = createPeers({
      channel,
      roomId: room.roomId,
      user: { id, username: id, displayName: id, avatarUrl: '' },
      clock,
      streams: {
        voice: named(`voice of ${id}`),
        camera: named(`camera of ${id}`),
        screen: named(`screen of ${id}`),
      },
      createConnection: () => new TestConnection() as unknown as RTCPeerConnection,
      tune: (sdp) => sdp,
      getVoiceBitrate: () => 96_000,
      onJoined: () => undefined,
      onNobodyThere: () => {
        // `caller` is declared further down, so this may run only once that line has been passed.
        caller.foundNobody += 1;
      },
      onParticipants: () => undefined,
      onTrack: () => undefined,
      onTrackGone: () => undefined,
      onPeerClosed: (socketId) => gone.push(socketId),
    });
    peers.listen();
    const connectionTo = (other: string) => peers.getConnections().get(other) as unknown as TestConnection;
    const caller = { id, peers, channel, gone, foundNobody: 0, connectionTo };
    for (const name of sources) send(caller, name);
    return caller;
  }

  return {
    room,
    clock,
    connect,
    // The device is connected before it enters, since the room announces its participants only to
    // devices it knows. It enters directly, without a `voice:join` letter, but what the room says
    // about it still has to be delivered.
    join(id: string, sources?: SourceName[]): TestCaller {
      const caller = connect(id, sources);
      room.enter({ socketId: id, userId: id });
      return caller;
    },
  };
}

const named = (id: string) => ({ id }) as MediaStream;

/**
 * With `on` false the source gets null in place of a track. The track is a bare object that has
 * nothing but its kind.
 */
export function send({ peers }: TestCaller, name: SourceName, on = true): void {
  const kind = name === 'voice' || name === 'screenSound' ? 'audio' : 'video';
  peers.send(name, on ? ({ kind } as MediaStreamTrack) : null);
}
