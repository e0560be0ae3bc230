import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { createMemoryStorage } from '../../core/native/testing/memoryStorage';
import { type RunningWork, registerRunningWork } from '../../core/runningWork';
import { createDraftStore } from '../../core/session/drafts';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { standInSession } from '../../widgets/testing/standInSession';
import { LogoutConfirmSheet } from './LogoutConfirmSheet';

test.each<[string, { draft?: string; work?: RunningWork }, warnings: number]>([
  ['nothing', {}, 0],
  ['a call', { work: 'call' }, 0],
  ['a text', { draft: 'Недописанное' }, 1],
  ['an upload with its caption', { work: 'unsent' }, 1],
])('signing out warns whoever would lose %s: %j', async (_, { draft = '', work = null }, warnings) => {
  onTestFinished(registerRunningWork(() => work));
  const drafts = createDraftStore({ storage: createMemoryStorage(), draftKeepsReply: () => true });
  drafts.loadDrafts('anna');
  drafts.setDraft('room', draft, null);
  await render(
    <SessionProvider session={standInSession({}, { drafts })}>
      <LogoutConfirmSheet onClose={vi.fn()} />
    </SessionProvider>,
  );
  await expect.element(page.getByText('Вы выйдете из аккаунта')).toBeVisible();
  expect(page.getByText('Неотправленное пропадёт.').elements()).toHaveLength(warnings);
});
