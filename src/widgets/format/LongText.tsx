import { type MouseEvent, type ReactNode, useMemo, useRef, useState } from 'react';
import { capRuns, foldStart, foldText, fontFor, type TextRange } from './fold';
import css from './LongText.module.css';

interface LongTextProps {
  text: string;
  /** Finds a place that must show even while the text is folded. */
  find?: (text: string) => TextRange | undefined;
  /** Draws the shown range, with links for example. */
  render?: (text: string, shown: TextRange) => ReactNode;
  /** Called just before the text grows. */
  onUnfold?: () => void;
}

const renderPlain = (text: string, { start, end }: TextRange) => text.slice(start, end);

/** Somebody's text of any length. Only its start is laid out until the reader asks for the rest. */
export function LongText({ text: written, find, render = renderPlain, onUnfold }: LongTextProps) {
  const place = useRef<HTMLSpanElement>(null);
  const [isUnfolded, setUnfolded] = useState(false);
  const needsWhole = isUnfolded || find !== undefined;
  const { text, shown: start } = useMemo(
    () => (needsWhole ? { text: capRuns(written), shown: null } : foldStart(written)),
    [written, needsWhole],
  );
  const shown = isUnfolded ? { start: 0, end: text.length } : (start ?? foldText(text, find?.(text)));
  const isFolded = shown.end - shown.start < text.length;
  if (!isFolded && !isUnfolded) return render(text, shown);

  const unfold = (event: MouseEvent) => {
    event.stopPropagation();
    onUnfold?.();
    // The button is about to go, and the focus would go with it.
    place.current?.focus({ preventScroll: true });
    setUnfolded(true);
  };

  return (
    <span ref={place} tabIndex={-1} className={css.text} style={{ fontFamily: isUnfolded ? fontFor(text) : undefined }}>
      {shown.start > 0 && '…'}
      {render(text, shown)}
      {shown.end < text.length && '…'}
      {isFolded && (
        <>
          <br />
          <button type="button" className={css.more} onClick={unfold}>
            Показать полностью
          </button>
        </>
      )}
    </span>
  );
}
