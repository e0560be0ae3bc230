import type { Page } from 'playwright';
import { tab } from './compact';
import { button } from './page';
import { section } from './wide';

/** Through the apps hub, in either layout. */
export async function openStudio(page: Page): Promise<void> {
  await section(page, 'apps').or(tab(page, 'Приложения')).click();
  await page.locator('[data-qel-apps-hub] [data-qel-app-card=stickers]').click();
}

/** In the open studio; the new pack becomes the selected one. */
export async function createPack(page: Page, title: string): Promise<void> {
  await page.getByPlaceholder('Название нового пака...').fill(title);
  await button(page, 'Создать пак').click();
  await button(page, new RegExp(`^${title}`)).waitFor();
}
