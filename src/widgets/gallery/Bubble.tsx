import type { ReactNode } from 'react';
import colors from '../look/bubble.module.css';

/** The ground of a message, for pieces that are made to lie on one. */
export function Bubble({ isOwn = false, children }: { isOwn?: boolean; children: ReactNode }) {
  return (
    <div
      className={isOwn ? colors.outgoing : colors.incoming}
      style={{
        width: 'fit-content',
        maxWidth: 320,
        padding: '8px 12px',
        borderRadius: 'var(--qel-radius-bubble)',
        color: 'var(--qel-bubble-text)',
        background: `var(--qel-bubble-${isOwn ? 'out' : 'in'}-surface)`,
      }}
    >
      {children}
    </div>
  );
}
