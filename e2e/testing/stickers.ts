import type { Page } from 'playwright';
import { openApp } from './apps';
import { button } from './page';

export const openStudio = (page: Page) => openApp(page, 'stickers');

/** In the open studio; the new pack becomes the selected one. */
export async function createPack(page: Page, title: string): Promise<void> {
  await page.getByPlaceholder('Название нового пака...').fill(title);
  await button(page, 'Создать пак').click();
  await button(page, new RegExp(`^${title}`)).waitFor();
}
