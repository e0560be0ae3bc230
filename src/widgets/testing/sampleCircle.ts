/** A round video note of two seconds, for developers' pages. */
export async function sampleCircle(): Promise<Blob> {
  const canvas = document.createElement('canvas');
  canvas.width = 480;
  canvas.height = 480;
  const surface = canvas.getContext('2d');
  const recorder = new MediaRecorder(canvas.captureStream(30), { mimeType: 'video/webm;codecs=vp8' });
  const chunks: Blob[] = [];
  recorder.ondataavailable = ({ data }) => void chunks.push(data);
  const stopped = new Promise((resolve) => {
    recorder.onstop = resolve;
  });
  const startedAt = performance.now();
  const draw = () => {
    // Runs from 0 to 1 over the two seconds, by the clock and not by frames, so a slow machine
    // draws fewer pictures of the same motion.
    const part = (performance.now() - startedAt) / 2000;
    if (surface) {
      surface.fillStyle = `hsl(${200 + part * 60} 45% 60%)`;
      surface.fillRect(0, 0, 480, 480);
      surface.fillStyle = '#ffe9c9';
      surface.beginPath();
      // The ball flies in an arch: from (100, 300) over (240, 140) at half time to (380, 300).
      surface.arc(100 + part * 280, 300 - Math.sin(part * Math.PI) * 160, 60, 0, 2 * Math.PI);
      surface.fill();
    }
    if (part < 1) requestAnimationFrame(draw);
    else recorder.stop();
  };
  // The first frame is painted before recording starts, and asks for the next ones itself.
  draw();
  recorder.start();
  await stopped;
  return new Blob(chunks, { type: 'video/webm' });
}
