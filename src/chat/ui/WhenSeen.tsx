/*
 * Draws a list item that watches its own distance from the viewport and passes the result to its
 * children through `NearContext`.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { hasActivePlayer } from '../list/nearness';
import { NearContext } from './MessageRows';

/** Loads the files inside only when they are near the viewport: there may be hundreds. */
export function WhenSeen({ className, children }: { className?: string; children: ReactNode }) {
  const place = useRef<HTMLLIElement>(null);
  // Starts as far, so nothing inside loads before the observer's first report.
  const [isNear, setNear] = useState(false);
  useEffect(() => {
    const follow: IntersectionObserverCallback = (entries) => {
      for (const { target, isIntersecting } of entries) setNear(isIntersecting || hasActivePlayer(target));
    };
    // Widens scroll containers by half their size on each side, so files start loading before they
    // scroll into sight.
    const watcher = new IntersectionObserver(follow, { scrollMargin: '50%' } as IntersectionObserverInit);
    if (place.current) watcher.observe(place.current);
    return () => watcher.disconnect();
  }, []);
  return (
    <li ref={place} className={className}>
      <NearContext value={isNear}>{children}</NearContext>
    </li>
  );
}
