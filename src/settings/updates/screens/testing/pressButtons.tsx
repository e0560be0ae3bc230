import type { ReactNode } from 'react';
import { render } from 'vitest-browser-react';
import { SessionProvider } from '../../../../widgets/session/SessionProvider';
import { standInSession } from '../../../../widgets/testing/standInSession';
import { UpdaterProvider } from '../useUpdater';
import { type SituationName, situations } from './situations';
import { standInUpdater } from './standInUpdater';

/** Shows a screen and presses its buttons. Returns the label of each that called the updater, with that call. */
export async function pressButtons(screen: ReactNode, situation: SituationName): Promise<Record<string, string>> {
  const { updater, calls } = standInUpdater(situations[situation]);
  await render(
    <SessionProvider session={standInSession()}>
      <UpdaterProvider value={{ ...updater, dismissUpdatePrompt: () => calls.push('dismiss') }}>
        {screen}
      </UpdaterProvider>
    </SessionProvider>,
  );
  const effects: Record<string, string> = {};
  // The list is fixed before the first press, so buttons that appear later are not pressed.
  for (const button of document.querySelectorAll('button')) {
    button.click();
    // Emptying the shared array credits each call to one button only.
    if (calls.length > 0) effects[button.ariaLabel ?? button.textContent] = calls.splice(0).join();
  }
  return effects;
}
