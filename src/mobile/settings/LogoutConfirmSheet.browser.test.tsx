import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { OwnUser } from '../../../protocol/records';
import { createMemoryPages, createMemoryStorage } from '../../core/native/testing/memoryStorage';
import { type RunningWork, registerRunningWork } from '../../core/runningWork';
import { createDraftStore } from '../../core/session/drafts';
import { unsentMessages } from '../../core/session/messages/unsentMessages';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { standInEnvironment, standInSession } from '../../widgets/testing/standInSession';
import { LogoutConfirmSheet } from './LogoutConfirmSheet';

/**
 * What the user has left unfinished; an omitted field means there is none of that kind.
 */
interface Work {
  draft?: string;
  /** Waits for the connection. */
  sent?: string;
  work?: RunningWork;
  /**
   * The draft is written through a second store, as another tab would do it.
   */
  inOtherTab?: boolean;
}

test.each<[string, Work, warnings: number]>([
  ['nothing', {}, 0],
  ['a call', { work: 'call' }, 0],
  ['a text', { draft: 'Недописанное' }, 1],
  ['a text of another tab', { draft: 'Недописанное', inOtherTab: true }, 1],
  ['a text that has not left yet', { sent: 'Написано в метро' }, 1],
  ['an upload with its caption', { work: 'unsent' }, 1],
])(
  'signing out warns whoever would lose %s: %j',
  async (_, { draft = '', sent, work = null, inOtherTab }, warnings) => {
    // The registration is global, so it is undone after each case; otherwise a call or an upload
    // would leak into the next one.
    onTestFinished(registerRunningWork(() => work));
    const storage = createMemoryStorage();
    // Every tab has its own draft store over the same storage. What the other tab writes can reach
    // this session through that storage only.
    const openTab = () => {
      const drafts = createDraftStore({ storage, draftKeepsReply: () => true });
      drafts.loadDrafts('anna');
      return drafts;
    };
    const drafts = openTab();
    // Without a draft an empty text is set, so the first case also proves that an emptied draft
    // causes no warning.
    (inOtherTab ? openTab() : drafts).setDraft('room', draft, null);
    if (sent) unsentMessages(storage, 'anna').save([{ roomId: 'room', text: sent, writtenAt: 0, after: 0 }]);
    const state = { user: { id: 'anna' } as OwnUser };
    const environment = { ...standInEnvironment(), ...createMemoryPages(storage)() };
    await render(
      <SessionProvider session={standInSession(state, { drafts, environment })}>
        <LogoutConfirmSheet onClose={vi.fn()} />
      </SessionProvider>,
    );
    // Waits until the sheet is there. Without this, a count of zero could merely mean that nothing
    // had been rendered yet.
    await expect.element(page.getByText('Вы выйдете из аккаунта')).toBeVisible();
    expect(page.getByText('Неотправленное пропадёт.').elements()).toHaveLength(warnings);
  },
);
