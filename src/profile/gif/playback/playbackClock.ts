/** Counts only the time during which something can be seen. */
export interface PlaybackClock {
  /** Asks for one call of `onTick` at the next display refresh; while paused, that is after the pause. */
  requestTick(): void;
  dispose(): void;
}

/** Paused while the page is hidden or the container is off screen. */
export function startPlaybackClock(container: Element | null, onTick: (elapsedMs: number) => void): PlaybackClock {
  let startedAt = performance.now();
  let pausedAt: number | null = null;
  let isInView = true;
  let isTickWanted = false;
  let request: number | null = null;

  function schedule(): void {
    if (!isTickWanted || pausedAt !== null || request !== null) return;
    request = requestAnimationFrame((now) => {
      request = null;
      isTickWanted = false;
      onTick(Math.max(0, now - startedAt));
    });
  }

  function cancel(): void {
    if (request !== null) cancelAnimationFrame(request);
    request = null;
  }

  function followVisibility(): void {
    if (document.visibilityState === 'hidden' || !isInView) {
      pausedAt ??= performance.now();
      cancel();
    } else if (pausedAt !== null) {
      startedAt += performance.now() - pausedAt;
      pausedAt = null;
      schedule();
    }
  }

  const observer = new IntersectionObserver((entries) => {
    isInView = entries.at(-1)?.isIntersecting ?? isInView;
    followVisibility();
  });
  if (container) observer.observe(container);
  document.addEventListener('visibilitychange', followVisibility);
  followVisibility();

  return {
    requestTick() {
      isTickWanted = true;
      schedule();
    },
    dispose() {
      cancel();
      observer.disconnect();
      document.removeEventListener('visibilitychange', followVisibility);
    },
  };
}
