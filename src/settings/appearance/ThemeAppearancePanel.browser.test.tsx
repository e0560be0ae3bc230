/*
 * Renders the whole panel in a browser, clicks it by its visible texts, and checks what reaches
 * the root element's attributes, localStorage and the notice store. Another page is played by
 * hand-made `storage` events, because a browser doesn't send them to the page that made the
 * change.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { clearNotice, noticeStore } from '../../widgets/notices/notices';
import { clearChatBackground } from '../chatBackground/chatBackground';
import { picture } from '../chatBackground/testing/picture';
import { applyAppTheme } from '../themes/themeStore';
import { ThemeAppearancePanel } from './ThemeAppearancePanel';

const button = (name: string | RegExp) => page.getByRole('button', { name });
/**
 * Looks for the presence of an attribute; the mark may also carry a value, as in
 * `chat-bg-dim=true`.
 */
const find = (mark: string) => document.querySelector<HTMLElement>(`[data-qel-${mark}]`);

const png = picture(100);

/**
 * Does what the file dialog would do. An input takes only a `FileList`, which `DataTransfer` can
 * supply, and setting it fires no event, so `change` is sent by hand. It has to bubble, since
 * React listens at the root.
 */
function pick(file: File) {
  const input = find('chat-bg-input') as HTMLInputElement;
  const files = new DataTransfer();
  files.items.add(file);
  input.files = files.files;
  input.dispatchEvent(new Event('change', { bubbles: true }));
}

// The background also lives in a module variable, so clearing localStorage alone would carry one
// test's picture into the next.
beforeEach(async () => {
  await clearChatBackground();
  localStorage.clear();
  applyAppTheme('ocean');
  clearNotice();
  await render(<ThemeAppearancePanel compact />);
});

describe('the appearance panel', () => {
  it('a touched card becomes the theme, also from another page', async () => {
    await button(/Нео-Брутализм/).click();
    await expect.element(button(/Нео-Брутализм/)).toHaveAttribute('aria-pressed', 'true');
    await expect.poll(() => document.documentElement.dataset.qelTheme).toBe('brutalist');
    expect(localStorage.getItem('qel_app_theme')).toBe('brutalist');

    const fromOtherPage = (newValue: string) =>
      window.dispatchEvent(new StorageEvent('storage', { key: 'qel_app_theme', newValue }));
    // Nothing is awaited here: right after the event the attribute still names the earlier theme.
    // `emerald` follows at once and is the one that ends up pressed.
    fromOtherPage('midnight');
    expect(document.documentElement.dataset.qelTheme).toBe('brutalist');
    fromOtherPage('emerald');
    await expect.element(button(/Изумруд/)).toHaveAttribute('aria-pressed', 'true');
    expect(document.querySelectorAll('[data-qel-theme-option][aria-pressed="true"]')).toHaveLength(1);
  });

  it('the readable font is switched, and goes off when another page clears the storage', async () => {
    const readable = page.getByRole('switch', { name: /Стандартный читаемый шрифт/ });
    await readable.click();
    await expect.element(readable).toBeChecked();
    expect(noticeStore.getState()?.text).toBe('Включён стандартный читаемый шрифт');
    expect(document.documentElement.dataset.qelReadableFont).toBe('true');

    localStorage.clear();
    // `key: null` is what other pages get when the whole storage is cleared.
    window.dispatchEvent(new StorageEvent('storage', { key: null }));
    await expect.element(readable).not.toBeChecked();
    expect(document.documentElement.dataset.qelReadableFont).toBeUndefined();
  });

  it('a picture is set, dimmed and removed', async () => {
    expect(find('chat-bg-clear')).toBeNull();
    pick(png);
    // This text appears only when a picture is set and no upload is running, so waiting for it
    // waits for the upload.
    await expect.element(button('Заменить фото / GIF')).toBeEnabled();
    expect(noticeStore.getState()?.text).toBe('Фон чата обновлён');
    expect(find('chat-bg-preview')?.dataset.qelHasChatBg).toBe('true');

    await button('65%').click();
    await expect.element(button('65%')).toHaveAttribute('aria-pressed', 'true');
    // The button's text and the opacity come from separate tables: '65%' stands for `dark`, which
    // is drawn at 0.68.
    expect(find('chat-bg-dim=true')?.style.opacity).toBe('0.68');

    await button('Сбросить фон').click();
    await expect.element(button('Загрузить фото / GIF')).toBeVisible();
    expect(noticeStore.getState()?.text).toBe('Фон чата сброшен');
    expect(find('chat-bg-dim-opt')).toBeNull();
  });

  it('a refused file says why, and the picture before it stays', async () => {
    pick(png);
    await expect.element(button('Сбросить фон')).toBeEnabled();
    // Takes away the first upload's notice, so that `null` below proves the refused file brought
    // none.
    clearNotice();
    // Name and type both say PNG, so only the content can give this file away.
    pick(new File(['text'], 'wall.png', { type: 'image/png' }));
    await expect.element(page.getByRole('alert')).toHaveTextContent('Допустимы только изображения');
    expect(noticeStore.getState()).toBeNull();
    await expect.element(button('Сбросить фон')).toBeVisible();
  });
});
