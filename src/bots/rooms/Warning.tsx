/*
 * Lays out a note with a triangle icon; role comes after the spread attributes, so a caller can
 * add data attributes but can't replace it.
 */
import { TriangleAlert } from 'lucide-react';
import type { ComponentProps } from 'react';
import { classes } from '../../widgets/kit/classes';
import { Icon } from '../../widgets/kit/Icon';
import css from './Warning.module.css';

export function Warning({ className, children, ...attributes }: ComponentProps<'div'>) {
  return (
    <div {...attributes} role="note" className={classes(css.warning, className)}>
      <Icon of={TriangleAlert} size={16} />
      <p>{children}</p>
    </div>
  );
}
