/** Reports to parts of a scrolling list whether they are near the viewport. */
export interface Nearness {
  /** Reports nothing until the list is attached. */
  watch(element: Element, onChange: (isNear: boolean) => void): () => void;
  attach(scroller: Element): () => void;
}

/** In heights of the viewport: more than one fling scrolls. */
const MARGIN = '200%';

export function createNearness(): Nearness {
  const watched = new Map<Element, (isNear: boolean) => void>();
  let observer: IntersectionObserver | null = null;

  return {
    watch: (element, onChange) => {
      watched.set(element, onChange);
      observer?.observe(element);
      return () => {
        watched.delete(element);
        observer?.unobserve(element);
      };
    },
    attach: (scroller) => {
      const started = new IntersectionObserver(
        (entries) => {
          for (const { target, isIntersecting } of entries) watched.get(target)?.(isIntersecting);
        },
        { root: scroller, rootMargin: `${MARGIN} 0px` },
      );
      observer = started;
      for (const element of watched.keys()) started.observe(element);
      return () => {
        started.disconnect();
        if (observer === started) observer = null;
      };
    },
  };
}

/** Such an element always counts as near: music must go on, and rotating the phone scrolls the list behind a full-screen video. */
export function hasActivePlayer(element: Element): boolean {
  const players = element.querySelectorAll<HTMLMediaElement & { webkitDisplayingFullscreen?: boolean }>('audio, video');
  return [...players].some(
    (player) => !player.paused || player === document.fullscreenElement || player.webkitDisplayingFullscreen,
  );
}
