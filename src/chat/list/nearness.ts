/** Tells parts of a scrolling list whether they are near what can be seen. */
export interface Nearness {
  /** Says nothing until the list is there. */
  watch(element: Element, tell: (isNear: boolean) => void): () => void;
  attach(scroller: Element): () => void;
}

/** Beyond the edge, in heights of the list: further than anybody flings at once. */
const MARGIN = '200%';

export function createNearness(): Nearness {
  const watched = new Map<Element, (isNear: boolean) => void>();
  let observer: IntersectionObserver | null = null;

  return {
    watch: (element, tell) => {
      watched.set(element, tell);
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

/** Such a place counts as near wherever it is: music plays on, and turning the phone moves the list under a full screen. */
export function hasActivePlayer(place: Element): boolean {
  const players = place.querySelectorAll<HTMLMediaElement & { webkitDisplayingFullscreen?: boolean }>('audio, video');
  return [...players].some(
    (player) => !player.paused || player === document.fullscreenElement || player.webkitDisplayingFullscreen,
  );
}
