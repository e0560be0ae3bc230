import type { Locator, Page } from 'playwright';

// What is found the same way in both layouts.

/** A text must be the button's whole name. */
export const button = (place: Page | Locator, name: string | RegExp) =>
  place.getByRole('button', { name, exact: true });

/** Where a test begins. The one before has ended there, or it has failed: then the page is at home, and goes this way. */
export async function beginAt(place: Locator, goFromHome: () => Promise<unknown>): Promise<void> {
  if (!(await place.first().isVisible())) await goFromHome();
}

/** Waits for exactly this text. */
export const sees = (place: Page | Locator, text: string) => place.getByText(text, { exact: true }).first().waitFor();

export const seesToast = (page: Page, text: string) =>
  page.locator('[data-qel-toast]').filter({ hasText: text }).waitFor();
