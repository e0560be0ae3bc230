/*
 * Checks in a browser which texts a screen reader is given while a call connects, breaks and
 * changes its people. The tests steer two inputs separately, the shared call store and the list of
 * participants, then wait for the complete list of texts, so an extra or misplaced one fails too.
 */
import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { VoiceParticipant } from '../../../protocol/calls';
import type { OwnUser } from '../../../protocol/records';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { standInSession } from '../../widgets/testing/standInSession';
import { callStore, outsideOfCall } from '../session/callState';
import { CallNews } from './CallNews';
import { showCallState } from './testing/callStates';

// The store outlives a test, so the next one would otherwise start inside this one's call.
afterEach(() => callStore.setState(outsideOfCall));

const people = (...names: string[]) =>
  names.map((name) => ({ socketId: name, userId: name, displayName: name })) as VoiceParticipant[];

async function listen(...names: string[]) {
  const session = standInSession({ user: { id: 'Вера', displayName: 'Вера' } as OwnUser });
  const show = (present: string[]) => (
    <SessionProvider session={session}>
      <CallNews callId="workshop" participants={people(...present)} />
    </SessionProvider>
  );
  const { rerender } = await render(show(names));
  const hears = (...texts: string[]) =>
    expect
      .poll(() => [...page.getByRole('status').element().children].map(({ textContent }) => textContent), {
        timeout: 5000,
      })
      .toEqual(texts);
  return { meet: (...present: string[]) => rerender(show(present)), hears };
}

test('whoever joins hears that it worked, and from then on who comes and goes', async () => {
  const { meet, hears } = await listen('Анна');
  await meet('Анна', 'Борис');
  showCallState({ joined: false, connecting: true });
  await hears('Подключение...');
  showCallState();
  await meet('Анна', 'Борис', 'Вера');
  await hears('Подключение...', 'В эфире');

  await meet('Борис', 'Вера', 'Галя');
  // Follows within the second of settling, so the timer starts again and both changes, compared
  // with the people known before them, make a single text.
  await meet('Борис', 'Вера', 'Галя', 'Денис');
  const changes = 'Анна больше не в звонке, Галя в звонке, Денис в звонке';
  await hears('Подключение...', 'В эфире', changes);
});

test('a broken line is told, but not that everybody else comes back after it', async () => {
  showCallState();
  const { meet, hears } = await listen('Анна', 'Борис', 'Вера');
  await hears();
  showCallState({ reconnecting: true });
  await hears('Подключение...');
  // The list empties while the line is down, when nothing is compared. Whoever is back before the
  // settling ends counts as never gone.
  await meet();
  showCallState();
  await meet('Вера');
  await meet('Вера', 'Анна');
  await hears('Подключение...', 'В эфире', 'Борис больше не в звонке');
});
