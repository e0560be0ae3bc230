/*
 * Lets a developer choose a widget, a theme and a width, and shows the choice in an iframe. Page
 * and theme travel in the query of the same address, where the entry module reads them and draws
 * the bare states instead of this frame. The width only styles the iframe.
 */
import { Monitor, Smartphone } from 'lucide-react';
import { useState } from 'react';
import { Segments } from '../fields/Segments';
import css from './Gallery.module.css';
import type { StatesPage } from './states';

const WIDTHS = [
  { value: 390, label: '390', icon: Smartphone },
  { value: 1280, label: '1280', icon: Monitor },
];

/**
 * Titles are the React keys, the mark of the chosen page and the `page` parameter, so no two pages
 * may share one.
 */
interface GalleryProps {
  pages: StatesPage[];
  themes: string[];
}

/** The frame: a list of widgets, and the chosen one in a window of its own with its own width and theme. */
export function Gallery({ pages, themes }: GalleryProps) {
  const [page, setPage] = useState(pages[0]?.title ?? '');
  const [theme, setTheme] = useState('ocean');
  const [width, setWidth] = useState(390);
  // Also the key of the iframe: another page or theme mounts a new one, while a change of width
  // keeps the loaded document and its state.
  const address = `?${new URLSearchParams({ page, theme })}`;

  return (
    <div className={css.gallery}>
      <nav className={css.list}>
        <select value={theme} onChange={(event) => setTheme(event.target.value)} aria-label="Тема">
          {themes.map((name) => (
            <option key={name}>{name}</option>
          ))}
        </select>
        <Segments label="Ширина" segments={WIDTHS} value={width} onChange={setWidth} />
        {pages.map(({ title }) => (
          <button key={title} type="button" aria-current={title === page} onClick={() => setPage(title)}>
            {title}
          </button>
        ))}
        <a href={address} target="_blank" rel="noreferrer">
          В отдельном окне
        </a>
      </nav>
      <iframe key={address} className={css.window} style={{ width }} src={address} title={page} />
    </div>
  );
}
