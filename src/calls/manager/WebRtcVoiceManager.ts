import type { CallReport, CallUser } from '../../../protocol/calls';
import { systemClock } from '../../core/native/clock';
import type { CameraFacing } from '../../devices/cameras';
import { audioPreferences, readLevel } from '../audioPreferences';
import type { VoiceManagerConfig } from './config';
import { ICE_SERVERS } from './connection/iceServers';
import { createPeers, type Peers } from './connection/peers';
import type { StreamNames } from './connection/trackSending';
import { tuneOpusSdp } from './connection/tuneOpusSdp';
import { BitrateLadder } from './link/bitrate';
import { monitorLinks } from './link/monitor';
import { OwnVoice } from './microphone/ownVoice';
import { watchSpeech } from './microphone/speech';
import { canRecord, Recording } from './recording';
import { CallContext } from './sound/callContext';
import { CallPlayback } from './sound/callPlayback';
import { replaceLostOutput } from './sound/lostOutput';
import { LocalVideo } from './video/localVideo';
import { RemoteVideos } from './video/remoteVideos';
import { QUALITY_PRESETS, type VoiceQuality } from './voiceQuality';

const clock = systemClock;

/**
 * This device's part in one call, from the join to the end. It holds the parts together: they know nothing of each other
 * and hear of what happens from here. For the next call there is a new one.
 */
export class WebRtcVoiceManager {
  readonly #config: VoiceManagerConfig;
  readonly #user: CallUser;
  readonly #context = new CallContext();
  readonly #ended = new AbortController();
  readonly #bitrate: BitrateLadder;
  readonly #peers: Peers;
  readonly #voice: OwnVoice;
  readonly #playback: CallPlayback;
  readonly #localVideo: LocalVideo;
  readonly #remoteVideos: RemoteVideos;
  #roomId: string | null;
  #pressId = crypto.randomUUID();
  #quality: VoiceQuality;
  #isNoiseSuppression: boolean;
  #isLoopbackOn = false;
  #isSpeaking = false;
  #recording: Recording | null = null;
  #shownVideos = '';

