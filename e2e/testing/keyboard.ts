/*
 * Operates controls by keyboard alone: one key is pressed until the control has the focus, then
 * Enter activates it.
 */
import type { Locator } from 'playwright';

export const hasFocus = (control: Locator) => control.evaluate((element) => element === document.activeElement);

/** Presses a key until the control has the focus. */
export async function walkTo(control: Locator, key = 'Tab'): Promise<void> {
  await control.waitFor();
  for (let presses = 0; !(await hasFocus(control)); presses += 1) {
    // Ends the walk where the focus circles without reaching the control.
    if (presses === 60) throw new Error(`${key} never reaches ${control}`);
    await control.page().keyboard.press(key);
  }
}

export async function pressByKeys(control: Locator): Promise<void> {
  await walkTo(control);
  await control.page().keyboard.press('Enter');
}
