/** More than an hour of a voice. Nobody has asked for a file yet when it is read. */
const MAX_BYTES = 20 * 1024 * 1024;

/** The address of each element that is as seekable as it can be. */
const finished = new WeakMap<HTMLMediaElement, string>();

/**
 * Firefox can't move within a note that it has recorded itself: the file names neither its length nor its places. Handed
 * over as a stream that is complete, the same bytes play from anywhere. `getTime` tells where to go on.
 */
export async function makeSeekable(element: HTMLMediaElement, getTime: () => number): Promise<void> {
  const { src } = element;
  const type = element instanceof HTMLVideoElement ? 'video/webm; codecs="vp8, opus"' : 'audio/webm; codecs=opus';
  if (element.seekable.length > 0 || finished.get(element) === src) return;
  if (typeof MediaSource === 'undefined' || !MediaSource.isTypeSupported(type)) return;
  const file = await (await fetch(src)).blob();
  if (file.size > MAX_BYTES) return;
  const bytes = await file.arrayBuffer();
  if (element.src !== src) return;

  const stream = new MediaSource();
  const open = (address: string) => {
    const [time, wasPlaying] = [getTime(), !element.paused];
    finished.set(element, address);
    element.src = address;
    element.currentTime = time;
    // Another address stops it. A start that fails is reported by the element's own events.
    if (wasPlaying) element.play().catch(() => undefined);
  };
  const address = URL.createObjectURL(stream);
  stream.onsourceopen = () => {
    URL.revokeObjectURL(address);
    const buffer = stream.addSourceBuffer(type);
    buffer.onupdateend = () => stream.readyState === 'open' && stream.endOfStream();
    // It is of another kind, and plays at least from its start.
    buffer.onerror = () => open(src);
    buffer.appendBuffer(bytes);
  };
  open(address);
}
