/*
 * Combines three things into one playing flag: whether the element is on screen, whether it plays
 * by itself, and whether the pointer is on it. The caller attaches the ref and spreads the
 * returned hover handlers.
 */
import { type RefObject, useEffect, useState } from 'react';

const VISIBLE_SHARE = 0.05;

/** An animation plays only while it is on screen and wanted: always, or under the pointer. */
export function useStickerPlayback(box: RefObject<Element | null>, autoPlay: boolean, playOnHover: boolean) {
  const [isVisible, setVisible] = useState(false);
  const [wasSeen, setSeen] = useState(false);
  const [isHovered, setHovered] = useState(false);

  useEffect(() => {
    const report = (isInView: boolean) => {
      setVisible(isInView);
      // Nothing sets this back, so `wasSeen` stays true after the element has scrolled away.
      if (isInView) setSeen(true);
    };
    // Without an element or an observer to ask, it counts as visible.
    if (!box.current || typeof IntersectionObserver !== 'function') return report(true);
    const observer = new IntersectionObserver(
      (entries) => report((entries.at(-1)?.intersectionRatio ?? 0) >= VISIBLE_SHARE),
      { threshold: VISIBLE_SHARE },
    );
    observer.observe(box.current);
    return () => observer.disconnect();
  }, [box]);

  return {
    isPlaying: isVisible && (autoPlay || (playOnHover && isHovered)),
    wasSeen,
    hoverHandlers: playOnHover && { onPointerEnter: () => setHovered(true), onPointerLeave: () => setHovered(false) },
  };
}
