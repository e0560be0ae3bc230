/*
 * Drives the composer through a whole conversation with stubbed session calls, and checks what its
 * store shows, what the session was asked to do and which notices came up. Messages made by
 * `write` take their first argument as id, which is why the expected ids are Russian words. A
 * submit works in two steps: it clears the draft or marks the edit as saving at once, while the
 * answer, a text given back and the notices have to be awaited with `settle`. Draft and edit are
 * separate, so `cancelEdit` often serves to uncover the draft beneath.
 */
import { describe, expect, test, vi } from 'vitest';
import { Failure, Unreachable } from '../../core/failure';
import { compact, wide } from '../../core/session/layoutPolicy';
import type { SendMediaRequest, Session } from '../../core/session/session';
import { openConversation, write } from '../testing/testConversation';

const file = new File(['x'], 'план.pdf');

test('a text that could not be sent stands before what was typed meanwhile, also in a room that was left', async () => {
  const { conversation, leave, session, notices, settle } = openConversation({
    sendText: () => Promise.reject(new Failure('Нет подключения к серверу')),
  });
  const { composer } = conversation;
  composer.setReply(write('вопрос'));
  composer.setText(' ответ ');
  composer.submitComposer();
  expect(composer.store.getState()).toMatchObject({ text: '', replyTo: null });
  // The refusal is handled only after this synchronous stretch, so the draft already holds `ещё`
  // when `ответ`, trimmed on submit, is put in front of it.
  composer.setText('ещё');
  leave();
  await settle();
  expect(session.drafts.store.getState().room?.text).toBe('ответ\nещё');
  expect(notices).toEqual(['Нет подключения к серверу']);
});

test('an older text that comes back later stands before it', async () => {
  const { conversation, session, clock, settle } = openConversation({
    sendText: () => Promise.reject(new Failure('Нет подключения к серверу')),
  });
  const writtenAt = clock.now();
  clock.pass(1000);
  conversation.composer.setText('Как дела?');
  conversation.composer.submitComposer();
  await settle();
  // The time of writing decides the order, not the time of the return: this text is 1000 ms older
  // than the one that came back first.
  session.drafts.giveBack('room', 'Привет', null, writtenAt);
  expect(conversation.composer.store.getState().text).toBe('Привет\nКак дела?');
});

test('others see somebody typing until a pause, until the text is sent or cleared', () => {
  const said: string[] = [];
  const { conversation, clock } = openConversation({
    startTyping: () => void said.push('start'),
    stopTyping: () => void said.push('stop'),
    sendText: async () => undefined,
  });
  const { composer } = conversation;
  composer.setText('П');
  clock.pass(2000);
  composer.setText('Пр');
  clock.pass(2999);
  // The stop is due 3000 ms after the last change. The change at 2000 moved it to 5000, and the
  // clock stands at 4999.
  expect(said).toEqual(['start', 'start']);
  clock.pass(1);
  clock.pass(9000);
  // `splice(0)` empties the list while returning it, so the next check sees only what was said
  // since.
  expect(said.splice(0)).toEqual(['start', 'start', 'stop']);
  composer.setText('П');
  composer.setText('');
  expect(said.splice(0)).toEqual(['start', 'stop']);
  composer.setText('Привет');
  composer.submitComposer();
  clock.pass(9000);
  expect(said).toEqual(['start', 'stop']);
});

