/** A video track that shows single pictures. */
export interface ScreenPicture {
  stream: MediaStream;
  track: MediaStreamTrack;
  /**
   * Doesn't close the bitmap: that is left to the caller.
   */
  show(frame: ImageBitmap): Promise<void>;
  close(): void;
}

type TrackGenerator = MediaStreamTrack & { writable: WritableStream<VideoFrame> };

interface GeneratorPlatform {
  MediaStreamTrackGenerator?: new (options: { kind: 'video' }) => TrackGenerator;
  VideoFrame?: typeof VideoFrame;
}

/** Throws where the platform has no way to make one. */
export function createScreenPicture(width: number, height: number): ScreenPicture {
  // The size matters only to the canvas; a generated track takes it from each frame.
  return generateTrack() ?? paintTrack(width, height);
}

function generateTrack(): ScreenPicture | null {
  const { MediaStreamTrackGenerator: Generator, VideoFrame: Frame } = globalThis as GeneratorPlatform;
  if (!Generator || !Frame) return null;
  const track = new Generator({ kind: 'video' });
  const writer = track.writable.getWriter();
  return {
    stream: new MediaStream([track]),
    track,
    show: async (bitmap) => {
      // Timestamps are in microseconds and `performance.now` gives milliseconds: 1.5 becomes 1500.
      const frame = new Frame(bitmap, { timestamp: Math.round(performance.now() * 1000) });
      try {
        await writer.ready;
        await writer.write(frame);
      } finally {
        // Also after a failed write, as a frame holds its memory until it is closed.
        frame.close();
      }
    },
    // Closing can fail when the track was stopped before; nobody waits for it, so the rejection is
    // swallowed here.
    close: () => void writer.close().catch(() => undefined),
  };
}

function paintTrack(width: number, height: number): ScreenPicture {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const brush = canvas.getContext('2d');
  if (!brush || !('captureStream' in canvas)) throw new Error('WebView не поддерживает потоковую передачу видео');
  // Nothing is taken from it unless asked for.
  const stream = canvas.captureStream(0);
  const [track] = stream.getVideoTracks() as CanvasCaptureMediaStreamTrack[];
  if (!track) throw new Error('Не удалось создать видеодорожку демонстрации экрана');
  return {
    stream,
    track,
    show: async (bitmap) => {
      // Setting a canvas size clears the canvas even if the value is the same, so it is set only
      // when the picture's size differs, as after the phone was turned.
      if (canvas.width !== bitmap.width) canvas.width = bitmap.width;
      if (canvas.height !== bitmap.height) canvas.height = bitmap.height;
      brush.drawImage(bitmap, 0, 0);
      // Needed after each drawing: with a frame rate of 0 the track would otherwise show nothing
      // new.
      track.requestFrame();
    },
    close: () => undefined,
  };
}
