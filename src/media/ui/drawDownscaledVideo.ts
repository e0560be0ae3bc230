/** Copies every frame of the video into the canvas, until the returned function is called. */
export function drawDownscaledVideo(
  video: HTMLVideoElement,
  canvas: HTMLCanvasElement,
  onUnreadable: () => void,
): () => void {
  const context = canvas.getContext('2d');
  const listening = new AbortController();
  let cancelRequest: (() => void) | undefined;

  function stop(): void {
    listening.abort();
    cancelRequest?.();
  }

  function draw(): void {
    // "play" and "seeked" also come while a frame is requested, and must not start a second loop.
    cancelRequest?.();
    try {
      if (context && video.readyState >= video.HAVE_CURRENT_DATA) {
        context.imageSmoothingQuality = 'medium';
        context.drawImage(video, 0, 0, canvas.width, canvas.height);
      }
    } catch (error) {
      if (error instanceof DOMException && error.name === 'SecurityError') {
        stop();
        onUnreadable();
        return;
      }
    }
    if (!video.paused && !video.ended) cancelRequest = requestFrame(video, draw);
  }

  for (const type of ['play', 'seeked', 'loadeddata']) video.addEventListener(type, draw, { signal: listening.signal });
  draw();
  return stop;
}

function requestFrame(video: HTMLVideoElement, callback: () => void): () => void {
  if (typeof video.requestVideoFrameCallback === 'function') {
    const request = video.requestVideoFrameCallback(callback);
    return () => video.cancelVideoFrameCallback(request);
  }
  const request = requestAnimationFrame(callback);
  return () => cancelAnimationFrame(request);
}
