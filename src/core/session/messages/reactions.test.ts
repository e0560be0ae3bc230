import { expect, it } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { Reaction } from '../../../../protocol/records';
import { Unreachable } from '../../failure';
import { applyEvent } from '../events/applyEvent';
import type { SessionEvent } from '../events/sessionEvent';
import { compact } from '../layoutPolicy';
import type { SessionCore } from '../sessionContext';
import { looking, makeMessage, makeState, openGroup } from '../testing/testRecords';
import { createReactionActions } from './reactions';

const by = (...userIds: string[]): Reaction => ({ emoji: '👍', count: userIds.length, userIds });

it.each([
  { before: [], after: [by('anna')] },
  { before: [by('boris')], after: [by('boris', 'anna')] },
  { before: [by('boris', 'anna')], after: [by('boris')] },
  { before: [by('anna')], after: [] },
])('a tap turns $before into $after', ({ before, after }) => {
  const { toggleReaction: tap, shown } = openMessage(before);
  void tap('m1', '👍');
  expect(shown()).toEqual(after);
});

/** Anna looks at a message that Boris likes; the server answers when the test says so. */
function openMessage(reactions = [by('boris')]) {
  const store = createStore(() => makeState({ open: openGroup(makeMessage('m1', { reactions })) }));
  const answers: ((answer: object) => void)[] = [];
  const timeOut = () => answers[0]?.(Promise.reject(new Error('operation has timed out')));
  const channel = { timeout: () => ({ emitWithAck: () => new Promise((resolve) => answers.push(resolve)) }) };
  const core = {
    store,
    channel: { connected: () => channel },
    apply: async (event: SessionEvent) => store.setState(applyEvent(store.getState(), event, compact, looking).state),
  } as unknown as SessionCore;
  return {
    ...createReactionActions(core),
    answers,
    timeOut,
    shown: () => store.getState().open?.messages[0]?.reactions,
  };
}

it('shows a tap at once and takes it back when the server refuses', async () => {
  const { toggleReaction: tap, answers, shown } = openMessage();
  const tapped = tap('m1', '👍');
  expect(shown()).toEqual([by('boris', 'anna')]);
  answers[0]?.({ ok: false, error: 'Нельзя' });
  await expect(tapped).rejects.toThrow('Нельзя');
  await expect(tapped).rejects.not.toBeInstanceOf(Unreachable);
  expect(shown()).toEqual([by('boris')]);
});

it('takes a tap back when the server stays silent', async () => {
  const { toggleReaction: tap, timeOut, shown } = openMessage();
  const tapped = tap('m1', '👍');
  timeOut();
  await expect(tapped).rejects.toThrow('Не удалось поставить реакцию');
  await expect(tapped).rejects.toBeInstanceOf(Unreachable);
  expect(shown()).toEqual([by('boris')]);
});

it('keeps a tap that an event has confirmed, also without an acknowledgement', async () => {
  const { toggleReaction: tap, receiveReactions, timeOut, shown } = openMessage();
  const tapped = tap('m1', '👍');
  receiveReactions('m1', [by('boris', 'anna')]);
  timeOut();
  await tapped;
  expect(shown()).toEqual([by('boris', 'anna')]);
});

it('does not flicker when the answer to the first of two taps comes late', async () => {
  const { toggleReaction: tap, receiveReactions, answers, shown } = openMessage();
  const taps = [tap('m1', '👍'), tap('m1', '👍')];
  answers[0]?.({ ok: true, reactions: [by('boris', 'anna')] });
  await taps[0];
  expect(shown()).toEqual([by('boris')]);
  expect(receiveReactions('m1', [by('boris', 'anna')])).toEqual([by('boris')]);
  answers[1]?.({ ok: true, reactions: [by('boris')] });
  await taps[1];
  expect(shown()).toEqual([by('boris')]);
});
