/*
 * Lists the options of a poll with their votes and shares, in the order and with the numbers it is
 * given.
 */
import { excerpt } from '../../../core/tools/excerpt';
import { useEscapeHandler } from '../../overlays/useEscapeHandler';
import css from './PollResults.module.css';
import type { OptionView } from './pollView';

interface PollResultsProps {
  options: readonly OptionView[];
  onHide: () => void;
}

/** The numbers of a public poll, also for those who haven't voted yet. */
export function PollResults({ options, onHide }: PollResultsProps) {
  // Can stay on throughout, since `PollBubble` mounts the list only while it is open. Escape and
  // the button both end in `onHide`, and the caller then takes the list away.
  useEscapeHandler(true, onHide);
  return (
    <section className={css.results} aria-label="Результаты публичного опроса">
      <header>
        <h4>Результаты публичного опроса</h4>
        <button type="button" className={css.hide} onClick={onHide}>
          Скрыть
        </button>
      </header>
      <ul>
        {options.map(({ id, text, votesCount, percent }) => (
          <li key={id}>
            <span dir="auto">{excerpt(text)}</span>
            <span>
              {votesCount} ({percent}%)
            </span>
          </li>
        ))}
      </ul>
    </section>
  );
}
