import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { VoiceParticipant } from '../../../protocol/calls';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { isOnAir } from '../session/callState';
import { useVoice } from '../session/useVoice';
import { nameOf } from './participants';

/** After a break everybody joins again, one by one: who was there before and after it has neither come nor gone. */
const SETTLING_MS = 1000;
/** Enough that none is gone before it is read out. */
const KEPT = 5;

interface CallNewsProps {
  callId: string;
  participants: readonly VoiceParticipant[];
  /** What the screen calls being in the call. */
  place?: string;
}

/**
 * Tells screen readers who comes and goes during one's own call, and that its line breaks or is back. Always there, or
 * they would miss the first text.
 */
export function CallNews({ callId, participants, place = 'в звонке' }: CallNewsProps) {
  const ownId = useSessionState(({ user }) => user?.id);
  const line = useVoice((call) => call.roomId === callId && (isOnAir(call) ? 'В эфире' : 'Подключение...'));
  const isConnected = line === 'В эфире';
  const [news, setNews] = useState<readonly { id: number; text: string }[]>([]);
  const toldLine = useRef(line);
  /** Their names by their ids. Null until one is in the call: who is there already shows on the screen. */
  const known = useRef<ReadonlyMap<string, string> | null>(null);
  const others = new Map(
    participants.flatMap((person) => (person.userId === ownId ? [] : [[person.userId, nameOf(person)]])),
  );
  const otherIds = [...others.keys()].join();

  const tell = (text: string) =>
    setNews((earlier) => [...earlier, { id: (earlier.at(-1)?.id ?? 0) + 1, text }].slice(-KEPT));

  const followLine = useEffectEvent(() => {
    if (line === toldLine.current) return;
    toldLine.current = line;
    if (line) return tell(line);
    known.current = null;
    setNews([]);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: after each change of the line
  useEffect(() => followLine(), [line]);

  const followPeople = useEffectEvent(() => {
    const before = known.current ?? others;
    known.current = others;
    const gone = [...before].filter(([id]) => !others.has(id)).map(([, name]) => `${name} больше не ${place}`);
    const come = [...others].filter(([id]) => !before.has(id)).map(([, name]) => `${name} ${place}`);
    if (gone.length + come.length > 0) tell([...gone, ...come].join(', '));
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: once the list has settled
  useEffect(() => {
    if (!isConnected) return undefined;
    if (!known.current) return followPeople();
    const timer = setTimeout(followPeople, SETTLING_MS);
    return () => clearTimeout(timer);
  }, [isConnected, otherIds]);

  return (
    <div role="status" aria-atomic="false" className="qel-unseen">
      {news.map(({ id, text }) => (
        <p key={id}>{text}</p>
      ))}
    </div>
  );
}
