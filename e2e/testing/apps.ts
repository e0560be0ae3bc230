import type { Page } from 'playwright';
import type { MiniAppId } from '../../src/apps/miniApps';
import { tab } from './compact';
import { button } from './page';
import { section } from './wide';

/** Through the apps hub, in either layout. */
export async function openApp(page: Page, app: MiniAppId): Promise<void> {
  await section(page, 'apps').or(tab(page, 'Приложения')).click();
  await page.locator(`[data-qel-apps-hub] [data-qel-app-card=${app}]`).click();
}

/** Back into the party that the person has joined. */
export async function reopenParty(page: Page): Promise<void> {
  await openApp(page, 'watch_party');
  await button(page.locator('[data-qel-wp-rooms-list]'), 'Открыть').first().click();
  await page.locator('[data-qel-watch-party-room]').waitFor();
}
