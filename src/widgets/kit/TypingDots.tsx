import css from './TypingDots.module.css';

/** Three dots that light up one after the other. The words beside them say who types. */
export function TypingDots() {
  return (
    <span className={css.dots} aria-hidden="true">
      <i />
      <i />
      <i />
    </span>
  );
}
