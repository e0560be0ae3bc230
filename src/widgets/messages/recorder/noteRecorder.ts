import { createStore, type StoreApi } from 'zustand/vanilla';
import { openOtherCamera } from '../../../devices/cameras';
import { getDefaultCircleCamera } from '../../../devices/chosenDevices';
import { watchLevel } from '../../../devices/levelMeter';
import { openDevices, stopTracks } from '../../../devices/openDevices';
import { announceMedia, onMediaEvent } from '../voice/mediaEvents';
import { microphoneConstraints, type NoteMicrophone, plainMicrophone, prepareMicrophone } from './noteMicrophone';
import { chooseFormat, finishNote, makePortable, type NoteMode, type RecordedNote } from './recordedNote';
import { hasRecording, openingRecorder, possibleSteps, type RecorderState } from './recorderState';
import { SquareVideo } from './squareVideo';

const CIRCLE_PICTURE = {
  width: { ideal: 480 },
  height: { ideal: 480 },
  frameRate: { ideal: 30 },
} satisfies MediaTrackConstraints;

const RECORDER_MEDIA_ID = 'recorder';
const SLICE_MS = 250;
const AUDIO_BITS = 96_000;
const VIDEO_BITS = 1_200_000;

const TEXTS = {
  video_note: {
    refused: 'Не удалось получить доступ к камере и микрофону. Проверьте разрешения браузера.',
    notStarted: 'Не удалось запустить запись видео-кружочка. Попробуйте снова.',
  },
  voice: {
    refused: 'Не удалось получить доступ к микрофону. Проверьте разрешения браузера.',
    notStarted: 'Не удалось запустить запись голоса. Попробуйте снова.',
  },
} satisfies Record<NoteMode, object>;

/** Owns microphone and camera from `open` until the recording ends or `close`. */
export class NoteRecorder {
  readonly video: SquareVideo | null;
  /** How loud it is, from 0 to 1, with every frame. */
  onLevel: (level: number) => void = () => {};
  /** Everything that is opened ends with it. */
  private opening = new AbortController();
  private microphone: NoteMicrophone | null = null;
  private camera: MediaStream | null = null;
  private recorder: MediaRecorder | null = null;
  private readonly toPreview = (note: RecordedNote) => this.store.setState({ phase: 'preview', note });
  private deliver = this.toPreview;
  private isShown = false;

  /** A given store outlives the recorder's dialog, and with it what was recorded. */
  constructor(
    private readonly mode: NoteMode,
    readonly store: StoreApi<RecorderState> = createStore(() => openingRecorder('user')),
  ) {
    this.video = mode === 'video_note' ? new SquareVideo() : null;
  }

  /** Its dialog opens. Somebody who comes back to a recording needs no devices. */
  enter(): void {
    this.isShown = true;
    if (!hasRecording(this.store.getState())) void this.open();
  }

  /** Its dialog goes away without having been closed: a running recording ends in the preview. */
  leave(): void {
    this.isShown = false;
    if (this.recorder?.state === 'recording') this.recorder.stop();
    this.opening.abort();
  }

  async open(): Promise<void> {
    this.close();
    this.opening = new AbortController();
    const { signal } = this.opening;
    const facing = getDefaultCircleCamera();
    this.store.setState(openingRecorder(facing));
    try {
      const devices = await this.askForDevices(facing, signal);
      this.atEnd(() => stopTracks(devices));
      const microphone = await prepareMicrophone(new MediaStream(devices.getAudioTracks()));
      if (signal.aborted) return microphone.release();
      this.atEnd(() => microphone.release());
      this.atEnd(watchLevel(microphone.track, (level) => this.onLevel(level)));
      this.microphone = microphone;
      if (this.video) this.showCamera(new MediaStream(devices.getVideoTracks()));
      this.store.setState({ phase: 'ready' });
    } catch {
      if (!signal.aborted) this.fail(TEXTS[this.mode].refused);
    }
  }

  start(): void {
    if (!possibleSteps(this.store.getState()).start || !this.microphone) return;
    // What plays now would be recorded too, and so would what starts later, as when a friend goes on with a film.
    const silenceOthers = () => announceMedia('qel:media-play', RECORDER_MEDIA_ID);
    silenceOthers();
    // Not at once: whoever starts is still in the middle of it.
    const onStart = (id: string) => id !== RECORDER_MEDIA_ID && queueMicrotask(silenceOthers);
    onMediaEvent('qel:media-play', onStart, this.opening.signal);
    try {
      const picture = this.video?.capture() ?? this.camera?.getVideoTracks()[0];
      this.record(new MediaStream(picture ? [this.microphone.track, picture] : [this.microphone.track]));
      this.store.setState({ phase: 'recording' });
    } catch {
      this.fail(TEXTS[this.mode].notStarted);
    }
  }

