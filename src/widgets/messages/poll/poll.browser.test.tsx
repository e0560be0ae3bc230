/*
 * Tests voting and the dialog for new polls in a real browser, since focus, typing and measured
 * sizes matter here. `Poll` stands around the bubble and shows whatever `onVote` resolves to,
 * which is how a server's answer arrives. Where a vote has to stay on its way, the mock returns a
 * promise that is left open. The dialog is filled by keyboard alone, which also tests the way from
 * field to field.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { PollData } from '../../../../protocol/records';
import { Failure } from '../../../core/failure';
import { CreatePollModal } from './CreatePollModal';
import { freshPoll } from './newPoll';
import { PollBubble } from './PollBubble';

const asked = { question: 'Едем?', isAnonymous: false, isMultiple: false };
/**
 * The ids equal the texts, so the tests can tell by a word which option was voted for.
 */
const poll = freshPoll({ ...asked, options: ['Да', 'Нет'].map((text) => ({ id: text, text })) });

/**
 * Holds the poll that the bubble shows. A vote changes nothing until its promise resolves, and the
 * bubble is busy for just as long, as the handler waits for it.
 */
function Poll({ initial = poll, onVote }: { initial?: PollData; onVote: () => Promise<PollData> }) {
  const [shown, setShown] = useState(initial);
  return (
    <PollBubble
      poll={shown}
      messageId="1"
      currentUserId="me"
      isOutgoing={false}
      onVote={async () => setShown(await onVote())}
      canClose
      onClose={() => setShown({ ...shown, closed: true })}
      canDelete={false}
      onDelete={() => undefined}
    />
  );
}

const yes = page.getByRole('button', { name: 'Да' });

test('a vote shows what the server answers, and an impatient second tap does not take it back', async () => {
  // The answer to come: two votes for the first option and one for the second. Of 3 votes, 2 are
  // 67%, which is checked below.
  const options = poll.options.map((option, index) => ({ ...option, votesCount: 2 - index, votedByMe: index === 0 }));
  let answer = (_: PollData) => {};
  const onVote = vi.fn(
    () =>
      new Promise<PollData>((resolve) => {
        // Hands the resolver out, so the test itself decides when the vote is answered.
        answer = resolve;
      }),
  );
  await render(<Poll onVote={onVote} />);
  // Before the vote the shares stay hidden.
  await expect.element(page.getByText('%')).not.toBeInTheDocument();

  await yes.click();
  // The first vote is still open, so this tap is dropped even if it comes too late to be a double
  // tap.
  await yes.click();
  expect(onVote).toHaveBeenCalledOnce();
  answer({ ...poll, options, totalVotes: 3 });

  await expect.element(yes).toHaveTextContent('67% (2)');
  await expect.element(yes).toHaveAttribute('aria-pressed', 'true');
  await page.getByRole('button', { name: 'Всего голосов: 3' }).click();
  await expect.element(page.getByRole('region', { name: 'Результаты публичного опроса' })).toBeVisible();
  await userEvent.keyboard('{Escape}');
  // Escape has to close the list without touching the poll around it.
  await expect.element(page.getByRole('region')).not.toBeInTheDocument();

  await page.getByRole('button', { name: 'Закрыть опрос' }).click();
  await expect.element(yes).toBeDisabled();
  await expect.element(page.getByText('Опрос закрыт')).toBeVisible();
});

test('the shares move no answer away from the next tap', async () => {
  // The first answer is 160 characters long and wraps. If the share took room from the text,
  // another line could appear and push the second answer down.
  const texts = ['Да, '.repeat(40), 'Нет'];
  const initial = freshPoll({ ...asked, options: texts.map((text) => ({ id: text, text })) });
  const options = initial.options.map((option) => ({ ...option, votesCount: 1, votedByMe: true }));
  const { container } = await render(
    <Poll initial={initial} onVote={async () => ({ ...initial, options, totalVotes: 1 })} />,
  );
  // Narrow and fixed, so the text has to wrap and the bubble cannot grow to make room for the
  // share.
  container.style.width = '272px';
  const no = page.getByRole('button', { name: 'Нет' });
  // Measured before the vote and compared with the place after it, when the shares are shown.
  const { top } = no.element().getBoundingClientRect();
  await no.click();
  await expect.element(no).toHaveTextContent('%');
  expect(no.element().getBoundingClientRect().top).toBe(top);
});

