import type { LucideIcon } from 'lucide-react';
import { type ComponentProps, type ReactNode, useEffect, useRef } from 'react';
import { Icon } from '../../../widgets/kit/Icon';
import { Spinner } from '../../../widgets/kit/Spinner';
import { useLayoutLockAfterInput } from '../../../widgets/overlays/useLayoutLock';
import css from './ServicePanel.module.css';
import type { PanelMessage } from './useServicePanel';

/** The form of one service. Enter in a field saves it, unless its submit button is disabled. */
export function ServicePanel({ onSave, ...attributes }: ComponentProps<'form'> & { onSave: () => void }) {
  const holdLayout = useLayoutLockAfterInput();
  const submit: ComponentProps<'form'>['onSubmit'] = (event) => {
    event.preventDefault();
    onSave();
  };
  return <form {...attributes} className={css.panel} onChange={holdLayout} onSubmit={submit} />;
}

export function PanelLoading({ children, ...attributes }: { children: string }) {
  return (
    <p {...attributes} className={css.loading}>
      <Spinner /> {children}
    </p>
  );
}

/** The first line of a card, with room for a control at its end. */
export function PanelHead({ icon, title, children }: { icon: LucideIcon; title: ReactNode; children?: ReactNode }) {
  return (
    <div className={css.head}>
      <Icon of={icon} size={20} />
      <h3>{title}</h3>
      {children}
    </div>
  );
}

/** Badges or buttons, in as many lines as they need. */
export function WrappingRow(attributes: ComponentProps<'div'>) {
  return <div {...attributes} className={css.row} />;
}

export function MessageLine({ message }: { message: PanelMessage | null }) {
  const line = useRef<HTMLParagraphElement>(null);
  // The buttons stay on the screen while this place may be scrolled away.
  useEffect(() => {
    if (message) line.current?.scrollIntoView({ block: 'nearest' });
  }, [message]);

  if (!message) return null;
  return (
    <p ref={line} role={message.kind === 'ok' ? 'status' : 'alert'} className={css[message.kind]}>
      {message.text}
    </p>
  );
}

/** What the server remembers of its service's last failure. */
export function LastError({ children }: { children: ReactNode }) {
  return <div className={css.lastError}>{children}</div>;
}

/** The buttons that stay in view. */
export function ActionBar({ hint, children }: { hint?: ReactNode; children: ReactNode }) {
  return (
    <div className={css.bar}>
      {hint}
      <div className={css.buttons}>{children}</div>
    </div>
  );
}
