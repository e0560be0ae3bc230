/*
 * Puts a plain input in the messenger's place, types into it as one person and swaps the stored
 * user for another, to show that the text does not survive the change.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { OwnUser } from '../../../protocol/records';
import { lazyComponent } from '../kit/lazyComponent';
import { standInSession } from '../testing/standInSession';
import { SessionProvider } from './SessionProvider';
import { SignInGate } from './SignInGate';

const messenger = lazyComponent(async () => () => <input aria-label="Название группы" />);

test('nothing that somebody typed is there for the next person, whom another page has signed in', async () => {
  const session = standInSession({ user: { id: 'anna' } as OwnUser });
  await render(
    <SessionProvider session={session}>
      <SignInGate messenger={messenger} form={<p>Вход</p>} />
    </SessionProvider>,
  );
  // The input is uncontrolled, so its text lives in the DOM element and goes only when that is
  // mounted anew.
  const field = page.getByRole('textbox');
  await field.fill('Поход');
  session.store.setState({ user: null });
  // Both changes come in one go, so the form need not appear between them: the key going from
  // 'anna' to 'boris' is enough.
  session.store.setState({ user: { id: 'boris' } as OwnUser });
  await expect.element(field).toHaveValue('');
});
