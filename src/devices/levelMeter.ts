/** A mean magnitude (0 to 255) that counts as loud. */
const LOUD = 110;

/** Tells how loud the track is with every frame, from 0 to 1. Returns the end of it. A recording can do without. */
export function watchLevel(track: MediaStreamTrack, onLevel: (level: number) => void): () => void {
  try {
    return measureFrames(track, onLevel);
  } catch {
    return () => {};
  }
}

function measureFrames(track: MediaStreamTrack, onLevel: (level: number) => void): () => void {
  const context = new AudioContext();
  const analyser = context.createAnalyser();
  analyser.fftSize = 256;
  analyser.smoothingTimeConstant = 0.45;
  context.createMediaStreamSource(new MediaStream([track])).connect(analyser);

  const magnitudes = new Uint8Array(analyser.frequencyBinCount);
  const measure = () => {
    analyser.getByteFrequencyData(magnitudes);
    const mean = magnitudes.reduce((sum, magnitude) => sum + magnitude, 0) / magnitudes.length;
    onLevel(Math.min(1, mean / LOUD));
    frame = requestAnimationFrame(measure);
  };
  let frame = requestAnimationFrame(measure);

  return () => {
    cancelAnimationFrame(frame);
    void context.close();
  };
}