describe('an edit', () => {
  test.each([
    { layout: 'wide', policy: wide, times: 1 },
    { layout: 'compact', policy: compact, times: 0 },
  ])('in the $layout layout is announced as typing $times times', ({ policy, times }) => {
    const startTyping = vi.fn();
    const { composer } = openConversation({ startTyping }, { policy }).conversation;
    composer.startEdit(write('Привет'));
    composer.setText('Привет!');
    // `setText` passes the text of an edit to the typing notice only where the policy sets
    // `editCountsAsTyping`.
    expect(startTyping).toHaveBeenCalledTimes(times);
  });

  test('ends unsaved when nothing changed, and keeps the draft', async () => {
    const editMessage = vi.fn<Session['editMessage']>(async () => null);
    const { conversation, notices, settle } = openConversation({ editMessage });
    const { composer } = conversation;
    composer.setText('черновик');
    composer.startEdit(write('Привет'));
    // Texts are compared trimmed, so the added space is no change and the edit ends without a
    // request.
    composer.setText('Привет ');
    composer.submitComposer();
    expect(composer.store.getState()).toMatchObject({ edited: null, text: 'черновик' });
    expect(editMessage).not.toHaveBeenCalled();

    composer.startEdit(write('Привет'));
    composer.setText('Пока');
    composer.submitComposer();
    // The first submit marks the edit as saving before it waits for the answer; this one finds the
    // mark and returns. Without the mark the call would be recorded twice.
    composer.submitComposer();
    await settle();
    expect(editMessage.mock.calls).toEqual([['room', 'Привет', 'Пока', false]]);
    expect(notices).toEqual(['Сообщение изменено']);
  });

  test('stays open when the server refuses it', async () => {
    const refuse = () => Promise.reject(new Failure('Слишком поздно'));
    const { conversation, notices, settle } = openConversation({ editMessage: refuse });
    conversation.composer.startEdit(write('Привет'));
    conversation.composer.setText('Пока');
    conversation.composer.submitComposer();
    await settle();
    // A refusal only removes the mark of the pending request, so the edit can be submitted again
    // with the same text.
    expect(conversation.composer.store.getState()).toMatchObject({ text: 'Пока', isSaving: false, canSubmit: true });
    expect(notices).toEqual(['Слишком поздно']);
  });

  test.each([
    [new Unreachable('Нет связи'), 'Ошибка соединения при редактировании сообщения'],
    [new Error('HTTP 500'), 'Не удалось отредактировать сообщение'],
  ])('in the wide layout tells a silent server from a refusal: %s', async (error, notice) => {
    const editMessage = () => Promise.reject(error);
    const { conversation, notices, settle } = openConversation({ editMessage }, { policy: wide });
    conversation.composer.startEdit(write('Привет'));
    conversation.composer.setText('Пока');
    conversation.composer.submitComposer();
    await settle();
    // The notice here is a fixed wording for each kind of error; the error's own message does not
    // appear.
    expect(notices).toEqual([notice]);
  });

  test.each([
    ['saved', async () => null],
    ['refused', () => Promise.reject(new Failure('Нет связи'))],
  ])('that is %s keeps what was typed meanwhile, and can be saved again', async (_, answer) => {
    const editMessage = vi.fn<Session['editMessage']>(answer);
    const { conversation, settle } = openConversation({ editMessage });
    const { composer } = conversation;
    composer.startEdit(write('Привет'));
    composer.setText('Пока');
    composer.submitComposer();
    // Typed while `Пока` is pending. Once that is saved, the edit goes on with `Пока` as its
    // original, so `Пока!` still counts as unsaved.
    composer.setText('Пока!');
    await settle();
    expect(composer.store.getState()).toMatchObject({ text: 'Пока!', isSaving: false, canSubmit: true });
    composer.submitComposer();
    expect(editMessage).toHaveBeenLastCalledWith('room', 'Привет', 'Пока!', false);
  });

  test('goes on when the reply is cancelled', () => {
    const { composer } = openConversation().conversation;
    composer.startEdit(write('Привет'));
    composer.setReply(write('вопрос'), { keepsEdit: true });
    // Null takes the reply out of the draft and returns before the edit is touched.
    composer.setReply(null);
    expect(composer.store.getState()).toMatchObject({ edited: { id: 'Привет' }, replyTo: null });
  });

  test('goes on when a message is swiped for a reply', () => {
    const { composer } = openConversation().conversation;
    composer.startEdit(write('Привет'));
    composer.setText('Пока');
    composer.setReply(write('вопрос'), { keepsEdit: true });
    expect(composer.store.getState()).toMatchObject({ text: 'Пока', edited: { id: 'Привет' } });
    // The swiped reply is stored in the draft beneath the edit, so it outlasts the edit.
    composer.cancelEdit();
    expect(composer.store.getState().replyTo?.id).toBe('вопрос');
  });

  // Without `keepsEdit` the outcome depends on the policy, the draft and whether the text was
  // changed. In the wide layout an empty draft takes over `Пока` and the edit ends. With a draft
  // in the way, or in the compact layout, a changed text keeps the edit open, while an unchanged
  // one lets it end and shows the draft.
  test.each([
    ['wide, no draft', wide, '', 'Пока', { text: 'Пока', edited: null }],
    ['wide, a draft', wide, 'черновик', 'Пока', { text: 'Пока', edited: { id: 'Привет' } }],
    ['wide, nothing changed', wide, 'черновик', 'Привет', { text: 'черновик', edited: null }],
    ['compact', undefined, '', 'Пока', { text: 'Пока', edited: { id: 'Привет' } }],
    ['compact, nothing changed', undefined, '', 'Привет', { text: '', edited: null }],
  ])('loses no text to a reply: %s', (_, policy, draft, typed, expected) => {
    const { composer } = openConversation({}, { policy }).conversation;
    composer.setText(draft);
    composer.startEdit(write('Привет'));
    composer.setText(typed);
    composer.setReply(write('вопрос'));
    expect(composer.store.getState()).toMatchObject({ ...expected, replyTo: { id: 'вопрос' } });
    composer.cancelEdit();
    // The reply must not have overwritten the draft. With an empty one this would not hold, as the
    // field may now show the moved `Пока`.
    if (draft) expect(composer.store.getState().text).toBe(draft);
  });

  // Leaving ends only an unchanged edit. The other two events end it in both cases and put a
  // changed text before the draft, so `Пока` and `черновик` become two lines; an unchanged
  // `Привет` adds nothing.
  test.each([
    ['leaving the room', 'Привет', { edited: null, text: 'черновик' }],
    // Whoever is called away goes on where they were.
    ['leaving the room', 'Пока', { edited: { id: 'Привет' }, text: 'Пока' }],
    ['the deletion of its message', 'Привет', { edited: null, text: 'черновик' }],
    ['the deletion of its message', 'Пока', { edited: null, text: 'Пока\nчерновик' }],
    ['the edit of another one', 'Привет', { edited: null, text: 'черновик' }],
    ['the edit of another one', 'Пока', { edited: null, text: 'Пока\nчерновик' }],
  ])('ends with %s, but "%s" is not lost', async (event, typed, expected) => {
    const { conversation, leave, show, settle } = openConversation();
    const { composer } = conversation;
    show([write('Привет'), write('другое')]);
    composer.setText('черновик');
    composer.startEdit(write('Привет'));
    composer.setText(typed);
    if (event === 'leaving the room') leave();
    else if (event === 'the deletion of its message') show([write('другое')]);
    else {
      composer.startEdit(write('другое'));
      // Uncovers the draft, which received the text of the first edit when the second began.
      composer.cancelEdit();
    }
    await settle();
    expect(composer.store.getState()).toMatchObject(expected);
  });

  // After leaving, the pending edit is still the current one, so the failure just makes it
  // submittable again. If another edit has replaced it, the failure hands `Пока` to the draft
  // instead.
  test.each([
    ['the room was left', 'is still there on return', { text: 'Пока', edited: { id: 'Привет' }, canSubmit: true }],
    ['another one was begun', 'leaves its text in the draft', { text: 'Пока', edited: null }],
  ])('that fails after %s %s', async (event, _, expected) => {
    let refuse = () => {};
    const editMessage = () =>
      new Promise<never>((_, reject) => {
        // Holds the rejection back until the test calls it, so that the failure comes after the
        // event.
        refuse = () => reject(new Failure('Нет связи'));
      });
    const { conversation, leave, settle } = openConversation({ editMessage });
    const { composer } = conversation;
    composer.startEdit(write('Привет'));
    composer.setText('Пока');
    composer.submitComposer();
    if (event === 'the room was left') leave();
    else composer.startEdit(write('другое'));
    await settle();
    refuse();
    await settle();
    if (event !== 'the room was left') composer.cancelEdit();
    expect(composer.store.getState()).toMatchObject(expected);
  });

  test('goes on when only the page with its message is not loaded any more', () => {
    const { conversation, session, show } = openConversation();
    const { composer } = conversation;
    show([write('Привет')]);
    composer.startEdit(write('Привет'));
    const { open } = session.store.getState();
    const newest = { messages: [write('позже', { createdAt: 2000 })], hasMore: true };
    // The oldest loaded message is from 2000 and there are more pages, so the edited one may
    // simply lie further back. Its absence means deletion only when `hasMore` is false or
    // something older than it is loaded.
    session.store.setState({ open: open && { ...open, ...newest } });
    expect(composer.store.getState().edited).toMatchObject({ id: 'Привет' });
  });

  test('keeps its text when it is started again', () => {
    const { composer } = openConversation().conversation;
    composer.startEdit(write('Привет'));
    composer.setText('Пока');
    // The same id only asks for the focus; a fresh edit would reset the field to `Привет`.
    composer.startEdit(write('Привет'));
    expect(composer.store.getState().text).toBe('Пока');
  });

  test('keeps the draft and its reply from files that are sent meanwhile', async () => {
    const uploadFile = vi.fn(async (_: string, request: SendMediaRequest) => request);
    // The wide policy matters: where `draftKeepsReply` is off, `startEdit` drops the draft's
    // reply, and there would be none to find at the end.
    const { conversation, settle } = openConversation({ uploadFile }, { policy: wide });
    const { composer, transfers } = conversation;
    composer.setText('черновик');
    composer.setReply(write('вопрос'));
    composer.startEdit(write('Привет'));
    transfers.stageAttachments([file]);
    transfers.sendStagedAttachments();
    await settle();
    expect(uploadFile.mock.calls[0]?.[1]).toMatchObject({ caption: '', replyTo: undefined });
    composer.cancelEdit();
    expect(composer.store.getState()).toMatchObject({ text: 'черновик', replyTo: { id: 'вопрос' } });
  });

  test('may empty a caption, but not a text', () => {
    const { composer } = openConversation().conversation;
    const canClear = (type: 'text' | 'file') => {
      // The ids differ, `text` and `file`. With the same id the second start would just go on with
      // the first edit.
      composer.startEdit(write(type, { type, text: 'Закат' }));
      composer.setText('');
      return composer.store.getState().canSubmit;
    };
    expect([canClear('text'), canClear('file')]).toEqual([false, true]);
  });
});

