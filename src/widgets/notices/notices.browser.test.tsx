/*
 * Runs the toast, the notice stores and useAction in a real browser. Notices enter module-wide
 * stores from outside React, Toast renders them, and its timers or buttons take them out again, so
 * the tests look at the store, the page or both. The stores outlive a test: the hook after each
 * one restores real timers and clears the passing notice, but a test that shows a standing notice
 * has to get rid of it itself.
 */
import '../look/scale.css';
import { Phone } from 'lucide-react';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render, renderHook } from 'vitest-browser-react';
import type { OwnUser } from '../../../protocol/records';
import { createAbortError, Failure } from '../../core/failure';
import { ConfirmDialog } from '../panels/ConfirmDialog';
import { standInSession } from '../testing/standInSession';
import {
  clearNotice,
  clearNoticeOnUserChange,
  noticeStore,
  showLateFailure,
  showNotice,
  showStandingNotice,
  standingNotices,
} from './notices';
import { compactToast, Toast, wideToast } from './Toast';
import { useAction } from './useAction';

/**
 * Covers the passing notice only; undefined means that none is shown.
 */
const shownText = () => noticeStore.getState()?.text;

afterEach(() => {
  vi.useRealTimers();
  clearNotice();
});

describe('the toast', () => {
  // The case with the same text twice matters because the card is keyed by text and stays mounted:
  // only the new notice object restarts its timer. With 2600 ms, the second notice comes at 2599,
  // its own timer starts with the render at 2600, and it goes at 5200.
  it.each([
    { policy: compactToast, second: 'Второй', ms: 2600 },
    { policy: compactToast, second: 'Первый', ms: 2600 },
    { policy: wideToast, second: 'Второй', ms: 4000 },
  ])('gives "$second" after "Первый" its full $ms ms', async ({ policy, second, ms }) => {
    vi.useFakeTimers();
    showNotice('Первый');
    const { rerender } = await render(<Toast policy={policy} />);
    vi.advanceTimersByTime(ms - 1);
    showNotice(second);
    vi.advanceTimersByTime(1); // the first timer fires before the second notice is rendered
    await rerender(<Toast policy={policy} />);
    vi.advanceTimersByTime(ms - 1);
    expect(shownText()).toBe(second);
    vi.advanceTimersByTime(1);
    expect(shownText()).toBeUndefined();
  });

  it('waits for somebody who is in another tab', async () => {
    vi.useFakeTimers();
    // While the page is hidden the card starts no timer at all, so even a minute changes nothing.
    const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
    showNotice('Борис в голосовом звонке');
    await render(<Toast policy={compactToast} />);
    vi.advanceTimersByTime(60_000);
    expect(shownText()).toBe('Борис в голосовом звонке');
    // Must come before the event, since the listener reads document.hidden when it is called.
    hidden.mockRestore();
    document.dispatchEvent(new Event('visibilitychange'));
    vi.advanceTimersByTime(2600);
    expect(shownText()).toBeUndefined();
  });

  it('names every chat whose messages come back at the same time', async () => {
    const texts = ['Поход', 'Дача', 'Поход'].map((name) => `Не отправлено в «${name}». Вы не участник этого чата`);
    const { getByText } = await render(<Toast policy={compactToast} />);
    for (const text of texts) showLateFailure(text);
    // A repeated line is taken out and added again at the end, so "Поход" moves below "Дача".
    await expect.element(getByText(/«Дача».*\n.*«Поход»/)).toBeVisible();
  });

  it('with an action stays long enough to answer, and goes with the press', async () => {
    const run = vi.fn();
    // With 1 ms the button would vanish before the click; a notice with an action ignores the
    // policy and gets ten seconds.
    await render(<Toast policy={{ ...compactToast, shownMs: 1 }} />);
    showNotice('Борис в голосовом звонке', 'info', { icon: Phone, label: 'Ответить', run });
    await page.getByRole('button', { name: 'Ответить' }).click();
    expect(run).toHaveBeenCalledOnce();
    expect(shownText()).toBeUndefined();
  });

  it('leaves a ringing call in sight until it is declined', async () => {
    vi.useFakeTimers();
    const { getByText, rerender } = await render(<Toast policy={compactToast} />);
    const action = { icon: Phone, label: 'Ответить', run: vi.fn() };
    // Without shownMs the card sets no timer, so only a press or a withdrawal ends it.
    showStandingNotice({ kind: 'call', id: 'boris', text: 'Борис в голосовом звонке', tone: 'info', action });
    // Goes into the other store, so it stands below the call instead of replacing it.
    showNotice('Скопировано');
    await rerender(<Toast policy={compactToast} />);
    expect(getByText('Скопировано').elements()).toHaveLength(1);
    vi.advanceTimersByTime(60_000);
    await rerender(<Toast policy={compactToast} />);
    expect(getByText('Скопировано').elements()).toHaveLength(0);
    expect(standingNotices.getState()).toHaveLength(1);
    vi.useRealTimers();
    // A press on the sentence itself neither closes nor answers; the close button must still be
    // there afterwards.
    await getByText('Борис в голосовом звонке').click();
    // compactToast has no close button of its own; the action makes this card closable.
    await page.getByRole('button', { name: 'Закрыть уведомление' }).click();
    await expect.element(getByText('Борис в голосовом звонке')).not.toBeInTheDocument();
    expect(action.run).not.toHaveBeenCalled();
  });

  it('leaves the field of a turned phone free while its keyboard is open', async () => {
    // So low a viewport stands for a turned phone whose keyboard takes most of the height. The
    // toast has to end in the upper half.
    await page.viewport(740, 200);
    const { getByText } = await render(<Toast policy={compactToast} />);
    showNotice('Борис в голосовом звонке');
    await expect.element(getByText('Борис в голосовом звонке')).toBeVisible();
    expect(getByText('Борис в голосовом звонке').element().getBoundingClientRect().bottom).toBeLessThan(100);
  });

  it('can be closed above the highest dialog', async () => {
    // The long time makes sure that the press removes the notice and not the timer. The button
    // comes from wideToast, as this notice has no action.
    await render(
      <>
        <Toast policy={{ ...wideToast, shownMs: 60_000 }} />
        <ConfirmDialog open title="Удалить?" onConfirm={vi.fn()} onCancel={vi.fn()} />
      </>,
    );
    showNotice('Нет связи', 'error');
    await page.getByRole('button', { name: 'Закрыть уведомление' }).click();
    await expect.element(page.getByText('Нет связи')).not.toBeInTheDocument();
  });
});

