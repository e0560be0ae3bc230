import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startTestServer, type TestServer } from '../../server/testing/testServer';
import { createChat } from '../../src/chat/chat';
import { befriend, type Person, register } from '../testing/session/person';

vi.mock('../../protocol/crypto/derive', async (load) =>
  (await import('../testing/session/quickKeys')).quicken(await load()),
);

let server: TestServer;
let anna: Person;
let boris: Person;
let roomId: string;

beforeAll(async () => {
  server = await startTestServer();
  [anna, boris] = await Promise.all([register(server, 'anna'), register(server, 'boris')]);
  await befriend(anna, boris);
  ({ id: roomId } = await anna.session.openDM(boris.id));
  // The room has to reach Boris before he can open it, and he needs it open for his texts to be
  // seen.
  await boris.findsRoom('anna');
  await boris.opens(roomId);
});

afterAll(async () => {
  anna?.close();
  boris?.close();
  await server?.close();
});

/** Anna's screen with this chat on it. */
async function openChat() {
  const saved: string[] = [];
  const notices: string[] = [];
  const saveFile = async (url: string, name: string) => {
    // Notes the content along with the name, so a test can tell whether the right file was saved.
    saved.push(`${name}: ${await (await fetch(url)).text()}`);
    return 'Загрузка начата';
  };
  const chat = createChat(anna.session, {
    saveFile,
    copyText: async () => true,
    showNotice: (text) => void notices.push(text),
  });
  const leave = chat.enter(roomId);
  const conversation = chat.conversation(roomId);
  // Until the list is ready, its messages can't be relied on.
  await expect.poll(() => conversation.list.store.getState().phase).toBe('ready');
  return { conversation, leave, saved, notices };
}

test('what is sent goes on when the chat is left, in its order', async () => {
  const { conversation, leave } = await openChat();
  const { transfers, composer, list } = conversation;
  transfers.stageAttachments([new File(['озеро'], 'озеро.txt'), new File(['лес'], 'лес.txt')]);
  composer.setText('Наш поход');
  composer.submitComposer();
  composer.setText('Смотри');
  composer.submitComposer();
  // Leaves at once, without waiting for the files or the text to arrive.
  leave();
  const files = () => boris.state.open?.messages.filter(({ type }) => type === 'file') ?? [];
  await boris.until('both files and the text', () => files().length === 2 && boris.texts().includes('Смотри'));
  // The text in the field goes with the first file, and the second one carries none.
  expect(files().map(({ fileName, text }) => [fileName, text])).toEqual([
    ['озеро.txt', 'Наш поход'],
    ['лес.txt', ''],
  ]);
  expect(list.store.getState().blocks).toEqual([]);
});

test('a text that found no connection goes once there is one', async () => {
  const { conversation, notices } = await openChat();
  const { composer } = conversation;
  anna.line.cut();
  await anna.until('the break', ({ connected }) => !connected);
  composer.setText('Слышно?');
  composer.submitComposer();
  await anna.until('the waiting text', ({ unsentCount }) => unsentCount === 1);
  // The field is empty and no notice has come up: a text without a connection is waiting, not
  // failed.
  expect([composer.store.getState().text, notices]).toEqual(['', []]);

  anna.line.mend();
  await boris.until('the text', () => boris.texts().includes('Слышно?'));
});

test('a file that was sent from here is saved as it was without a download, and its message is forwarded', async () => {
  const { conversation, saved, notices } = await openChat();
  const notebook = await anna.session.openSavedMessages();
  // Sent by the first test, from this same session.
  const file = conversation.list.store.getState().messages.find(({ fileName }) => fileName === 'лес.txt');
  if (!file) throw new Error('the file is gone');
  await conversation.attachments.downloadAttachment(file);
  expect(saved).toEqual(['лес.txt: лес']);

  await conversation.forward(file, [notebook]);
  expect(notices).toEqual(['Загрузка начата', `Переслано в «${notebook.displayName}»`]);
  // Forwarding leaves nothing among the uploads.
  expect(anna.session.uploads.getState()).toEqual([]);
  const { messages } = await anna.session.loadMessages(notebook.id);
  expect(messages.map(({ fileName, forwardedFrom }) => [fileName, forwardedFrom])).toEqual([['лес.txt', 'anna']]);
});