test.each([
  ['short answers leave a poll narrow', ['Да', 'Нет'], 536, 272],
  ['long ones take the room that there is', ['Да, '.repeat(40), 'Нет'], 536, 536],
  ['a small phone shows a whole poll', ['Да', 'Нет'], 224, 224],
])('%s, whatever is voted', async (_, texts, room, width) => {
  const initial = freshPoll({ ...asked, options: texts.map((text) => ({ id: text, text })) });
  // Each option gets 100 votes, so its share is long; a bubble that grew with its shares would
  // give itself away.
  const options = initial.options.map((option) => ({ ...option, votesCount: 100, votedByMe: true }));
  const { container } = await render(
    <Poll initial={initial} onVote={async () => ({ ...initial, options, totalVotes: 100 })} />,
  );
  // The container shrinks to its content but never beyond `room`: short answers take 272 of 536
  // pixels, while at 224 they have to fit in.
  container.style.width = 'fit-content';
  container.style.maxWidth = `${room}px`;
  const no = page.getByRole('button', { name: 'Нет' });
  // Container and button are measured together, because the answers have to fill the full width of
  // the poll.
  const widths = () => [container.offsetWidth, no.element().getBoundingClientRect().width];
  expect(widths()).toEqual([width, width]);
  await no.click();
  // Opens the list of results too, which must not widen the poll either.
  await page.getByRole('button', { name: 'Всего голосов: 100' }).click();
  await expect.element(page.getByRole('region')).toBeVisible();
  expect(widths()).toEqual([width, width]);
});

test.each([
  { isMultiple: false, votes: ['Да', 'Нет', 'Да', 'Нет'] },
  { isMultiple: true, votes: ['Да', 'Нет', 'Да'] },
])('each tap is a vote, unless it would take back what has not shown yet: %o', async ({ isMultiple, votes }) => {
  // The first vote is answered at once, while later ones stay open for ever, so their options
  // remain pending.
  const onVote = vi
    .fn<(pollId: string, optionId: string) => Promise<void>>(() => new Promise(() => {}))
    .mockResolvedValueOnce(); // before the second half
  await render(
    <PollBubble
      poll={{ ...poll, isMultiple }}
      messageId="1"
      currentUserId="me"
      isOutgoing={false}
      onVote={onVote}
      canClose={false}
      onClose={() => undefined}
      canDelete={false}
      onDelete={() => undefined}
    />,
  );
  // The first tap is answered at once, so the double-tap rule has to stop the second even when
  // nothing is pending any more.
  await yes.dblClick();
  // All three go through in a single choice. In a multiple choice the last one is dropped, as the
  // vote for the same option from two taps before is still open.
  for (const name of ['Нет', 'Да', 'Нет']) await page.getByRole('button', { name }).click();
  expect(onVote.mock.calls.map(([, optionId]) => optionId)).toEqual(votes);
});

test('a new poll that could not be sent keeps every word, and closes once it is sent', async () => {
  const onClose = vi.fn();
  const onSubmit = vi.fn<(sent: PollData) => Promise<void>>();
  // The first try fails and the second succeeds.
  onSubmit.mockRejectedValueOnce(new Failure('Нет подключения к серверу')).mockResolvedValueOnce();
  await render(<CreatePollModal onClose={onClose} onSubmit={onSubmit} />);

  // Only with the keyboard: Enter leads from field to field and adds the third one.
  await userEvent.keyboard('Едем?{Enter}Да{Enter}Нет{Enter}Не знаю');
  await page.getByRole('button', { name: 'Создать опрос' }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Нет подключения к серверу');
  await expect.element(page.getByLabelText('Вопрос')).toHaveValue('Едем?');
  await expect.element(page.getByLabelText('Вариант 3')).toHaveValue('Не знаю');
  // The failure has shown by now, so a wrong call to `onClose` would have been made already.
  expect(onClose).not.toHaveBeenCalled();

  await page.getByRole('button', { name: 'Создать опрос' }).click();
  // Closing follows only after the awaited send, so the test has to wait for it.
  await expect.poll(() => onClose).toHaveBeenCalledOnce();
  // The second try builds its poll anew from the form that was kept, with all three answers in
  // their order.
  expect(onSubmit.mock.lastCall?.[0].options.map((option) => option.text)).toEqual(['Да', 'Нет', 'Не знаю']);
});

test('a dialog that is closed while it waits calls the poll off', async () => {
  // The promise never settles, so the poll is surely still on its way when the dialog is closed.
  const onSubmit = vi.fn((_: PollData, signal: AbortSignal) => new Promise<void>(() => signal));
  await render(<CreatePollModal onClose={() => undefined} onSubmit={onSubmit} />);
  await userEvent.keyboard('Едем?{Enter}Да{Enter}Нет');
  await page.getByRole('button', { name: 'Создать опрос' }).click();
  await expect.poll(() => onSubmit).toHaveBeenCalled();
  await page.getByRole('button', { name: 'Закрыть' }).click();
  // The second argument of the call is the signal, which `close` must have aborted.
  expect(onSubmit.mock.lastCall?.[1].aborted).toBe(true);
});
