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
  /** Whoever comes back to this tab finds its list where it was left. */
  keepsPlaceOf?: Tab;
  /** Names what the body shows: anything else begins at its top. */
  shows?: string;
  children: ReactNode;
}

function Title({ text }: { text: string }) {
  return (
    <h1 className={css.title}>
      <span className="qel-one-line">{text}</span>
    </h1>
  );
}

/** The frame of every tab: its title, and a body that scrolls. */
export function Screen({ title, actions, top, floating, busy, keepsPlaceOf, shows, children }: ScreenProps) {
  const { scrolled } = useFrame();
  const body = useRef<HTMLDivElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever is shown next has a place of its own
  useLayoutEffect(() => {
    const { current } = body;
    if (!current) return undefined;
    current.scrollTop = keepsPlaceOf ? (scrolled.get(keepsPlaceOf) ?? 0) : 0;
    if (!keepsPlaceOf) return undefined;
    const keep = () => scrolled.set(keepsPlaceOf, current.scrollTop);
    current.addEventListener('scroll', keep, { passive: true });
    return () => current.removeEventListener('scroll', keep);
  }, [scrolled, keepsPlaceOf, shows]);

  return (
    <main className={css.screen}>
      <header className={css.header}>
        {typeof title === 'string' ? <Title text={title} /> : title}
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
