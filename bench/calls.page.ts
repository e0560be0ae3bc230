import { ICE_SERVERS } from '../src/calls/manager/connection/iceServers';
import { createPerson, untilHeard } from '../src/calls/manager/testing/testPeople';
import { openLiveRoom, type TestChannel, type TestRoom } from '../src/calls/manager/testing/testRoom';

const context = new AudioContext({ sampleRate: 48_000 });

/** A microphone that is never silent. */
navigator.mediaDevices.getUserMedia = async () => {
  const tone = new OscillatorNode(context);
  const microphone = context.createMediaStreamDestination();
  tone.connect(microphone);
  tone.start();
  return microphone.stream;
};

/** How much longer it takes from the second join until the newcomer is heard than with bare connections. */
export async function joining(rounds: number): Promise<number> {
  await context.resume();
  let [own, bare] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  for (let round = 0; round < rounds; round += 1) {
    bare = Math.min(bare, await joinBare());
    own = Math.min(own, await joinWithManagers());
  }
  return own / bare;
}

async function joinWithManagers(): Promise<number> {
  const room = openLiveRoom();
  const anna = createPerson(room, 'a');
  await anna.manager.start();
  await untilAlone(room);

  const boris = createPerson(room, 'b');
  await boris.manager.start();
  const start = performance.now();
  const voice = await until(() => document.querySelector('audio')?.srcObject as MediaStream | undefined);
  await untilHeard(voice);
  const duration = performance.now() - start;
  for (const { manager } of [anna, boris]) manager.leave();
  return duration;
}

async function joinBare(): Promise<number> {
  const room = openLiveRoom();
  const microphone = await navigator.mediaDevices.getUserMedia();
  const anna = listenBare(room, 'a', microphone);
  join(room, anna.channel);
  await untilAlone(room);

  const boris = listenBare(room, 'b', microphone);
  const start = performance.now();
  join(room, boris.channel);
  await untilHeard(await anna.voice);
  const duration = performance.now() - start;
  for (const { connections } of [anna, boris]) for (const connection of connections) connection.close();
  return duration;
}

/** Only what is needed for two to hear each other. */
function listenBare(room: TestRoom, id: string, microphone: MediaStream) {
  const channel = room.connect(id);
  const connections: RTCPeerConnection[] = [];
  let tellVoice = (_: MediaStream) => {};
  const voice = new Promise<MediaStream>((resolve) => {
    tellVoice = resolve;
  });

  function open(to: string): RTCPeerConnection {
    const connection = new RTCPeerConnection({ iceServers: ICE_SERVERS });
    connections.push(connection);
    for (const track of microphone.getTracks()) connection.addTrack(track, microphone);
    connection.onicecandidate = ({ candidate }) => candidate && send(to, { type: 'candidate', candidate });
    connection.ontrack = ({ streams: [stream] }) => {
      const player = new Audio();
      player.srcObject = stream ?? null;
      void player.play();
      if (stream) tellVoice(stream);
    };
    return connection;
  }
  const send = (to: string, signal: object) => channel.emit('voice:signal', { to, signal } as never);
  const describe = async (connection: RTCPeerConnection, to: string) => {
    await connection.setLocalDescription();
    send(to, connection.localDescription ?? {});
  };

  channel.on('voice:existing-peers', ({ peers: [peer] }) => {
    if (peer) void describe(open(peer.socketId), peer.socketId);
  });
  channel.on('voice:signal', async ({ from, signal }) => {
    const connection = connections[0] ?? open(from);
    if (signal.type === 'candidate') return connection.addIceCandidate(signal.candidate);
    await connection.setRemoteDescription(signal);
    if (signal.type === 'offer') await describe(connection, from);
  });
  return { channel, connections, voice };
}

function join(room: TestRoom, channel: TestChannel): void {
  channel.emit('voice:join', { roomId: room.roomId, user: { id: '', username: '', displayName: '', avatarUrl: '' } });
}

async function untilAlone(room: TestRoom): Promise<void> {
  await until(() => room.participants.length === 1);
}

async function until<Value>(look: () => Value): Promise<NonNullable<Value>> {
  for (;;) {
    const value = look();
    if (value) return value;
    await new Promise((resolve) => setTimeout(resolve, 1));
  }
}
