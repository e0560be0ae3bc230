import lottie, { type AnimationItem } from 'lottie-web/build/player/lottie_light';
import { type PlayedAnimation, play } from './playing';

export interface StickerAnimation {
  /** An animation that doesn't play shows its first frame, unless it was stopped for being slow. */
  setPlaying(isPlaying: boolean): void;
  destroy(): void;
}

/** Draws cleaned animation data into the box. `onError` hears of data that can't be drawn, now or in a later frame. */
export function createAnimation(box: Element, data: object, onError: () => void): StickerAnimation {
  const animation = lottie.loadAnimation({
    container: box,
    renderer: 'svg',
    loop: true,
    autoplay: false,
    rendererSettings: { preserveAspectRatio: 'xMidYMid meet' },
  });
  // Draws at the sticker's own frame rate, not at the screen's.
  animation.setSubframe(false);
  // The player catches errors and reports them as events, even during its setup: so the data comes after the listener.
  animation.addEventListener('error', onError);
  try {
    (animation as unknown as { setupAnimation(data: object): void }).setupAnimation(data);
  } catch {
    onError();
  }

  const played = createPlayed(animation);
  let pause: (() => void) | undefined;
  return {
    setPlaying(isPlaying) {
      pause?.();
      pause = isPlaying ? play(played) : undefined;
      if (!isPlaying && !played.isStopped) played.rewind();
    },
    destroy() {
      pause?.();
      try {
        animation.destroy();
      } catch {
        // An animation that was only half built can't be taken apart.
        animation.pause();
      }
      box.replaceChildren();
    },
  };
}

/** The player's own clock would draw every animation in every frame, whatever that costs the page. */
function createPlayed(animation: AnimationItem): PlayedAnimation & { rewind(): void } {
  let start: number | undefined;
  let [frame, frameBefore] = [0, 0];
  const show = (next: number) => {
    [frame, frameBefore] = [next, frame];
    animation.goToAndStop(frame, true);
  };
  return {
    isStopped: false,
    draw() {
      const now = performance.now();
      start ??= now;
      const next = Math.floor(((now - start) / 1000) * animation.frameRate) % animation.totalFrames;
      if (next !== frame) show(next);
    },
    repeatChange: () => show(frameBefore),
    rewind() {
      start = undefined;
      show(0);
    },
  };
}
