/**
 * Acts out the negotiation of an RTCPeerConnection in memory. A description carries its lines as
 * JSON: `createOffer` and `createAnswer` write them, `setLocalDescription` gives the lines their
 * mids, and `setRemoteDescription` creates or updates lines and reports what comes in or stops.
 * Once an offer has its answer, each side stores per line what it agreed to. Later changes are
 * compared with that to decide whether `onnegotiationneeded` fires.
 */
type Direction = RTCRtpTransceiverDirection;

interface Line {
  mid: string;
  kind: string;
  direction: Direction;
  /** What flows, and the stream it belongs to. */
  trackId: string;
  streamId: string;
}

interface Description {
  type: 'offer' | 'answer';
  sdp: string;
}

const sends = (direction: Direction) => direction === 'sendrecv' || direction === 'sendonly';
const receives = (direction: Direction) => direction === 'sendrecv' || direction === 'recvonly';
const directionOf = (send: boolean, receive: boolean): Direction =>
  send ? (receive ? 'sendrecv' : 'sendonly') : receive ? 'recvonly' : 'inactive';

class TestLine {
  mid: string | null = null;
  /** As last agreed upon, and with which stream. */
  agreed = '';
  /**
   * Set by an offer from the other side and seen from there; cleared once an own offer has been
   * answered.
   */
  offered: Direction | null = null;
  track: MediaStreamTrack | null = null;
  streamId = '';
  incoming: { track: MediaStreamTrack; stream: EventTarget & { id: string } } | null = null;
  readonly receiver: { track: { kind: string } };
  readonly sender = {
    setStreams: (stream: MediaStream) => {
      this.streamId = stream.id;
    },
    // Unlike a new direction, another track doesn't call `changed`: it flows over the same line
    // without a new agreement.
    replaceTrack: async (track: MediaStreamTrack | null) => {
      this.track = track;
    },
    getParameters: () => ({ encodings: [{}] }),
    setParameters: async () => undefined,
  };
  #direction: Direction;

  constructor(
    readonly kind: string,
    direction: Direction,
    readonly changed: () => void,
  ) {
    this.#direction = direction;
    this.receiver = { track: { kind } };
  }

  get direction(): Direction {
    return this.#direction;
  }

  set direction(direction: Direction) {
    this.#direction = direction;
    this.changed();
  }

  /** In an answer, only what the offer allows. */
  describe(isAnswer: boolean): Direction {
    if (!isAnswer || !this.offered) return this.direction;
    const { direction, offered } = this;
    // The offer is seen from the other side, so sending here needs receiving there. An own
    // 'sendrecv' against an offered 'sendonly' becomes 'recvonly'.
    return directionOf(sends(direction) && receives(offered), receives(direction) && sends(offered));
  }
}

/**
 * A connection without a network, as strict about the order of things as a real one: it refuses descriptions that don't
 * fit its state, takes back its own offer for another, and says when something has to be agreed upon.
 */
export class TestConnection {
  signalingState: RTCSignalingState = 'stable';
  connectionState: RTCPeerConnectionState = 'new';
  localDescription: Description | null = null;
  remoteDescription: Description | null = null;
  readonly candidates: unknown[] = [];
  restartsAsked = 0;
  /** Browsers of different makers can fall out over something that was settled long ago. */
  refuses = false;
  onnegotiationneeded: (() => void) | null = null;
  onicecandidate: unknown = null;
  onconnectionstatechange: (() => void) | null = null;
  ontrack: ((event: object) => void) | null = null;
  readonly #lines: TestLine[] = [];
  readonly #id = String(Math.random()).slice(2);
  #version = 0;
  #wantsRestart = false;
  #isLastOwnAnAnswer = false;

  addTransceiver(source: string | MediaStreamTrack, init: RTCRtpTransceiverInit): TestLine {
    const line = new TestLine(typeof source === 'string' ? source : source.kind, init.direction ?? 'sendrecv', () =>
      this.#checkNeed(),
    );
    if (typeof source !== 'string') line.track = source;
    line.streamId = init.streams?.[0]?.id ?? '';
    this.#lines.push(line);
    this.#checkNeed();
    return line;
  }