it('a notice outlives a change of the profile, but not of the person', () => {
  const anna = { id: 'anna' } as OwnUser;
  const { store } = standInSession({ user: anna });
  clearNoticeOnUserChange(store);
  showNotice('@boris удалён из друзей');
  // A new user object with the same id: the comparison goes by id, so the notice stays.
  store.setState({ user: { ...anna, displayName: 'Анна' } });
  expect(shownText()).toBeDefined();
  showStandingNotice({ kind: 'call', id: 'boris', text: 'Борис в голосовом звонке', tone: 'info' });
  // Now the id changes from "anna" to undefined, which empties both stores.
  store.setState({ user: null });
  expect([shownText(), standingNotices.getState()]).toEqual([undefined, []]);
});

describe('an action', () => {
  it('ignores a second press while it runs, and a retry clears its error', async () => {
    const { result, act } = await renderHook(() => useAction('inline'));
    // Leaves an error behind, so that the next attempt has something to clear.
    await act(() => result.current.attempt(() => Promise.reject(new Failure('Занято')), 'Не вышло'));

    let finish = () => {};
    const work = vi.fn(() => new Promise<void>((resolve) => (finish = resolve)));
    // Both presses use the function of one render, whose state can't know of the first press yet.
    // What stops the second is the ref that attempt updates before it awaits the work.
    const { attempt } = result.current;
    const presses = Promise.all([attempt(work, 'Не вышло'), attempt(work, 'Не вышло')]);
    await expect.poll(() => result.current).toMatchObject({ busy: true, error: '' });
    // The first attempt called the work synchronously, so finish already holds the resolver of its
    // promise.
    finish();
    expect(await presses).toEqual([true, false]);
    expect(work).toHaveBeenCalledOnce();
    await expect.poll(() => result.current.busy).toBe(false);
  });

  // A Failure shows its own sentence, another error the fallback, and an abort nothing, though
  // attempt still answers false. The place that isn't in use stays empty.
  it.each([
    { place: 'inline', thrown: new Failure('Занято'), error: 'Занято', notice: undefined },
    { place: 'inline', thrown: new TypeError('fetch failed'), error: 'Не вышло', notice: undefined },
    { place: 'inline', thrown: createAbortError(), error: '', notice: undefined },
    { place: 'notice', thrown: new Failure('Занято'), error: '', notice: 'Занято' },
    { place: 'notice', thrown: createAbortError(), error: '', notice: undefined },
  ] as const)('$place: $thrown.message', async ({ place, thrown, error, notice }) => {
    const { result, act } = await renderHook(() => useAction(place));
    // Inside act, so that the error state is rendered before the next line reads it.
    await act(async () => expect(await result.current.attempt(() => Promise.reject(thrown), 'Не вышло')).toBe(false));
    expect([result.current.error, shownText()]).toEqual([error, notice]);
  });

  it('turns to a notice when its control is gone', async () => {
    const { result, unmount } = await renderHook(() => useAction('inline'));
    // The control goes while its work still runs, so the catch finds it unmounted and sends the
    // failure to the notice store despite "inline".
    await result.current.attempt(async () => {
      await unmount();
      throw new Failure('Занято');
    }, 'Не вышло');
    // toEqual skips undefined properties, so the empty action that showNotice stores doesn't
    // count.
    expect(noticeStore.getState()).toEqual({ text: 'Занято', tone: 'error' });
  });
});