test.each([
  ['compact', undefined],
  ['wide', wide],
])('what is written beside staged files is the caption of the first in the %s layout', async (_, policy) => {
  const uploadFile = vi.fn(async (_: string, request: SendMediaRequest) => request);
  const { conversation, settle } = openConversation({ uploadFile }, { policy });
  const { composer, transfers } = conversation;
  composer.setText('Смотри');
  transfers.stageAttachments([file, file]);
  expect(composer.store.getState()).toMatchObject({ text: 'Смотри', filesToSend: 2 });
  composer.submitComposer();
  await settle();
  // The request is the second argument of each call. Only the first upload carries the text, so it
  // isn't repeated under the second.
  expect(uploadFile.mock.calls.map(([, { caption }]) => caption)).toEqual(['Смотри', undefined]);
  expect(composer.store.getState()).toMatchObject({ text: '', filesToSend: 0, canSubmit: false });
});

test('files that are put away leave the text, and a photo edited during an edit leaves the draft', () => {
  const { composer, transfers } = openConversation().conversation;
  composer.setText('Смотри');
  transfers.stageAttachments([file]);
  composer.startEdit(write('Привет'));
  // An edit covers the draft at this point, so the caption `Озеро` joins the draft, before
  // `Смотри`, and not the message being edited.
  transfers.replaceStagedPhoto(transfers.store.getState().staged[0]?.id ?? '', file, 'Озеро', '');
  composer.cancelEdit();
  transfers.clearStagedAttachments();
  expect(composer.store.getState().text).toBe('Озеро\nСмотри');
});

test('a reply is kept with its draft only where the layout says so', async () => {
  for (const policy of [undefined, wide]) {
    const { conversation, leave, settle } = openConversation({}, { policy });
    conversation.composer.setText('Да');
    conversation.composer.setReply(write('вопрос'));
    leave();
    await settle();
    const { text, replyTo } = conversation.composer.store.getState();
    // The text stays in both cases; `leave` clears only the reply, where `draftKeepsReply` is off.
    expect([text, replyTo?.id]).toEqual(['Да', policy ? 'вопрос' : undefined]);
  }
});
