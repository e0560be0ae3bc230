/*
 * Starts a server whose database already holds two accounts, a room at key epoch 2 and a message
 * of epoch 1. A signed-in client reads the room, then loses its connection twice, and has to find
 * the same room after each reconnect.
 */
import { expect, it } from 'vitest';
import { signIn } from './testPerson';
import { startTestServer } from './testServer';

it('gives tests a server with a past, which they can cut off and start again', async () => {
  const server = await startTestServer({
    accounts: [{ username: 'anna', legacyV1Hash: 'oldest пароль', kdfVersion: 2 }, { username: 'boris' }],
    rooms: [
      {
        name: 'Старая',
        keyEpoch: 2,
        members: { anna: { encryptedCode: 'copy', encryptedKeyHistory: 'history' }, boris: {} },
        messages: [{ from: 'boris', text: 'long ago', keyEpoch: 1 }],
      },
    ],
  });
  const anna = await signIn(server, 'anna');
  const [room] = await anna.rooms();
  expect(room).toMatchObject({
    createdBy: server.ids.get('anna'),
    keyEpoch: 2,
    encryptedKeyHistory: 'history',
    lastMessage: { text: 'long ago', keyEpoch: 1 },
  });
  // The exact list also shows that the text lies in no other table and in no upload.
  expect(server.findTraces('long ago')).toEqual(['messages']);

  const reconnected = () => new Promise((resolve) => anna.socket.once('connect', () => resolve(true)));
  for (const interrupt of [() => server.dropConnections(anna.id), () => server.restart()]) {
    // Listening starts before the interruption, or a quick reconnect could pass unheard and leave
    // the test waiting.
    const back = reconnected();
    await interrupt();
    expect(await back).toBe(true);
    expect(await anna.rooms()).toEqual([room]);
  }
  anna.leave();
  await server.close();
});
