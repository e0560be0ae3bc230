/*
 * Plays a late answer against a sheet that was already left. Settings keeps the activation form
 * above the sheets, as the code has to outlive the closed one; the test submits, presses Escape,
 * opens another sheet and then lets the request succeed. The code must be emptied and the notice
 * shown, while the second sheet stays open.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { compact } from '../../core/session/layoutPolicy';
import { anna } from '../../core/session/testing/testRecords';
import { noticeStore } from '../../widgets/notices/notices';
import { Sheet } from '../../widgets/panels/Sheet';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { standInEnvironment, standInSession } from '../../widgets/testing/standInSession';
import { DevActivationSheet } from './DevActivationSheet';
import { useDevActivation } from './useDevActivation';

/**
 * Both sheets share one close, which empties the state whichever is open. A late onClose from the
 * code sheet would therefore close the themes sheet.
 */
function Settings() {
  const activation = useDevActivation();
  const [sheet, setSheet] = useState<'code' | 'themes' | null>('code');
  const close = () => setSheet(null);
  return (
    <>
      <button type="button" onClick={() => setSheet('themes')}>
        Темы
      </button>
      <output>{activation.code}</output>
      {sheet === 'code' && <DevActivationSheet form={activation} onClose={close} />}
      <Sheet open={sheet === 'themes'} title="Темы" onClose={close}>
        Тёмная
      </Sheet>
    </>
  );
}

test('a code that is accepted late is used up, and leaves the sheet open that was opened since', async () => {
  let accept = () => {};
  // Hands the resolver out as accept, so the test decides when the yes arrives. The promise
  // ignores the request it is given, which is why apiFetch may stay pending for ever.
  const changeOwnRecord = () => new Promise<typeof anna>((resolve) => (accept = () => resolve(anna)));
  const environment = standInEnvironment({ apiFetch: () => new Promise(() => undefined) });
  await render(
    <SessionProvider
      session={standInSession({ user: anna }, { getPolicy: () => compact, environment, changeOwnRecord })}
    >
      <Settings />
    </SessionProvider>,
  );
  await page.getByPlaceholder('Секретный код').fill('код');
  await userEvent.keyboard('{Enter}');
  await userEvent.keyboard('{Escape}');
  await page.getByRole('button', { name: 'Темы' }).click();
  accept();
  await expect.poll(noticeStore.getState).toEqual({ text: 'Режим Разработчика активирован!', tone: 'success' });
  // An output element has the role status, so this reads the code that Settings still holds.
  await expect.element(page.getByRole('status')).toHaveTextContent('');
  await expect.element(page.getByRole('dialog', { name: 'Темы' })).toBeVisible();
});
