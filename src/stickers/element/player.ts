import lottie from 'lottie-web/build/player/lottie_light';

export interface StickerAnimation {
  /** A stopped animation shows its first frame. */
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

  return {
    setPlaying: (isPlaying) => (isPlaying ? animation.play() : animation.goToAndStop(0, true)),
    destroy() {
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
