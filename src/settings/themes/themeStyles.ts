import type { AppThemeId } from './appThemes';

/** The first page load brings "ocean"; every other theme is a stylesheet of its own. */
const addresses = import.meta.glob<string>(['./css/*.css', '!./css/ocean.css'], {
  query: '?url',
  import: 'default',
  eager: true,
});

const present = new Set<string>(['ocean']);
const arriving = new Map<string, Promise<void>>();

export function hasThemeStyles(id: AppThemeId): boolean {
  return present.has(id);
}

/** Ends when the theme can be shown. Without a connection it ends too, and the next call tries again. */
export function loadThemeStyles(id: AppThemeId): Promise<void> {
  const address = addresses[`./css/${id}.css`];
  if (present.has(id) || !address) return Promise.resolve();

  const loading = arriving.get(id) ?? load(id, address);
  arriving.set(id, loading);
  return loading;
}

function load(id: AppThemeId, address: string): Promise<void> {
  return new Promise((resolve) => {
    const link = document.createElement('link');
    const end = () => {
      arriving.delete(id);
      resolve();
    };
    link.rel = 'stylesheet';
    link.href = address;
    link.onload = () => {
      present.add(id);
      end();
    };
    link.onerror = () => {
      link.remove();
      end();
    };
    document.head.append(link);
  });
}