  /** Ends the recording. It goes to the preview unless somebody else takes it. */
  stop(deliver = this.toPreview): void {
    if (!possibleSteps(this.store.getState()).stop || this.recorder?.state !== 'recording') return;
    this.deliver = deliver;
    this.recorder.stop();
  }

  /** The sound goes on while the cameras change. */
  async switchCamera(): Promise<void> {
    const { facing } = this.store.getState();
    const { camera } = this;
    const { signal } = this.opening;
    if (!possibleSteps(this.store.getState()).switchCamera || !camera || signal.aborted) return;
    this.store.setState({ isSwitching: true, cameraNotice: null });
    this.video?.freeze();
    try {
      const deviceId = camera.getVideoTracks()[0]?.getSettings().deviceId;
      const current = { facing, deviceId, release: () => stopTracks(camera) };
      const next = await openOtherCamera(current, signal, CIRCLE_PICTURE);
      this.store.setState({
        facing: next.facing,
        cameraNotice: next.isOnlyOne ? 'На устройстве доступна только одна камера' : null,
      });
      if (next.stream) this.showCamera(next.stream);
    } catch (reason) {
      if (!signal.aborted) console.warn('[Recorder] Camera switch error:', reason);
    }
    if (!signal.aborted) this.store.setState({ isSwitching: false });
  }

  setNoiseSuppression(on: boolean): void {
    this.microphone?.setNoiseSuppression(on);
  }

  /** Drops a running recording. */
  close(): void {
    const { recorder } = this;
    this.recorder = null;
    if (recorder && recorder.state !== 'inactive') recorder.stop();
    this.opening.abort();
  }

  private async askForDevices(facing: RecorderState['facing'], signal: AbortSignal): Promise<MediaStream> {
    const { width, height } = CIRCLE_PICTURE;
    const withCamera = (picture: MediaTrackConstraints) => this.video && { video: { ...picture, facingMode: facing } };
    try {
      return await openDevices({ audio: microphoneConstraints(), ...withCamera(CIRCLE_PICTURE) }, signal);
    } catch {
      signal.throwIfAborted();
      return openDevices({ audio: plainMicrophone, ...withCamera({ width, height }) }, signal);
    }
  }

  private showCamera(camera: MediaStream): void {
    this.camera = camera;
    this.video?.show(camera, this.store.getState().facing === 'user');
    this.atEnd(() => {
      stopTracks(camera);
      this.video?.stop();
    });
  }

  private atEnd(release: () => void): void {
    this.opening.signal.addEventListener('abort', release);
  }

  private record(stream: MediaStream): void {
    const mimeType = chooseFormat(this.mode, (type) => MediaRecorder.isTypeSupported(type));
    const recorder = createRecorder(stream, {
      mimeType,
      audioBitsPerSecond: AUDIO_BITS,
      ...(this.video && { videoBitsPerSecond: VIDEO_BITS }),
    });
    const chunks: Blob[] = [];
    const startedAt = performance.now();
    recorder.ondataavailable = ({ data }) => void chunks.push(data);
    recorder.onstop = async () => {
      if (this.recorder !== recorder) return; // closed
      const note = finishNote(this.mode, chunks, recorder.mimeType, performance.now() - startedAt);
      this.opening.abort(); // microphone and camera are off during the preview
      const recording = await makePortable(note.recording);
      if (this.recorder !== recorder) return;
      this.recorder = null;
      if (recording.size > 0) this.deliver({ ...note, recording });
      // Stopped before the first picture: as if it had never started.
      else if (this.isShown) void this.open();
      else this.fail(TEXTS[this.mode].notStarted);
    };
    // It also ends by itself, when the microphone is unplugged.
    this.deliver = this.toPreview;
    this.recorder = recorder;
    recorder.start(SLICE_MS);
  }

  private fail(error: string): void {
    this.close();
    this.store.setState({ error });
  }
}

function createRecorder(stream: MediaStream, options: MediaRecorderOptions): MediaRecorder {
  try {
    return new MediaRecorder(stream, options);
  } catch {
    return new MediaRecorder(stream, { mimeType: options.mimeType });
  }
}
