/*
 * Checks that unfinished work in the dialogs outlives the screen. `openRoom` mounts the dialogs
 * around one conversation and can unmount and mount them again, so whatever is found on return
 * must have been kept by the conversation and not by a component. The cases cover a poll being
 * written or sent, a recording, a photo being edited, and a failed text that meets a new caption.
 */
import { describe, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Failure } from '../../../core/failure';
import type { SendMediaRequest, Session } from '../../../core/session/session';
import { formatSize } from '../../../widgets/format/size';
import { samplePhoto } from '../../../widgets/testing/samplePhoto';
import type { Conversation } from '../../conversation';
import { type Operations, openConversation } from '../../testing/testConversation';
import { PollDialog, RecorderDialog } from './dialogs';
import { StagedFiles } from './StagedFiles';

/**
 * Exact, because a name would otherwise also match buttons that merely contain it.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const question = page.getByLabelText('Вопрос');

const LOOK = {
  direction: 'row',
  buttonSize: 'small',
  formatSize,
  editPhotoMarker: 'data-qel-edit-pending-photo',
} as const;

const Dialogs = ({ conversation }: { conversation: Conversation }) => (
  <>
    <StagedFiles conversation={conversation} look={LOOK} />
    <PollDialog conversation={conversation} />
    <RecorderDialog conversation={conversation} />
  </>
);

/** A room whose screen can be left, as after a click on a notification, and opened again. */
async function openRoom(operations: Operations = {}) {
  const opened = openConversation(operations);
  const { chat, conversation } = opened;
  let screen = await render(<Dialogs conversation={conversation} />);
  return {
    ...opened,
    // The order matters: the components unmount first and can hand over their work, then the room
    // is left, and only then does the test wait for what that set going.
    async goAway() {
      await screen.unmount();
      opened.leave();
      await opened.settle();
    },
    async comeBack() {
      // Enters the same room and mounts the same conversation object, now with fresh components.
      chat.enter(conversation.roomId);
      screen = await render(<Dialogs conversation={conversation} />);
    },
  };
}

describe('whoever is called away finds on return', () => {
  test('a half-written poll, but no empty one', async () => {
    const { chat, conversation, goAway, comeBack } = await openRoom();
    conversation.dialogs.openPoll();
    await expect.element(question).toBeVisible();
    await goAway();
    // An open but untouched form doesn't count as unsent work, and it isn't open on return either.
    expect(chat.hasUnsentWork()).toBe(false);
    await comeBack();
    expect(question.query()).toBeNull();

    conversation.dialogs.openPoll();
    await userEvent.type(question, 'Едем?');
    await goAway();
    expect(chat.hasUnsentWork()).toBe(true);
    await comeBack();
    await expect.element(question).toHaveValue('Едем?');
    // Closing by hand is different from being called away: it discards the draft, so the next form
    // starts empty.
    await button('Закрыть').click();
    conversation.dialogs.openPoll();
    await expect.element(question).toHaveValue('');
  });

  test.each([
    ['no poll that was sent meanwhile', () => undefined, 0],
    ['a poll that could not be sent', () => Promise.reject(new Failure('Нет связи')), 1],
  ])('%s', async (_, answer, dialogs) => {
    // Lets the test decide when sending ends. The promise is first resolved by `finish`, and
    // `answer` then makes it succeed or reject.
    let finish = () => {};
    const sendText = vi.fn<Session['sendText']>(() => new Promise<void>((resolve) => (finish = resolve)).then(answer));
    const { conversation, settle, goAway, comeBack } = await openRoom({ sendText });
    conversation.dialogs.openPoll();
    // Enter moves on from the question to the options, which gives a poll with two of them.
    await userEvent.type(question, 'Едем?{Enter}Да{Enter}Нет');
    await button('Создать опрос').click();
    await goAway();
    await comeBack();
    // The poll is still on its way, so the reopened form shows it but doesn't let it be changed.
    await expect.element(question).toHaveAttribute('readonly');
    finish();
    await settle();
    // `dialogs` is the number of question fields left: 0 once the poll is sent, 1 if it failed and
    // the form stays.
    await expect.poll(() => question.elements().length).toBe(dialogs);
    // Leaving and returning must not send the poll a second time.
    expect(sendText).toHaveBeenCalledOnce();
  });

  test('a recording, ended and with the microphone off', async () => {
    // Spies without replacing, so a real stream is opened and can be inspected later.
    const microphone = vi.spyOn(navigator.mediaDevices, 'getUserMedia');
    const uploadFile = vi.fn(async (_: string, request: SendMediaRequest) => request);
    const { conversation, goAway, comeBack } = await openRoom({ uploadFile });
    conversation.dialogs.openRecorder('voice');
    await button('Начать запись').click();
    // The lookahead rejects 0:00, so the test goes on only after at least one second, such as 0:01
    // / 1:00.
    await expect.element(page.getByText(/0:(?!00)\d\d \/ 1:00/)).toBeVisible();
    await goAway();
    // The spy recorded the promise that `getUserMedia` returned, hence the await.
    const stream = await microphone.mock.results[0]?.value;
    expect(stream.getTracks()).toMatchObject([{ readyState: 'ended' }]);

    await comeBack();
    await expect.element(page.getByText(/^Длительность: 0:(?!00)\d\d/)).toBeVisible();
    await button('Отправить').click();
    await expect.poll(() => uploadFile).toHaveBeenCalledOnce();
    // More than a thousand bytes shows that the file holds recorded data and not just an empty
    // shell.
    expect(uploadFile.mock.calls[0]?.[1].file.size).toBeGreaterThan(1000);
    // Coming back shows the finished recording and must not open the microphone again.
    expect(microphone).toHaveBeenCalledOnce();
    microphone.mockRestore();
  });

  test('the changes of a photo and its caption', async () => {
    const { conversation, goAway, comeBack } = await openRoom();
    conversation.transfers.stageAttachments([await samplePhoto(60, 40)]);
    await button('Редактировать фото').click();
    await button('Повернуть вправо').click();
    await userEvent.type(page.getByPlaceholder('Добавить подпись...'), 'Озеро');
    await goAway();
    await comeBack();
    // The enabled button stands for the kept rotation, the field below for the kept caption.
    await expect.element(button('Отменить')).toBeEnabled();
    await expect.element(page.getByPlaceholder('Добавить подпись...')).toHaveValue('Озеро');
  });
});

test('a text that could not be sent, and comes back while a photo is edited, stays beside its caption', async () => {
  // Replaced when the text is sent; calling it later makes that sending fail.
  let fail = (_: Error) => {};
  const sendText = () => new Promise<void>((_, reject) => (fail = reject));
  const { conversation, settle } = await openRoom({ sendText });
  const { composer, transfers } = conversation;
  composer.setText('Едем?');
  composer.submitComposer();
  transfers.stageAttachments([await samplePhoto(60, 40)]);
  // The text has already left the field, so the editor opens with an empty caption.
  await button('Редактировать фото').click();
  await userEvent.type(page.getByPlaceholder('Добавить подпись...'), 'Озеро');
  // The text returns to the composer's field while the editor is still open.
  fail(new Failure('Нет связи'));
  await settle();
  await button('Отправить').click();
  // Confirming the photo puts its caption on a new line after the returned text; neither
  // overwrites the other.
  await expect.poll(() => composer.store.getState().text).toBe('Едем?\nОзеро');
});
