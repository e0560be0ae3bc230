import css from './PulsingDot.module.css';

/** Says that something is live: a bot in the call, a phrase being recorded. */
export function PulsingDot() {
  return <i className={css.dot} />;
}
