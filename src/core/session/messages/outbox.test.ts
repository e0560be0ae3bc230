import { beforeEach, describe, expect, it, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { OutgoingMessage, WireMessage } from '../../../../protocol/records';
import { createMemoryStorage } from '../../native/testing/memoryStorage';
import { createDraftStore } from '../drafts';
import type { EventChannel } from '../environment';
import { compact, type LayoutPolicy, wide } from '../layoutPolicy';
import type { SessionCore } from '../sessionContext';
import { createManualClock } from '../testing/manualClock';
import { anna, makeState } from '../testing/testRecords';
import { createOutbox } from './outbox';

const typed = { text: 'Привет', replyTo: null };
const message: OutgoingMessage = { roomId: 'group', senderId: 'anna', type: 'text', text: 'sealed' };
const file: OutgoingMessage = { ...message, type: 'file', text: '', fileUrl: '/uploads/a' };

/** Anna's outbox, whose server answers when the test says so. */
function openOutbox(policy: LayoutPolicy = compact, storage = createMemoryStorage()) {
  const clock = createManualClock();
  const answers: { resolve(answer?: object): void; reject(error: Error): void }[] = [];
  const emitWithAck = vi.fn(() => new Promise((resolve, reject) => answers.push({ resolve, reject })));
  const channel = { emitWithAck } as unknown as EventChannel;
  const history: Partial<WireMessage>[] = [];
  const notices: string[] = [];
  const drafts = createDraftStore({ storage, draftKeepsReply: () => false });
  drafts.loadDrafts(anna.id);
  const core = {
    environment: { clock, storage, server: { apiFetch: async () => ({ messages: history, hasMore: false }) } },
    store: createStore(() => makeState()),
    channel: { connected: () => channel },
    getPolicy: () => policy,
    notice: (text: string) => notices.push(text),
  } as unknown as SessionCore;
  const outbox = createOutbox(core, drafts);
  outbox.load(anna.id);

  return {
    outbox,
    clock,
    history,
    notices,
    storage,
    emitWithAck,
    draft: () => drafts.store.getState().group?.text,
    type: (text: string) => drafts.setDraft('group', text, null),
    send: (what = message, text: typeof typed | null = typed, signal?: AbortSignal) =>
      outbox.send(channel, what, text, signal),
    /** Gives the server's answer to the latest message. */
    answer: async (reply?: object) => {
      answers.at(-1)?.resolve(reply);
      await Promise.resolve();
    },
    async breakConnection() {
      answers.at(-1)?.reject(new Error('socket has been disconnected'));
      await Promise.resolve();
      outbox.connectionLost();
    },
  };
}

let anna1: ReturnType<typeof openOutbox>;
beforeEach(() => {
  anna1 = openOutbox();
});

describe('the answer to a message', () => {
  it.each([
    { policy: compact, reply: { ok: true }, refused: null },
    { policy: compact, reply: {}, refused: 'Не удалось отправить сообщение' },
    { policy: compact, reply: { ok: false, error: 'Нельзя' }, refused: 'Нельзя' },
    { policy: wide, reply: {}, refused: null },
    { policy: wide, reply: { ok: false }, refused: 'Не удалось отправить сообщение' },
  ])('$reply gives $refused', async ({ policy, reply, refused }) => {
    const { send, answer, notices, draft } = openOutbox(policy);
    const sent = send().then(
      () => null,
      (error: Error) => error.message,
    );
    await answer(reply);
    expect(await sent).toBe(refused);
    // Whoever waited for the answer still has the text.
    expect([notices, draft()]).toEqual([[], undefined]);
  });

  it('counts as yes when it takes too long, and a late no gives the text back before what was typed since', async () => {
    const sent = anna1.send();
    anna1.clock.pass(compact.acknowledgementTimeoutMs);
    await sent;
    anna1.type('Как дела?');
    await anna1.answer({ ok: false, error: 'Нельзя' });
    expect(anna1.draft()).toBe('Привет\nКак дела?');
    expect(anna1.notices).toEqual(['Нельзя']);
  });
});

describe('cancelling', () => {
  it('keeps a message from leaving', async () => {
    await expect(anna1.send(file, null, AbortSignal.abort())).rejects.toThrow('Загрузка отменена');
    expect(anna1.emitWithAck).not.toHaveBeenCalled();
  });

  it.each([
    { layout: 'compact', policy: compact, outcome: 'sent', timesSent: 2 },
    { layout: 'wide', policy: wide, outcome: 'Операция отменена', timesSent: 1 },
  ])('in the $layout layout, a file that has left: $outcome', async ({ policy, outcome, timesSent }) => {
    const { send, breakConnection, clock, outbox, emitWithAck } = openOutbox(policy);
    const button = new AbortController();
    const sent = send(file, null, button.signal).then(
      () => 'sent',
      (error: Error) => error.message,
    );
    button.abort();
    await breakConnection();
    clock.pass(policy.acknowledgementTimeoutMs);
    expect(await sent).toBe(outcome);
    await outbox.settle();
    expect(emitWithAck).toHaveBeenCalledTimes(timesSent);
  });
});

describe('after the connection broke before the answer', () => {
  async function loseAnswer(what = message, text: typeof typed | null = typed) {
    const sent = anna1.send(what, text);
    await anna1.breakConnection();
    anna1.clock.pass(compact.acknowledgementTimeoutMs);
    await sent;
  }

  it('a message that stands in the room was sent', async () => {
    await loseAnswer();
    anna1.history.push({ text: 'sealed', createdAt: 2 });
    await anna1.outbox.settle();
    expect([anna1.draft(), anna1.notices]).toEqual([undefined, []]);
  });

  it('a text that never arrived returns to its draft, once', async () => {
    await loseAnswer();
    await anna1.outbox.settle();
    await anna1.outbox.settle();
    expect([anna1.draft(), anna1.notices]).toEqual(['Привет', ['Не удалось отправить сообщение']]);
  });

  it('a file that never arrived goes out again', async () => {
    await loseAnswer(file, null);
    await anna1.outbox.settle();
    expect(anna1.emitWithAck).toHaveBeenCalledTimes(2);
    expect([anna1.draft(), anna1.notices]).toEqual([undefined, []]);
  });

  it('the text is not lost with the page either', async () => {
    await loseAnswer();
    const next = openOutbox(compact, anna1.storage);
    await next.outbox.settle();
    expect(next.draft()).toBe('Привет');
    expect(next.storage.names()).toEqual(['qel_drafts_anna']);
  });
});

it('a text that waited for a connection when the page closed is a draft at the next start', async () => {
  anna1.outbox.hold('group', typed);
  void anna1.send({ ...message, text: 'sealed 2' }, { text: 'Как дела?', replyTo: null });
  expect(openOutbox(compact, anna1.storage).draft()).toBe('Привет');

  // The one whose fate is open outlives yet another start.
  const third = openOutbox(compact, anna1.storage);
  await third.outbox.settle();
  expect(third.draft()).toContain('Как дела?');
});

it('signing out leaves no text on the device', () => {
  anna1.outbox.hold('group', typed);
  anna1.outbox.erase();
  expect(anna1.storage.names()).toEqual([]);
});
