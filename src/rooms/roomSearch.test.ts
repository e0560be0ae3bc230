/*
 * Tests the search for rooms and people against a server whose answers the test gives by hand.
 * Typing and waiting go through a manual clock, and each request is recorded with its query and
 * its abort signal. The checks read the phase and the usernames from the store.
 */
import { describe, expect, it, vi } from 'vitest';
import type { User } from '../../protocol/records';
import type { Session } from '../core/session/session';
import { createManualClock } from '../core/session/testing/manualClock';
import { createRoomSearch } from './roomSearch';

const user = (username: string) => ({ username }) as User;

function openSearch() {
  const clock = createManualClock();
  // One entry per request, in the order they were sent, so a test can answer the second before the
  // first.
  const answers: { query: string; signal: AbortSignal; found(...usernames: string[]): void; fail(): void }[] = [];
  const search = vi.fn(
    (query: string, signal: AbortSignal) =>
      new Promise((resolve, reject) => {
        answers.push({
          query,
          signal,
          found: (...usernames) => resolve({ rooms: [], users: usernames.map(user) }),
          fail: () => reject(new Error()),
        });
      }),
  );
  // The tests move the clock by this same 250 to let a request out.
  const opened = createRoomSearch({ search, environment: { clock } } as unknown as Session, 250);
  const shown = () => {
    const { phase, users } = opened.store.getState();
    return [phase, ...users.map(({ username }) => username)];
  };
  // The answer reaches the store through promise callbacks, and two awaits give them time to run.
  const settle = async (answer: () => void) => {
    answer();
    await Promise.resolve();
    await Promise.resolve();
  };
  return { clock, answers, shown, settle, ...opened };
}

describe('the search on the server', () => {
  // Three quick texts lead to one request, for the last of them without its spaces. The next query
  // aborts that request, and its answer, which comes after the newer one, changes nothing.
  it('asks once for a word that is typed quickly, and ignores late answers', async () => {
    const { setQuery, clock, answers, shown, settle } = openSearch();
    for (const text of ['а', 'ан', ' анна ']) setQuery(text);
    expect(shown()).toEqual(['searching']);
    clock.pass(250);
    setQuery('борис');
    clock.pass(250);
    expect(answers.map(({ query }) => query)).toEqual(['анна', 'борис']);
    expect(answers.map(({ signal }) => signal.aborted)).toEqual([true, false]);

    await settle(() => answers[1]?.found('boris'));
    await settle(() => answers[0]?.found('anna'));
    expect(shown()).toEqual(['idle', 'boris']);
  });

  it('keeps what it found when the next request fails, and forgets it with the query', async () => {
    const { setQuery, retry, clock, answers, shown, settle } = openSearch();
    setQuery('анна');
    clock.pass(250);
    await settle(() => answers[0]?.found('anna'));
    retry();
    clock.pass(250);
    await settle(() => answers[1]?.fail());
    expect(shown()).toEqual(['failed', 'anna']);
    // A query of spaces alone counts as empty, so both the failure and the earlier finds are
    // cleared.
    setQuery(' ');
    expect(shown()).toEqual(['idle']);
  });
});