  addTrack(track: MediaStreamTrack, stream: MediaStream): void {
    // A line is reused only if it has the same kind, holds no track and was never agreed upon;
    // otherwise a new one is added.
    const free = this.#lines.find((line) => line.kind === track.kind && !line.track && !line.agreed);
    if (!free) return void this.addTransceiver(track, { streams: [stream] });
    free.track = track;
    free.streamId = stream.id;
    free.direction = directionOf(true, receives(free.direction));
  }

  getTransceivers(): TestLine[] {
    return this.#lines;
  }

  /** What arrives from the other side, by stream. */
  get incoming(): string[] {
    return this.#lines.flatMap(({ incoming }) => incoming?.stream.id ?? []).sort();
  }

  restartIce(): void {
    this.#wantsRestart = true;
    this.restartsAsked += 1;
    this.#checkNeed();
  }

  createOffer = async () => this.#describe(false);
  createAnswer = async () => this.#describe(true);

  async setLocalDescription({ type, sdp }: Description): Promise<void> {
    await this.#pause();
    if (type === 'answer' ? this.signalingState !== 'have-remote-offer' : this.signalingState === 'have-remote-offer') {
      throw new Error(`Own ${type} in ${this.signalingState}`);
    }
    this.localDescription = { type, sdp };
    for (const line of readLines(sdp)) {
      // `#describe` lists the lines in order, so those still without a mid take the new ones in
      // that same order.
      const own = this.#lines.find(({ mid }) => mid === line.mid) ?? this.#lines.find(({ mid }) => mid === null);
      if (own) own.mid = line.mid;
    }
    if (type === 'offer') this.signalingState = 'have-local-offer';
    else this.#agree(sdp, true);
  }

  async setRemoteDescription({ type, sdp }: Description): Promise<void> {
    await this.#pause();
    if (this.refuses) throw new Error('Not with me');
    if (type === 'answer' && this.signalingState !== 'have-local-offer') throw new Error('An answer to nothing');
    // An offer that arrives while the own one is open wins. Own lines not yet agreed upon lose
    // their mids, which makes them count as unsettled after the answer, so that they can be
    // offered again.
    if (type === 'offer' && this.signalingState === 'have-local-offer') this.#rollBack();
    const mids = readLines(sdp).map(({ mid }) => mid);
    // Lines may become inactive but can't be dropped: each one agreed upon has to turn up in every
    // later description from the other side.
    if (this.#lines.some(({ agreed, mid }) => agreed && !mids.includes(mid ?? '')))
      throw new Error('A line is missing');
    this.remoteDescription = { type, sdp };
    for (const line of readLines(sdp)) this.#receive(line, type === 'offer');
    if (type === 'offer') this.signalingState = 'have-remote-offer';
    else this.#agree(this.localDescription?.sdp ?? '', false);
  }

  async addIceCandidate(candidate: unknown): Promise<void> {
    if (!this.remoteDescription) throw new Error('Too early');
    this.candidates.push(candidate);
  }

  /** A silent path is "disconnected" after 5 s and "failed" 10 to 15 s later, unless it recovers. */
  changePath(state: 'connected' | 'disconnected' | 'failed'): void {
    if (state === this.connectionState) return;
    this.connectionState = state;
    this.onconnectionstatechange?.();
  }

  close(): void {
    this.signalingState = 'closed';
  }

  /**
   * The ticks let other code run in between, and the state is checked only afterwards. Operations
   * that overlap in a wrong order therefore meet the state they would really find.
   */
  async #pause(): Promise<void> {
    for (let tick = 0; tick < 3; tick += 1) await Promise.resolve();
    // A closed connection never settles its pending operations.
    if (this.signalingState === 'closed') await new Promise(() => undefined);
  }

