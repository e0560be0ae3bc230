import { useEffect, useRef, useState } from 'react';
import type { Reaction } from '../../../../protocol/records';

/** Emojis that more people chose than before. The reactions that a chat opens with don't count. */
export function findRisen(before: readonly Reaction[], now: readonly Reaction[]): string[] {
  if (!before.some((reaction) => reaction.count > 0)) return [];
  const counts = new Map(before.map((reaction) => [reaction.emoji, reaction.count]));
  return now.filter(({ emoji, count }) => count > (counts.get(emoji) ?? 0)).map(({ emoji }) => emoji);
}

/** The running bursts by emoji. Each has a number of its own, so that a burst during a burst begins anew. */
export function useBursts(
  reactions: readonly Reaction[],
): [bursts: Partial<Record<string, number>>, end: (emoji: string) => void] {
  const [bursts, setBursts] = useState<Partial<Record<string, number>>>({});
  const seen = useRef<readonly Reaction[]>([]);
  const lastNumber = useRef(0);

  useEffect(() => {
    const risen = findRisen(seen.current, reactions);
    seen.current = reactions;
    if (risen.length === 0) return;
    lastNumber.current += 1;
    const started = Object.fromEntries(risen.map((emoji) => [emoji, lastNumber.current]));
    setBursts((running) => ({ ...running, ...started }));
  }, [reactions]);

  const end = (emoji: string) => setBursts((running) => ({ ...running, [emoji]: undefined }));
  return [bursts, end];
}
