import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { Icon } from './Icon';
import css from './Notice.module.css';

interface NoticeProps {
  icon: LucideIcon;
  title: string;
  children?: ReactNode;
  /** A button that leads on. */
  action?: ReactNode;
}

/** What stands in the middle of a screen that has nothing to show. */
export function Notice({ icon, title, children, action, ...attributes }: NoticeProps) {
  return (
    <div {...attributes} className={css.notice}>
      <span className={css.picture}>
        <Icon of={icon} size={36} />
      </span>
      <h2>{title}</h2>
      {children && <p>{children}</p>}
      {action && <div className={css.action}>{action}</div>}
    </div>
  );
}
