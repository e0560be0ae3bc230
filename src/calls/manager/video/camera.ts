/*
 * Opens and switches a camera behind a CaptureToggle, which is given `#open` to capture with and
 * holds the stream. The direction is kept beside it: each opening starts from the chosen devices
 * and corrects it by what the track reports, and a switch takes it from the camera it found. After
 * `close`, the signal handed to a switch stays aborted.
 */
import { type CameraFacing, openOtherCamera } from '../../../devices/cameras';
import { chosenDevices } from '../../../devices/chosenDevices';
import { CaptureToggle, type CaptureToggleParts } from './captureToggle';

const CALL_PICTURE = {
  width: { ideal: 1280 },
  height: { ideal: 720 },
  frameRate: { ideal: 30, max: 30 },
} satisfies MediaTrackConstraints;

/** The camera of a call, which can look forwards or back. */
export class Camera {
  readonly source: CaptureToggle;
  readonly #ended = new AbortController();
  #facing = chosenDevices.getState().callCamera;

  constructor(parts: Omit<CaptureToggleParts, 'capture'>) {
    this.source = new CaptureToggle({ ...parts, capture: () => this.#open() });
  }

  get facing(): CameraFacing {
    return this.#facing;
  }

  /** The new direction, which is the old one where there is no other camera; null when nothing was switched. */
  async switch(): Promise<CameraFacing | null> {
    const track = this.source.stream?.getVideoTracks()[0];
    if (!track) return null;
    const release = () => track.stop();
    const { deviceId } = track.getSettings();
    const isSwitched = await this.source.replace(async () => {
      const current = { facing: this.#facing, deviceId, release };
      const { stream, facing } = await openOtherCamera(current, this.#ended.signal, CALL_PICTURE);
      this.#facing = facing;
      // Without a stream from the other camera any camera is taken, so that there is still a
      // picture to replace the old one with.
      return stream ?? openAnyCamera();
    });
    return isSwitched ? this.#facing : null;
  }

  close(): void {
    this.#ended.abort();
    void this.source.set(false);
  }

  async #open(): Promise<MediaStream> {
    this.#facing = chosenDevices.getState().callCamera;
    const video = { ...CALL_PICTURE, facingMode: this.#facing };
    const stream = await navigator.mediaDevices.getUserMedia({ video }).catch((error) => {
      // After a refusal a second request would be no use. Other errors may come from the wishes
      // for size or direction, so it is tried again without them.
      if (error.name === 'NotAllowedError') throw error;
      return openAnyCamera();
    });
    const actual = stream.getVideoTracks()[0]?.getSettings().facingMode;
    // Where the track reports neither direction, as webcams often do, the one asked for stays.
    if (actual === 'user' || actual === 'environment') this.#facing = actual;
    return stream;
  }
}

function openAnyCamera(): Promise<MediaStream> {
  return navigator.mediaDevices.getUserMedia({ video: true });
}
