/** Rows are laid out in steps of so many, until they fill the viewport. */
const STEP = 5;
/** Stands in for the height of a skipped row, so that the list is long enough to be scrolled to its end. */
const SKIPPED_HEIGHT = '80px';

/**
 * A chat opens at its end, so its first frame lays out only the rows that show there. The others follow in the next
 * frame, and then `onComplete` is called. The returned function completes the layout at once.
 */
export function layOutEndFirst(scroller: HTMLElement, rows: HTMLElement[], onComplete: () => void): () => void {
  const skipped = [...rows];
  const release = (count: number) => {
    for (const { style } of skipped.splice(-count)) {
      style.contentVisibility = '';
      style.containIntrinsicHeight = '';
    }
  };
  const fillsViewport = () => {
    const [first, last] = [rows[skipped.length], rows.at(-1)];
    if (!first || !last) return false;
    return last.getBoundingClientRect().bottom - first.getBoundingClientRect().top >= scroller.clientHeight;
  };

  for (const { style } of skipped) {
    style.contentVisibility = 'hidden';
    style.containIntrinsicHeight = SKIPPED_HEIGHT;
  }
  while (skipped.length > 0 && !fillsViewport()) release(STEP);

  let isComplete = false;
  const complete = () => {
    if (isComplete) return;
    isComplete = true;
    release(skipped.length);
    onComplete();
  };
  requestAnimationFrame(() => requestAnimationFrame(complete));
  return complete;
}