  constructor(config: VoiceManagerConfig) {
    const { id, username, displayName, avatarUrl } = config.currentUser;
    const getContext = () => this.#context.get();
    const streams: StreamNames = { voice: new MediaStream(), camera: new MediaStream(), screen: new MediaStream() };
    this.#config = config;
    // The record of a signed-in person also holds the encrypted key, which is nobody's business.
    this.#user = { id, username, displayName, avatarUrl };
    this.#roomId = config.roomId;
    this.#quality = config.qualityPreset ?? audioPreferences.getState().quality;
    this.#bitrate = new BitrateLadder(QUALITY_PRESETS[this.#quality].bitrate);
    this.#isNoiseSuppression = config.noiseSuppression ?? true;

    this.#peers = createPeers({
      channel: config.socket,
      roomId: config.roomId,
      user: this.#user,
      clock,
      createConnection: () => new RTCPeerConnection({ iceServers: ICE_SERVERS, bundlePolicy: 'max-bundle' }),
      streams,
      tune: (sdp) => tuneOpusSdp(sdp, QUALITY_PRESETS[this.#quality].bitrate, QUALITY_PRESETS[this.#quality].dtx),
      getVoiceBitrate: () => this.#bitrate.current,
      onJoined: () => config.onJoined?.(),
      onNobodyThere: () => {
        if (!config.isDirect) return;
        // The friend's other devices took this press for one that was answered. A new one rings.
        this.#pressId = crypto.randomUUID();
        this.rejoin();
      },
      onParticipants: () => {
        this.#playback.applyVolumes();
        this.#showRemoteVideos();
      },
      onTrack: (arrival) => {
        if (arrival.track.kind === 'audio') this.#playback.add(arrival.socketId, arrival.track);
        else this.#remoteVideos.add(arrival);
        this.#streamsChanged();
      },
      onTrackGone: (_, track) => {
        this.#playback.remove(track);
        this.#remoteVideos.remove(track);
        this.#streamsChanged();
      },
      onPeerClosed: (socketId) => {
        this.#playback.removePeer(socketId);
        this.#remoteVideos.removePeer(socketId);
        this.#streamsChanged();
      },
    });

    this.#voice = new OwnVoice({
      getContext,
      createPipeline: config.createMicrophonePipeline,
      inputId: config.selectedInputId || 'default',
      muted: config.muted ?? false,
      deafened: config.deafened ?? false,
      isMutedByDeafening: config.isMutedByDeafening ?? false,
      noiseSuppression: this.#isNoiseSuppression,
      noiseSuppressionLevel: readLevel(config.noiseSuppressionLevel, audioPreferences.getState().noiseSuppressionLevel),
      onError: (text) => config.onError?.(text),
      onInputSubstituted: () => config.onInputSubstituted?.(),
      onInputReplaced: (deviceId) => config.onInputDeviceChanged?.(deviceId),
      onChange: () => {
        this.#peers.send('voice', this.#voice.microphone.voice?.getAudioTracks()[0] ?? null);
        this.setLoopback(this.#isLoopbackOn);
        this.#streamsChanged();
        config.onMicStreamChange?.(this.getRawMicStream());
      },
      onState: (isChanged) => {
        const { muted, deafened } = this.#voice.muting;
        this.#playback.setDeafened(deafened);
        if (isChanged) this.#report({ muted, deafened });
        config.onLocalStateChange?.(this.#voice.muting);
      },
    });

    const getUserId = (socketId: string) => this.#peers.getParticipant(socketId)?.userId ?? '';
    this.#playback = new CallPlayback({ getContext, getUserId, outputId: config.selectedOutputId || 'default' });
    this.#playback.setDeafened(this.#voice.muting.deafened);
    this.#remoteVideos = new RemoteVideos((socketId) => this.#peers.getParticipant(socketId));
    this.#localVideo = new LocalVideo({
      acquireScreenStream: config.acquireScreenStream,
      streams,
      send: (name, track) => this.#peers.send(name, track),
      onError: (text) => config.onError?.(text),
      onChange: () => {
        this.#report(this.#localVideo.report);
        config.onLocalVideoChange?.(this.#localVideo.state);
      },
    });
  }

  /** Opens the microphone and joins. Without a microphone one listens. */
  async start(): Promise<void> {
    const { signal } = this.#ended;
    await this.#voice.start();
    if (signal.aborted) return;

    this.#peers.listen();
    window.addEventListener('online', () => this.#peers.rearm(), { signal });
    document.addEventListener('visibilitychange', () => document.hidden || this.#wake(), { signal });
    // On iPhones the audio context, too, sleeps until somebody clicks.
    window.addEventListener('click', () => this.#wake(), { capture: true, signal });
    const stopListening = watchSpeech({
      clock,
      getSpectrum: () => this.#voice.microphone.getSpectrum(),
      onLevel: (level) => this.#config.onMicLevelChange?.(level),
      onSpeaking: (speaking) => {
        this.#isSpeaking = speaking;
        this.#report({ speaking });
      },
    });
    const stopMonitoring = monitorLinks({
      clock,
      bitrate: this.#bitrate,
      getConnections: () => this.#peers.getConnections(),
      onBitrate: () => this.#peers.applyVoiceBitrate(),
      onStats: (stats) => {
        const workletActive = this.#voice.microphone.isWorkletActive;
        this.#config.onStatsChange?.({ ...stats, workletActive });
      },
      onSilence: (socketId) => this.#peers.replace(socketId),
    });
    signal.addEventListener('abort', stopListening);
    signal.addEventListener('abort', stopMonitoring);
    signal.addEventListener('abort', replaceLostOutput());
    this.rejoin();
  }

  /** After the channel was away the server knows nothing of this device: it joins again with everything as it is. */
  rejoin(): void {
    // An offline channel would queue the join, and announce a call long after it was given up.
    if (!this.#roomId || !this.#config.socket.connected) return;
    const { muted, deafened } = this.#voice.muting;
    this.#config.socket.emit('voice:join', {
      roomId: this.#roomId,
      user: this.#user,
      pressId: this.#pressId,
      muted,
      deafened,
      noiseSuppression: this.#isNoiseSuppression,
      ...this.#localVideo.report,
    });
    // Whoever joins counts as silent, and the next change may be long in coming.
    if (this.#isSpeaking) this.#report({ speaking: true });
  }

  leave(): void {
    const roomId = this.#roomId;
    if (!roomId) return;
    this.#roomId = null;
    const recorded = this.#finishRecording();
    this.#ended.abort();
    this.#peers.close();
    this.#config.socket.emit('voice:leave', { roomId, pressId: this.#pressId });
    this.#playback.close();
    this.#voice.close();
    this.#localVideo.close();
    // The last words of a recording still pass through it.
    void recorded.finally(() => this.#context.close());
  }

  setMute(muted: boolean): void {
    this.#voice.setMuted(muted);
  }

  setDeafen(deafened: boolean): void {
    this.#voice.setDeafened(deafened);
  }

  /** Gives whether it worked; if not, the old microphone goes on. */
  setInputDevice(deviceId: string): Promise<boolean> {
    return this.#voice.choose(deviceId || 'default');
  }

  setOutputDevice(deviceId: string): Promise<void> {
    return this.#playback.setOutput(deviceId || 'default');
  }

  setNoiseSuppression(on: boolean): void {
    this.#isNoiseSuppression = on;
    this.#voice.microphone.setNoiseSuppression(on);
    this.#report({ noiseSuppression: on });
  }

  setNoiseSuppressionLevel(value: number): void {
    this.#voice.microphone.setNoiseSuppressionLevel(readLevel(value, 0));
  }

  setQualityPreset(quality: VoiceQuality): void {
    this.#quality = quality;
    this.#bitrate.choose(QUALITY_PRESETS[quality].bitrate);
    this.#peers.applyVoiceBitrate();
  }

  /** Lets people hear themselves as the others do. */
  setLoopback(on: boolean): void {
    this.#isLoopbackOn = on;
    this.#playback.setLoopback((on && this.#voice.microphone.voice) || null);
  }

  setMasterVolume(percent: number): void {
    this.#playback.setMasterVolume(percent);
  }

  /** The key is a user's id or one connection's. */
  setPeerVolume(key: string, percent: number): void {
    this.#playback.setPeerVolume(key, percent);
  }

  /** The voice as the others get it. */
  getLocalMicStream(): MediaStream | null {
    return this.#voice.microphone.voice;
  }

  /** The voice as the device gives it. */
  getRawMicStream(): MediaStream | null {
    return this.#voice.microphone.raw;
  }

  /** Gives whether the camera is on afterwards. */
  async toggleCamera(): Promise<boolean> {
    return this.#roomId !== null && this.#localVideo.toggleCamera();
  }

  /** The new direction, or null when nothing was switched. */
  switchCamera(): Promise<CameraFacing | null> {
    return this.#localVideo.switchCamera();
  }

  /** Gives whether the screen is shared afterwards. */
  async toggleScreenShare(): Promise<boolean> {
    return this.#roomId !== null && this.#localVideo.toggleScreen();
  }

  /** Gives whether a recording was started. It stays on this device. */
  startRecording(): boolean {
    if (!this.#roomId || this.#recording) return false;
    if (!canRecord()) {
      this.#config.onError?.('Запись звонка не поддерживается на этом устройстве');
      return false;
    }
    try {
      const onStop = () => {
        this.#recording = null;
        this.#config.onRecordingChange?.(false, null);
      };
      this.#recording = new Recording({ context: this.#context.get(), clock, onStop });
    } catch (error) {
      console.warn('[WebRTC] Failed to start call recording:', error);
      return false;
    }
    this.#streamsChanged();
    this.#config.onRecordingChange?.(true, this.#recording.startedAt);
    return true;
  }

  /** The file, or null when there is none. */
  async stopRecording(): Promise<Blob | null> {
    return this.#recording?.stop() ?? null;
  }

  #report(change: Partial<CallReport>): void {
    const { socket } = this.#config;
    // What changes offline goes with the next join.
    if (this.#roomId && socket.connected) socket.emit('voice:update-state', { roomId: this.#roomId, ...change });
  }

  #streamsChanged(): void {
    const raw = this.getRawMicStream();
    this.#recording?.follow(raw ? [raw, ...this.#playback.streams] : this.#playback.streams);
    this.#showRemoteVideos();
  }

  #showRemoteVideos(): void {
    const videos = this.#remoteVideos.list();
    const shown = videos.map(({ socketId, kind, stream }) => `${socketId} ${kind} ${stream.id}`).join();
    if (shown === this.#shownVideos) return;
    this.#shownVideos = shown;
    this.#config.onRemoteVideosChange?.(videos);
  }

  /** Phones put sound to sleep while the page is hidden. */
  #wake(): void {
    this.#context.wake();
    this.#playback.resume();
  }

  async #finishRecording(): Promise<void> {
    const recording = this.#recording;
    if (!recording) return;
    const isAwaited = recording.isStopping;
    const file = await recording.stop();
    if (file && !isAwaited) this.#config.onRecordingFinished?.(file);
  }
}
