/*
 * Starts the gallery's document, which plays two parts. With a known title in `page` it draws that
 * widget's states alone; otherwise it draws the frame, whose iframe loads this same document with
 * a title. Themes and pages are both found by file pattern, so a new file needs no entry here.
 */
import '@fontsource-variable/inter/wght.css';
import '../look/scale.css';
import '../look/ground.css';
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { Gallery } from './Gallery';
import css from './Gallery.module.css';
import type { StatesPage } from './states';

/** All at once, where the app loads only the chosen one. */
const stylesheets = import.meta.glob('/src/settings/themes/css/*.css', { eager: true });
/**
 * Strips the folders and the extension: a path that ends in `/css/ocean.css` leaves `ocean`.
 */
const themes = Object.keys(stylesheets).map((path) => path.replace(/^.*\/|\.css$/g, ''));

const files = import.meta.glob<StatesPage>('/src/**/*.states.tsx', { eager: true, import: 'default' });
const pages = Object.values(files).sort((a, b) => a.title.localeCompare(b.title, 'ru'));

/**
 * Without `only` every state is drawn under its heading. With it just the state of exactly that
 * name remains, without a heading.
 */
function States({ page, only }: { page: StatesPage; only: string | null }) {
  const shown = Object.entries(page.states).filter(([name]) => !only || name === only);
  return (
    <main className={css.states}>
      {shown.map(([name, State]) => (
        <section key={name} data-state={name}>
          {!only && <h2>{name}</h2>}
          <State />
        </section>
      ))}
    </main>
  );
}

const query = new URLSearchParams(location.search);
/**
 * An unknown or absent title gives undefined, which leads to the frame.
 */
const page = pages.find(({ title }) => title === query.get('page'));
document.documentElement.dataset.qelTheme = query.get('theme') ?? 'ocean';

const place = document.getElementById('root');
if (place)
  createRoot(place).render(
    <StrictMode>
      {page ? <States page={page} only={query.get('state')} /> : <Gallery pages={pages} themes={themes} />}
    </StrictMode>,
  );
