/*
 * Lists what was said to and by the bot and keeps the newest phrase in view. One effect scrolls
 * when an entry arrives, the other when the box itself changes size; neither covers for the other,
 * as a new entry in a box of fixed height doesn't resize it.
 */
import { useLayoutEffect, useRef } from 'react';
import type { VoiceBotTranscriptEntry } from '../../../../protocol/bots/voiceBot';
import { LongText } from '../../../widgets/format/LongText';
import { OneLine } from '../../../widgets/format/OneLine';
import { formatClockTime } from '../../../widgets/format/times';
import { classes } from '../../../widgets/kit/classes';
import css from './Transcript.module.css';

export function Transcript({ entries }: { entries: VoiceBotTranscriptEntry[] }) {
  const box = useRef<HTMLDivElement>(null);
  // Not the number of entries: it stays the same once the list is full.
  const newestId = entries.at(-1)?.id;

  // A layout effect runs once the new entry is in the DOM and before it is painted, so the scroll
  // height already includes it.
  useLayoutEffect(() => {
    if (newestId) box.current?.scrollTo({ top: box.current.scrollHeight });
  }, [newestId]);

  // Jumps to the newest phrase at first, and when a keyboard or an error banner changes the box's height.
  useLayoutEffect(() => {
    const element = box.current;
    if (!element) return undefined;
    // An observer also reports once when it begins to observe, which gives the jump at first.
    // Being instant, it ignores smooth scrolling set in the styles.
    const observer = new ResizeObserver(() => element.scrollTo({ top: element.scrollHeight, behavior: 'instant' }));
    observer.observe(element);
    // Without this the observer would go on after the component is gone.
    return () => observer.disconnect();
  }, []);

  return (
    <div
      ref={box}
      className={css.transcript}
      role="log"
      aria-label="Диалог с ботом"
      data-qel-voice-bot-transcript="true"
    >
      {entries.length === 0 && (
        <p className={css.empty}>Живой диалог появится здесь. Скажите что-нибудь или напишите боту ниже.</p>
      )}
      {entries.map(({ id, ts, senderName, text, isBot }) => (
        <div key={id} className={classes(css.entry, isBot && css.bot)}>
          <b>
            <OneLine text={senderName} />
            {ts > 0 && <time>{formatClockTime(ts)}</time>}
          </b>
          <p dir="auto">
            <LongText text={text} />
          </p>
        </div>
      ))}
    </div>
  );
}