  #describe(isAnswer: boolean): Description {
    const described = isAnswer ? this.#lines.filter(({ offered }) => offered) : this.#lines;
    const lines: Line[] = described.map((line, index) => {
      const direction = line.describe(isAnswer);
      const isSent = sends(direction);
      // The id of the connection keeps the mids of the two sides apart. A line that has a mid
      // keeps it, so both sides go on meaning the same line.
      const mid = line.mid ?? `${this.#id}-${index}`;
      return { mid, kind: line.kind, direction, trackId: line.track?.id ?? '', streamId: isSent ? line.streamId : '' };
    });
    // The JSON has to stay the third line, where `readLines` looks for it. The version rises with
    // every description, even if the lines are the same.
    const sdp = `v=0\r\no=- ${this.#id} ${++this.#version} IN IP4 127.0.0.1\r\n${JSON.stringify(lines)}`;
    return { type: isAnswer ? 'answer' : 'offer', sdp };
  }

  #rollBack(): void {
    for (const line of this.#lines) if (!line.agreed) line.mid = null;
  }

  #receive({ mid, kind, direction, streamId }: Line, isOffer: boolean): void {
    let line = this.#lines.find((one) => one.mid === mid);
    if (!line) {
      line = new TestLine(kind, 'recvonly', () => this.#checkNeed());
      line.mid = mid;
      this.#lines.push(line);
    }
    if (isOffer) line.offered = direction;
    // A known line whose stream id has changed counts as a new arrival and is reported again; with
    // the same id nothing is reported.
    if (sends(direction) && line.incoming?.stream.id !== streamId) {
      const stream = Object.assign(new EventTarget(), { id: streamId });
      const track = line.receiver.track as MediaStreamTrack;
      line.incoming = { track, stream };
      this.ontrack?.({ track, streams: [stream] });
    } else if (!sends(direction) && line.incoming) {
      const { track, stream } = line.incoming;
      line.incoming = null;
      // The other side stopped sending. The line itself stays, and whoever listens to the stream
      // learns of it there.
      stream.dispatchEvent(Object.assign(new Event('removetrack'), { track }));
    }
  }

  #agree(ownSdp: string, isAnswer: boolean): void {
    for (const { mid, direction, streamId } of readLines(ownSdp)) {
      const line = this.#lines.find((one) => one.mid === mid);
      // The direction and the stream id, which is empty for a line that doesn't send. `#isNeeded`
      // builds the same text for its comparison, so both have to change together.
      if (line) line.agreed = `${direction} ${streamId}`;
    }
    if (!isAnswer) for (const line of this.#lines) line.offered = null;
    this.#isLastOwnAnAnswer = isAnswer;
    // Only an answered own offer fulfils the wish for a restart. After an own answer it stays, and
    // the check below asks for an offer.
    this.#wantsRestart &&= isAnswer;
    this.signalingState = 'stable';
    if (this.connectionState === 'new') this.changePath('connected');
    this.#checkNeed();
  }

  #isNeeded(): boolean {
    const differs = (line: TestLine) => {
      // After an own answer, the comparison is limited to what the offer allowed. Otherwise a line
      // that wants 'sendrecv' but could only answer 'recvonly' would go on differing, and
      // negotiation would never come to rest.
      const direction = line.describe(this.#isLastOwnAnAnswer);
      return `${direction} ${sends(direction) ? line.streamId : ''}` !== line.agreed;
    };
    return this.#wantsRestart || this.#lines.some((line) => line.mid === null || differs(line));
  }

  #checkNeed(): void {
    // Looks only after the running code is through, so that it sees the state that code leaves
    // behind. A need that comes up while an offer is open isn't lost, since `#agree` checks again.
    void Promise.resolve().then(() => {
      if (this.signalingState === 'stable' && this.#isNeeded()) this.onnegotiationneeded?.();
    });
  }
}

function readLines(sdp: string): Line[] {
  return JSON.parse(sdp.split('\r\n')[2] ?? '[]');
}
