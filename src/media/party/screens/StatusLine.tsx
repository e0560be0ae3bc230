/*
 * Shows the party's current notice, or nothing without one; an error gets the `alert` role, so
 * that screen readers announce it promptly.
 */
import { excerpt } from '../../../core/tools/excerpt';
import { classes } from '../../../widgets/kit/classes';
import { useParty } from '../useParty';
import css from './StatusLine.module.css';

export function StatusLine({ className }: { className?: string }) {
  const notice = useParty((state) => state.notice);
  if (!notice) return null;
  return (
    <p role={notice.kind === 'ok' ? 'status' : 'alert'} className={classes(css.line, css[notice.kind], className)}>
      {excerpt(notice.text)}
    </p>
  );
}
