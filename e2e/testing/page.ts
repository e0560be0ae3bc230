import type { Locator, Page } from 'playwright';

// What is found the same way in both layouts.

/** A text must be the button's whole name. */
export const button = (place: Page | Locator, name: string | RegExp) =>
  place.getByRole('button', { name, exact: true });

/** Waits for exactly this text. */
export const sees = (place: Page | Locator, text: string) => place.getByText(text, { exact: true }).first().waitFor();

export const seesToast = (page: Page, text: string) =>
  page.locator('[data-qel-toast]').filter({ hasText: text }).waitFor();
