import type { ComponentProps } from 'react';
import css from './Card.module.css';
import { classes } from './classes';

/** A raised surface for controls that belong together. */
export function Card({ className, ...attributes }: ComponentProps<'section'>) {
  return <section {...attributes} className={classes(css.card, className)} />;
}
