import { expect, onTestFinished, test } from 'vitest';
import { startTestServer } from '../../server/testing/testServer';
import { befriend, type Person, register } from '../testing/session/person';
import { createPlainTransport } from '../testing/session/plainTransport';

const NEW = 'battery staple';
const PATIENCE = { timeout: 10_000 };

test('a chat, a group, a removal and a new password need none of the additions of our server', async () => {
  const server = await startTestServer();
  const transport = createPlainTransport();
  const people = await Promise.all(['anna', 'boris', 'vera'].map((name) => register(server, name, { transport })));
  onTestFinished(async () => {
    for (const person of people) person.close();
    await server.close();
  });
  const [anna, boris, vera] = people as [Person, Person, Person];
  await Promise.all([befriend(anna, boris), befriend(anna, vera)]);

  const chat = await anna.session.openDM(boris.id);
  await anna.session.sendText(chat.id, 'Наедине');
  await boris.opens((await boris.findsRoom('anna')).id);
  await boris.sees('Наедине');

  const { room } = await anna.session.createRoom('Поход', 'text', [boris.id, vera.id]);
  await anna.session.sendText(room.id, 'Раз');
  for (const member of [boris, vera]) {
    await member.opens((await member.findsRoom('Поход')).id);
    await member.sees('Раз');
  }
  // The invitations brought the key: nobody had to ask for it.
  expect(transport.requests.filter((path) => path.endsWith('/rekey'))).toEqual([]);

  // Such a server would let a late copy overwrite the next key.
  const copies = () => server.rows(`SELECT encryptedCode FROM members WHERE encryptedCode <> ''`);
  await expect.poll(copies, PATIENCE).toHaveLength(3);
  expect(await anna.session.kickMember(room.id, vera.id)).toEqual({ keyRotated: true });
  await vera.until('the end of the group', ({ rooms }) => rooms.length === 0);
  await anna.session.sendText(room.id, 'Два');
  await boris.sees('Раз', 'Два');
  await expect.poll(copies, PATIENCE).toHaveLength(2);

  const countSaves = () => transport.requests.filter((path) => path.endsWith('/save-encrypted-code')).length;
  const saves = countSaves();
  const returned = await boris.reload();
  people.push(returned);
  await returned.opens(room.id);
  await returned.sees('Раз', 'Два');

  await returned.session.changePassword('correct horse', NEW);
  expect(countSaves()).toBe(saves);
  const restored = await returned.reload();
  people.push(restored);
  const elsewhere = await boris.signInElsewhere({ password: NEW, transport });
  people.push(elsewhere);
  await elsewhere.session.sendText(room.id, 'Три');
  await elsewhere.session.sendText(chat.id, 'И потом');
  for (const device of [anna, restored, elsewhere]) {
    await device.opens(room.id);
    await device.sees('Раз', 'Два', 'Три');
    await device.opens(chat.id);
    await device.sees('Наедине', 'И потом');
  }
});
