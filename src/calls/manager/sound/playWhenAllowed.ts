/**
 * Browsers may refuse sound until the person clicks: then it starts with the next click. The touch before that is too
 * early. The returned function calls it off.
 */
export function playWhenAllowed(element: HTMLMediaElement): () => void {
  const waiting = new AbortController();
  const { signal } = waiting;
  element.play().catch((reason) => {
    // Also refused when the stream changed meanwhile or the element was stopped: nothing waits for it then.
    if (signal.aborted || !element.srcObject || reason.name !== 'NotAllowedError') return;
    console.warn('[WebRTC] Autoplay deferred until user touch/click:', reason);
    const play = () => {
      waiting.abort();
      element.play().catch(() => undefined);
    };
    window.addEventListener('click', play, { signal });
  });
  return () => waiting.abort();
}
