export const CANVAS_SIZE = 480;

const FRAMES_PER_SECOND = 30;

/**
 * The camera's picture as a square, the way people see themselves: mirrored for the front camera. What the
 * screen shows is what gets recorded. Between two cameras the last picture stays, so a recording never breaks off.
 */
export class SquareVideo {
  /** Lies behind the canvas: browsers feed no video that isn't on the page. */
  readonly video = document.createElement('video');
  readonly canvas = document.createElement('canvas');
  private readonly surface = this.canvas.getContext('2d', { alpha: false });
  private isMirrored = false;
  private timer = 0;
  private captured: MediaStreamTrack | undefined;

  constructor() {
    this.canvas.width = CANVAS_SIZE;
    this.canvas.height = CANVAS_SIZE;
    if (this.surface) this.surface.fillStyle = '#050b16';
    this.surface?.fillRect(0, 0, CANVAS_SIZE, CANVAS_SIZE);
    this.video.muted = true;
    this.video.playsInline = true;
  }

  show(camera: MediaStream, isMirrored: boolean): void {
    this.isMirrored = isMirrored;
    this.video.srcObject = camera;
    this.video.play().catch(() => undefined);
    // A timer goes on where animation frames pause.
    this.timer ||= window.setInterval(() => this.draw(), 1000 / FRAMES_PER_SECOND);
  }

  freeze(): void {
    this.video.srcObject = null;
  }

  /** Nothing where the browser can't record a canvas. */
  capture(): MediaStreamTrack | undefined {
    this.captured = this.canvas.captureStream?.(FRAMES_PER_SECOND).getVideoTracks()[0];
    return this.captured;
  }

  stop(): void {
    clearInterval(this.timer);
    this.timer = 0;
    this.captured?.stop();
    this.freeze();
  }

  private draw(): void {
    const { surface, canvas, video } = this;
    if (!surface) return;
    const { videoWidth, videoHeight } = video;
    const side = Math.min(videoWidth, videoHeight);
    if (!side || video.readyState < video.HAVE_CURRENT_DATA) {
      // Only a canvas that is drawn on gives new frames.
      surface.drawImage(canvas, 0, 0);
      return;
    }
    const left = Math.floor((videoWidth - side) / 2);
    const top = Math.floor((videoHeight - side) / 2);
    if (this.isMirrored) surface.setTransform(-1, 0, 0, 1, CANVAS_SIZE, 0);
    surface.drawImage(video, left, top, side, side, 0, 0, CANVAS_SIZE, CANVAS_SIZE);
    surface.resetTransform();
  }
}
