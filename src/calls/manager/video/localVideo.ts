/*
 * Ties this device's camera and screen share to the call. A change in either source first calls
 * onChange and then hands the current tracks to `send`, with null where there is none. No copy of
 * the sources' streams is kept: `state` reads them at each call, and `report` is built from
 * `state`.
 */
import type { CallReport } from '../../../../protocol/calls';
import { failureText } from '../../../core/failure';
import type { CameraFacing } from '../../../devices/cameras';
import type { SourceName, StreamNames } from '../connection/trackSending';
import { Camera } from './camera';
import { CaptureToggle } from './captureToggle';
import { type AcquireScreenStream, captureScreen } from './screen';

export interface LocalVideoState {
  /**
   * True only once a stream is there; while the device is still opening it stays false.
   */
  cameraOn: boolean;
  screenOn: boolean;
  cameraStream: MediaStream | null;
  screenStream: MediaStream | null;
  cameraFacing: CameraFacing;
}

interface LocalVideoParts {
  acquireScreenStream?: AcquireScreenStream;
  streams: StreamNames;
  send(name: SourceName, track: MediaStreamTrack | null): void;
  onChange(): void;
  onError(text: string): void;
}

/** The pictures that this device sends. */
export class LocalVideo {
  readonly #camera: Camera;
  readonly #screen: CaptureToggle;
  readonly #streams: StreamNames;

  constructor({ acquireScreenStream, streams, send, onChange, onError }: LocalVideoParts) {
    this.#streams = streams;
    this.#camera = new Camera({
      onChange: () => {
        // First the report, then the picture: so the others know what comes.
        onChange();
        send('camera', this.#camera.source.stream?.getVideoTracks()[0] ?? null);
      },
      onFailure: (error) => {
        console.warn('[WebRTC] Camera activation failed:', error);
        onError('Не удалось включить камеру (проверьте разрешение)');
      },
    });
    this.#screen = new CaptureToggle({
      capture: () => captureScreen(acquireScreenStream),
      onChange: () => {
        onChange();
        send('screen', this.#screen.stream?.getVideoTracks()[0] ?? null);
        // A screen often comes without sound, since captureScreen may fall back to asking for the
        // picture alone; then null is sent.
        send('screenSound', this.#screen.stream?.getAudioTracks()[0] ?? null);
      },
      onFailure: (error) => {
        console.warn('[WebRTC] Screen share failed:', error);
        onError(failureText(error, 'Не удалось запустить демонстрацию экрана'));
      },
    });
  }

  get state(): LocalVideoState {
    const [cameraStream, screenStream] = [this.#camera.source.stream, this.#screen.stream];
    return {
      cameraOn: cameraStream !== null,
      screenOn: screenStream !== null,
      cameraStream,
      screenStream,
      cameraFacing: this.#camera.facing,
    };
  }

  /**
   * The ids are those of `streams`, not of the captured streams in `state`. An id is empty while
   * its picture is off.
   */
  get report(): Pick<CallReport, 'video' | 'screenSharing' | 'cameraStreamId' | 'screenStreamId'> {
    const { cameraOn, screenOn } = this.state;
    return {
      video: cameraOn,
      screenSharing: screenOn,
      cameraStreamId: cameraOn ? this.#streams.camera.id : '',
      screenStreamId: screenOn ? this.#streams.screen.id : '',
    };
  }

  toggleCamera(): Promise<boolean> {
    // Goes by what is wanted, not by what is shown: a second press while the camera is still
    // opening calls it off.
    return this.#camera.source.set(!this.#camera.source.isWanted);
  }

  switchCamera(): Promise<CameraFacing | null> {
    return this.#camera.switch();
  }

  toggleScreen(): Promise<boolean> {
    return this.#screen.set(!this.#screen.isWanted);
  }

  close(): void {
    this.#camera.close();
    // The stop happens before `set` first waits, so the screen is off when this returns. If one is
    // still opening, it is stopped on arrival.
    void this.#screen.set(false);
  }
}
