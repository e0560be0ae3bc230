/** Everything a person can send, each with a line of its own: whatever stops, the voice goes on. */
export type SourceName = 'voice' | 'camera' | 'screen' | 'screenSound';

export interface Source {
  track: MediaStreamTrack;
  stream: MediaStream;
}

export type Sources = ReadonlyMap<SourceName, Source>;

export interface Sending {
  /** The side that opens the connection lays its first line: the one for the voices. */
  open(sources: Sources): void;
  /** The side that was called finds that line in the first offer. */
  answer(sources: Sources): void;
  /** Brings the lines in accord with what there is to send. */
  apply(sources: Sources): void;
  setVoiceBitrate(bitrate: number): Promise<void>;
  /** Any other sound is that of a shared screen. */
  isVoice(line: RTCRtpTransceiver): boolean;
}

export function createSending(connection: RTCPeerConnection): Sending {
  let voice: RTCRtpTransceiver | undefined;
  const pictures = new Map<SourceName, RTCRtpTransceiver>();

  const findVoice = () => voice ?? connection.getTransceivers().find(({ receiver }) => receiver.track.kind === 'audio');

  function applyTo(line: RTCRtpTransceiver, source: Source | undefined, idle: 'recvonly' | 'inactive'): void {
    const active = idle === 'recvonly' ? 'sendrecv' : 'sendonly';
    if (source && line.direction !== active) line.sender.setStreams(source.stream);
    line.direction = source ? active : idle;
    line.sender.replaceTrack(source?.track ?? null).catch((error) => {
      if (connection.signalingState !== 'closed') console.warn('[WebRTC] A track could not be sent:', error);
    });
  }

  function apply(sources: Sources): void {
    if (!voice) return;
    applyTo(voice, sources.get('voice'), 'recvonly');
    for (const name of ['camera', 'screen', 'screenSound'] as const) {
      const source = sources.get(name);
      const line = pictures.get(name);
      if (line) applyTo(line, source, 'inactive');
      else if (source) {
        const options: RTCRtpTransceiverInit = { direction: 'sendonly', streams: [source.stream] };
        pictures.set(name, connection.addTransceiver(source.track, options));
      }
    }
  }

  return {
    open: (sources) => {
      voice = connection.addTransceiver('audio', { direction: 'recvonly' });
      apply(sources);
    },
    answer: (sources) => {
      voice = findVoice();
      apply(sources);
    },
    apply,
    setVoiceBitrate: async (bitrate) => {
      if (!voice?.sender.track) return;
      try {
        const parameters = voice.sender.getParameters();
        const [encoding = {}, ...others] = parameters.encodings ?? [];
        const urgent: RTCRtpEncodingParameters = {
          ...encoding,
          maxBitrate: bitrate,
          priority: 'high',
          networkPriority: 'high',
        };
        await voice.sender.setParameters({ ...parameters, encodings: [urgent, ...others] });
      } catch {
        // Then the limit in the description holds.
      }
    },
    isVoice: (line) => line === findVoice(),
  };
}
