/*
 * Checks in a real browser that work begun in the studio outlives its unmounting, and that a
 * sign-out ends it. Each test builds one session with a single empty pack and an upload that never
 * resolves, then mounts the studio on it once or more. Because the same session serves the visits
 * of a test, whatever reappears must have been kept outside the components.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { isRunning } from '../../core/runningWork';
import type { SessionAbility } from '../../core/session/session';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { samplePhoto } from '../../widgets/testing/samplePhoto';
import { samplePack, sessionWithPacks } from '../testing/standInPacks';
import StickerStudio from './StickerStudio';

const GIF = new File(['GIF89a'], 'кот.gif', { type: 'image/gif' });

/** Uploads never end. */
function signIn() {
  // Collected here so that signOut can call their onEnd hooks without a real sign-out.
  const abilities: SessionAbility[] = [];
  const session = sessionWithPacks({
    'GET /packs': () => Response.json({ packs: [samplePack('empty', 0)] }),
    'POST /packs/empty/stickers': () => new Promise(() => undefined),
  });
  // Replaced before the first render, so that abilities registered while the studio is set up are
  // caught.
  session.registerAbility = (ability) => {
    abilities.push(ability);
    return () => undefined;
  };
  const visit = () =>
    render(
      <SessionProvider session={session}>
        <StickerStudio />
      </SessionProvider>,
    );
  const signOut = () => {
    for (const ability of abilities) ability.onEnd?.();
  };
  return { visit, signOut };
}

/**
 * Finds the file input by a CSS selector. The query runs at once and does not wait, so the tests
 * first wait for the add button, which shows that the pack's panel is there.
 */
const pick = (input: string, files: File[]) =>
  page.elementLocator(document.querySelector(input) as Element).upload(files);
const addButton = page.getByRole('button', { name: /^Добавить стикеры/ });
const editor = page.getByRole('dialog', { name: 'Редактор фона стикера' });

test('a running batch shows again at the next visit, until the sign-out', async () => {
  const { visit, signOut } = signIn();
  const first = await visit();
  await expect.element(addButton).toBeEnabled();
  await pick('input[accept*=".tgs"]', [GIF, GIF]);
  await first.unmount();

  const second = await visit();
  // The first of the two uploads never ends, so the count must still stand at one of two after the
  // remount.
  await expect.element(page.getByRole('button', { name: /\(1\/2\)$/ })).toBeDisabled();
  await expect.element(page.getByText('Стикеры загружаются')).toBeVisible();
  expect(isRunning('unsent')).toBe(true);
  await second.unmount();

  signOut();
  expect(isRunning('unsent')).toBe(false);
  await visit();
  // An enabled button shows that the sign-out has cleared the progress too, since the button is
  // busy while there is any.
  await expect.element(addButton).toBeEnabled();
});

test('the picture in the editor with what was cut, and a half-typed name, are there again at the next visit', async () => {
  const { visit } = signIn();
  const first = await visit();
  await page.getByRole('textbox', { name: 'Название нового пака' }).fill('Нер');
  await expect.element(addButton).toBeEnabled();
  // Otherwise the editor begins with a cut.
  await page.getByRole('switch', { name: /^Убрать фон автоматически/ }).click();
  await pick('[data-qel-manual-bg-input]', [await samplePhoto(64, 64)]);
  const undo = editor.getByRole('button', { name: 'Отменить' });
  await editor.getByRole('button', { name: 'Убрать фон с краёв' }).click();
  // Undo becomes available only after a cut, so this makes sure there is something to keep before
  // the unmount.
  await expect.element(undo).toBeEnabled();
  await first.unmount();

  await visit();
  // A freshly opened editor would have nothing to undo, so this proves that the cut itself was
  // kept and not just the picture.
  await expect.element(undo).toBeEnabled();
  await undo.click();
  await editor.getByRole('button', { name: 'Закрыть' }).click();
  await expect.element(page.getByRole('textbox', { name: 'Название нового пака' })).toHaveValue('Нер');
});

test('the sign-out closes the editor, so that nothing it is saving goes out in the name of the next person', async () => {
  const { visit, signOut } = signIn();
  await visit();
  await expect.element(addButton).toBeEnabled();
  await pick('[data-qel-manual-bg-input]', [await samplePhoto(64, 64)]);
  await expect.element(editor).toBeVisible();
  signOut();
  await expect.element(editor).not.toBeInTheDocument();
});
