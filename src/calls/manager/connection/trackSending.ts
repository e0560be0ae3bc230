/** Everything a person can send, each with a transceiver of its own: whatever stops, the voice goes on. */
export type SourceName = 'voice' | 'camera' | 'screen' | 'screenSound';

export type Sources = ReadonlyMap<SourceName, MediaStreamTrack>;

/**
 * The others know by their ids what they get. These streams are empty and stay the same for the whole call: Chromium
 * forgets a change of them when both sides offer at the same moment.
 */
export type StreamNames = Record<'voice' | 'camera' | 'screen', MediaStream>;

export interface TrackSending {
  /** The side that opens the connection adds its first transceiver: the one for the voices. */
  open(sources: Sources): void;
  /** The side that was called finds that transceiver in the first offer. */
  answer(sources: Sources): void;
  /** Updates the transceivers to match what there is to send. */
  apply(sources: Sources): void;
  setVoiceBitrate(bitrate: number): Promise<void>;
}

export function createTrackSending(connection: RTCPeerConnection, streams: StreamNames): TrackSending {
  let voice: RTCRtpTransceiver | undefined;
  const others = new Map<SourceName, RTCRtpTransceiver>();
  /** What each transceiver was given last: the transceiver itself may still be busy with it. */
  const given = new Map<RTCRtpTransceiver, MediaStreamTrack | undefined>();

  function give(transceiver: RTCRtpTransceiver, track: MediaStreamTrack | undefined): void {
    if (given.get(transceiver) === track) return;
    given.set(transceiver, track);
    transceiver.sender.replaceTrack(track ?? null).catch((error) => {
      if (connection.signalingState !== 'closed') console.warn('[WebRTC] A track could not be sent:', error);
    });
  }

  function apply(sources: Sources): void {
    if (!voice) return;
    voice.direction = sources.has('voice') ? 'sendrecv' : 'recvonly';
    give(voice, sources.get('voice'));
    for (const name of ['camera', 'screen', 'screenSound'] as const) {
      const track = sources.get(name);
      const transceiver = others.get(name);
      if (transceiver) {
        transceiver.direction = track ? 'sendonly' : 'inactive';
        give(transceiver, track);
      } else if (track) {
        const stream = streams[name === 'camera' ? 'camera' : 'screen'];
        const added = connection.addTransceiver(track, { direction: 'sendonly', streams: [stream] });
        others.set(name, added);
        given.set(added, track);
      }
    }
  }

  return {
    open: (sources) => {
      const track = sources.get('voice');
      const direction = track ? 'sendrecv' : 'recvonly';
      voice = connection.addTransceiver(track ?? 'audio', { direction, streams: [streams.voice] });
      given.set(voice, track);
      apply(sources);
    },
    answer: (sources) => {
      if (!voice) {
        const track = sources.get('voice');
        // Takes the free transceiver for sound, which is faster than changing it.
        if (track) connection.addTrack(track, streams.voice);
        voice = connection.getTransceivers().find(({ receiver }) => receiver.track.kind === 'audio');
        if (voice && track) given.set(voice, track);
        else voice?.sender.setStreams(streams.voice);
      }
      apply(sources);
    },
    apply,
    setVoiceBitrate: async (bitrate) => {
      if (!voice?.sender.track) return;
      try {
        const parameters = voice.sender.getParameters();
        const [encoding = {}, ...layers] = parameters.encodings ?? [];
        const urgent: RTCRtpEncodingParameters = {
          ...encoding,
          maxBitrate: bitrate,
          priority: 'high',
          networkPriority: 'high',
        };
        await voice.sender.setParameters({ ...parameters, encodings: [urgent, ...layers] });
      } catch {
        // Then the limit in the description holds.
      }
    },
  };
}
