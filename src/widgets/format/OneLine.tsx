import { excerpt } from '../../core/tools/excerpt';
import css from './OneLine.module.css';

/**
 * Somebody's name or words in one line: in their own direction, and cut with an ellipsis.
 * It takes up to the whole width of its parent; beside other words, make the parent a flex row.
 */
export function OneLine({ text }: { text: string }) {
  return (
    <bdi dir="auto" className={css.line}>
      {excerpt(text)}
    </bdi>
  );
}
