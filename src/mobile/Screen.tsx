import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { useFrame } from './frame';
import type { Tab } from './navigation';
import css from './Screen.module.css';

interface ScreenProps {
  title: ReactNode;
  /** At the other end of the title's line. */
  actions?: ReactNode;
  /** Stays in place between the title and the scrolling body. */
  top?: ReactNode;
  /** Floats above the body. */
  floating?: ReactNode;
  busy?: boolean;
  /** Whoever comes back to this tab finds its list where he left it. */
  keepsPlaceOf?: Tab;
  children: ReactNode;
}

/** The frame of every tab: its title, and a body that scrolls. */
export function Screen({ title, actions, top, floating, busy, keepsPlaceOf, children }: ScreenProps) {
  const { scrolled } = useFrame();
  const body = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    const { current } = body;
    if (!current) return undefined;
    current.scrollTop = keepsPlaceOf ? (scrolled.get(keepsPlaceOf) ?? 0) : 0;
    if (!keepsPlaceOf) return undefined;
    const keep = () => scrolled.set(keepsPlaceOf, current.scrollTop);
    current.addEventListener('scroll', keep, { passive: true });
    return () => current.removeEventListener('scroll', keep);
  }, [scrolled, keepsPlaceOf]);

  return (
    <main className={css.screen}>
      <header className={css.header}>
        {typeof title === 'string' ? <h1>{title}</h1> : title}
        {actions}
      </header>
      {top}
      <div ref={body} className={css.body} aria-busy={busy}>
        {children}
      </div>
      {floating}
    </main>
  );
}
