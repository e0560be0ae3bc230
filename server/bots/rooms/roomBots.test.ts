import { describe, expect, it } from 'vitest';
import type { RoomBot } from '../../../protocol/bots/roomBot';
import { encryptFileBlob } from '../../../protocol/crypto/containers';
import { deriveGroupRoomKey } from '../../../protocol/crypto/derive';
import { deriveSharedKey, inviteContext } from '../../../protocol/crypto/keyPair';
import { decryptString, encryptString } from '../../../protocol/crypto/texts';
import type { WireMessage } from '../../../protocol/records';
import { Vault } from '../../base/vault';
import { wavHeader } from '../../media/party/demoTrack';
import { call, makeGroup, PUBLIC_KEY, register, verifiers } from '../../testing/testPerson';
import type { TestServerOptions } from '../../testing/testServer';
import { eventually, payloadsOf, startBotWorld } from '../testing/botWorld';

const SECRET = 'secret-of-the-group';

/** Anna has added the bot Макс to her group, and handed it the secret. */
async function startGroup(options?: TestServerOptions) {
  const world = await startBotWorld(options);
  const { anna, annaKeys, boris, roomId } = world;
  const room = `/api/rooms/${roomId}`;
  const roomKey = await deriveGroupRoomKey(SECRET);
  const created = await anna.post(`${room}/bots`, { name: 'Макс', traits: 'ворчливый' });
  const bot: RoomBot = created.bot;
  const path = `${room}/bots/${bot.id}`;
  // Encrypts as an inviting client does, with a key shared between Anna's private key and the
  // bot's public one and bound to this room. The second parameter allows for another bot.
  const wrap = async (secret: string, to = bot) =>
    encryptString(await deriveSharedKey(annaKeys.privateKeyJwk, to.publicKeyJwk, inviteContext(roomId)), secret);
  // Until this call the bot has no key and reads nothing. A new room is at epoch 1.
  await anna.post(`${path}/key`, { encryptedCodeForTarget: await wrap(SECRET), keyEpoch: 1 });

  // Asked as Boris, an ordinary member. Bots come in the order of creation, so the first is Макс.
  const shown = async (): Promise<RoomBot> => (await boris.get(`${room}/bots`)).bots[0];
  const answers = (): WireMessage[] => payloadsOf(boris, 'message:new').filter((message) => message.senderIsBot);
  async function write(text: string, more: object = {}): Promise<WireMessage> {
    await boris.send(roomId, await encryptString(roomKey, text), more);
    // Gives the message as the server sent it out, with the id that quotes, edits and deletions
    // need.
    return payloadsOf(boris, 'message:new').findLast((message) => message.senderId === boris.id);
  }
  return {
    ...world,
    room,
    roomKey,
    created,
    bot,
    path,
    wrap,
    shown,
    write,
    // The bot's own answers count as well, so one question and its answer make two.
    remembers: (count: number) => eventually(async () => (await shown()).totalObserved).toBe(count),
    // The number is the total since the start of the test, so answer(2) waits for the second
    // answer in all, and an extra one would fail it.
    async answer(number = 1): Promise<WireMessage> {
      await eventually(() => answers().length).toBe(number);
      return answers()[number - 1] as WireMessage;
    },
    // Moves the room to epoch 2. The bot is left without a usable secret until it is handed a new
    // one.
    rotate: (memberInvites: object[] = []) =>
      anna.post(`${room}/rotate-key`, { newKeyEpoch: 2, callerEncryptedCode: 'new copy', memberInvites }),
  };
}

type Group = Awaited<ReturnType<typeof startGroup>>;

describe('taking part', () => {
  it('answers its name, encrypted, and leaves nothing readable in the data folder', async () => {
    const { server, provider, boris, bot, created, roomKey, write, answer, remembers } = await startGroup();
    expect(created).toMatchObject({ bot: { hasRoomKey: false, enabled: true }, botUser: { id: bot.id, isBot: true } });
    // Doesn't address the bot, so it is remembered without being answered.
    await write('Код от сейфа: ромашка');
    await remembers(1);
    // Listens before the restart, or the new connection could be missed.
    const reconnected = new Promise<void>((resolve) => boris.socket.once('connect', resolve));
    // From here on the bot can rely only on what is stored, so the answer below shows that its
    // secret and memory outlast the process.
    await server.restart();
    await reconnected;
    await write('Макс, какой код?');

    const message = await answer();
    expect(message).toMatchObject({ type: 'text', senderId: bot.id, senderDisplayName: 'Макс', keyEpoch: 1 });
    expect(message.text).toMatch(/^e2ee:v1:/);
    expect(await decryptString(roomKey, message.text)).toBe(provider.answer);
    // One request in all: the first message caused none. The trait has to stand before the
    // remembered line, and the s flag lets the pattern cross line breaks.
    expect(provider.asked('chat').map(({ text }) => text)).toEqual([
      expect.stringMatching(/ворчливый.*Борис: Код от сейфа: ромашка/s),
    ]);
    const typing = payloadsOf(boris, 'typing:update');
    // The indicator begins before the model is asked and is ended even when the work fails.
    expect([typing[0], typing.at(-1)]).toMatchObject([{ userId: bot.id, isTyping: true }, { isTyping: false }]);

    // Two messages by Boris and the bot's answer.
    await remembers(3);
    const [row] = server.rows<{ sealedPrivateKey: string }>('SELECT sealedPrivateKey FROM roomBots');
    // Opened with a vault on the same data folder. In a JWK, d is the private part of the key.
    const privateKey = JSON.parse(new Vault(server.dataFolder).open(row?.sealedPrivateKey ?? '') ?? '').d;
    // A message, the answer, the group's secret and the bot's private key: none may stand in the
    // files as plain text.
    for (const text of ['ромашка', 'Я на связи', SECRET, privateKey]) expect(server.findRawTraces(text)).toEqual([]);
  });

  it('answers its username, a quote of its message, and its name in a voice note', async () => {
    const { provider, boris, bot, roomId, roomKey, write, answer } = await startGroup();
    await write(`@${bot.username} привет`);
    // The text names nobody. The bot is addressed only because the quoted id belongs to a message
    // it sent.
    await write('А ещё?', { replyTo: JSON.stringify({ id: (await answer()).id }) });
    await answer(2);

    // What the provider will claim to have heard; the name in it is what addresses the bot.
    provider.heard = 'Макс, слышишь?';
    // A header alone is enough for the bytes to be recognised as sound.
    const sound = wavHeader(0);
    const upload = new FormData();
    upload.set('file', await encryptFileBlob(roomKey, new Uint8Array(sound).buffer));
    const { fileUrl } = await boris.post('/api/upload', upload);
    await boris.send(roomId, '', { type: 'voice', fileUrl });
    await answer(3);
    // The provider gets the decrypted bytes, unchanged.
    expect(provider.asked('transcription')[0]?.file?.bytes).toEqual(sound);
  });

  it('speaks up unasked by its initiative, at most once a minute', async () => {
    let time = Date.now();
    // A draw of 0.2 is below the share for a high initiative, 0.25, but not below 0.1 or 0.03. So
    // the bot is silent at first and speaks once its initiative is raised. The clock stands still
    // unless the test moves it.
    const { anna, provider, path, write, answer, remembers } = await startGroup({ random: () => 0.2, now: () => time });
    await write('Раз');
    await remembers(1);
    await anna.call('PATCH', path, { initiative: 'high' });
    await write('Два');
    await answer();
    await write('Три');
    // Three messages and one answer. The third got none, since no time had passed since the last
    // answer.
    await remembers(4);
    // Exactly the length of the pause, which is already enough.
    time += 60_000;
    await write('Четыре');
    await answer(2);
    // The third line from the end is the newest of the talk, so this shows which messages made the
    // bot speak.
    expect(provider.asked('chat').map(({ text }) => text.split('\n').at(-3))).toEqual(['Борис: Два', 'Борис: Четыре']);
  });

  it('answers what came while it was thinking together, knowing its first answer', async () => {
    const { provider, write, answer, remembers } = await startGroup();
    // Some models sign with the bot's name. The signature is cut off before the answer is stored,
    // so the prompt below shows the name once, as the speaker.
    provider.answer = 'Макс: Минутку';
    // Holds back the provider's replies, so the later messages arrive while the first answer is
    // still under way.
    const release = provider.hold();
    for (const [index, text] of ['Макс, раз', 'Макс, два', 'Макс, три'].entries()) {
      await write(text);
      // Waits for each message to be read before the next one, which fixes their order in the
      // queue. No answer is counted yet.
      await remembers(index + 1);
    }
    release();
    await answer(2);
    // The second prompt already has the first answer in its talk, because the bot remembers it
    // right when sending. Its task quotes only the two messages that came meanwhile.
    expect(provider.asked('chat')[1]?.text).toMatch(/три\nМакс: Минутку\n.*это:\nБорис: Макс, два\nБорис: Макс, три$/s);
  });

  it('never answers a bot', async () => {
    const { anna, provider, room, wrap, write, answer } = await startGroup();
    // Without this, a second bot in the group would be refused, as the test of managing shows.
    await anna.post('/api/dev/activate', { code: 'code' });
    const { bot } = await anna.post(`${room}/bots`, { name: 'Ева' });
    await anna.post(`${room}/bots/${bot.id}/key`, { encryptedCodeForTarget: await wrap(SECRET, bot) });
    // Every answer now calls Ева by name, so she would reply if bots answered each other.
    provider.answer = 'Ева, скажи ты';
    await write('Макс?');
    // Ева has read both the question and the answer of Макс, so she has had her chance to reply.
    await eventually(async () => (await anna.get(`${room}/bots`)).bots[1].totalObserved).toBe(2);
    await write('Макс!');
    expect((await answer(2)).senderDisplayName).toBe('Макс');
    // One request for each question by Boris and none for Ева.
    expect(provider.asked('chat')).toHaveLength(2);
  });

  it('reads nothing while paused, and forgets what is deleted or edited', async () => {
    const { anna, boris, provider, path, roomKey, write, answer, remembers } = await startGroup();
    const [deleted, edited] = [await write('Удалённое'), await write('Прежнее')];
    await remembers(2);
    await boris.call('PATCH', `/api/messages/${edited.id}`, { text: await encryptString(roomKey, 'Новое') });
    // Still two: the earlier text is forgotten and the new one remembered in its place.
    await remembers(2);
    await anna.call('PATCH', path, { enabled: false });
    // Names the bot, yet is neither answered nor read later when the pause ends.
    await write('Макс, во время паузы');
    await boris.call('DELETE', `/api/messages/${deleted.id}`);
    await anna.call('PATCH', path, { enabled: true });
    await write('Макс?');
    await answer();
    // The whole talk: without the deleted message, with the edited one in its new form, and
    // without the one from the pause.
    expect(provider.asked('chat')[0]?.text).toContain('Разговор:\nБорис: Новое\nБорис: Макс?\n');
  });

  it('remembers 200 messages and their topic, until its memory is cleared', async () => {
    const { server, anna, provider, path, write, shown, answer, remembers } = await startGroup();
    provider.answer = 'Счёт до двухсот';
    // With the question and the answer this makes 205 lines, five more than are kept.
    for (let number = 1; number <= 203; number += 1) await write(`Число ${number}`);
    await write('Макс?');
    await answer();
    await remembers(200);
    await eventually(async () => (await shown()).currentTopic).toBe('Счёт до двухсот');
    // The first request is for a topic, not an answer: the tenth message sets it off, long before
    // anybody addresses the bot.
    expect(provider.asked('chat')[0]?.body.model).toBe(provider.settings.summaryModel);
    expect(server.findRawTraces('Счёт до двухсот')).toEqual([]);
    const { bot } = await anna.post(`${path}/clear-memory`);
    // The response already shows the memory empty and the topic gone.
    expect([bot.totalObserved, bot.currentTopic]).toEqual([0, undefined]);
  });

  // Each change makes the bot differ from the row its answer began with: another generation,
  // another key epoch, or no row at all.
  it.each<[string, (group: Group) => Promise<unknown>]>([
    ['a pause', ({ anna, path }) => anna.call('PATCH', path, { enabled: false })],
    ['a cleared memory', ({ anna, path }) => anna.post(`${path}/clear-memory`)],
    ['a new key', ({ rotate }) => rotate()],
    ['its deletion', ({ anna, path }) => anna.call('DELETE', path)],
  ])('an answer under way is dropped after %s', async (_, change) => {
    const group = await startGroup();
    const { provider, boris, room, write } = group;
    const release = provider.hold();
    await write('Макс?');
    // The change has to come after the request has begun, or there would be no answer to drop.
    await eventually(() => provider.asked('chat').length).toBe(1);
    await change(group);
    release();
    // The indicator ends when the work does. Only then does a missing answer prove anything.
    await eventually(() => payloadsOf(boris, 'typing:update').at(-1).isTyping).toBe(false);
    // Just the question by Boris.
    expect((await boris.get(`${room}/messages`)).messages).toHaveLength(1);
  });

  it('a failure quotes nothing of the talk, and the next question is answered', async () => {
    const { provider, write, answer, status } = await startGroup();
    provider.failure = 'refusing';
    await write('Макс, это тайна');
    // The stored error has the provider's status, but no words of the message.
    await eventually(async () => (await status()).lastError).toBe('AI-провайдер отклонил запрос (400)');
    provider.failure = null;
    // The failed answer has left the queue, so this question begins a new one instead of waiting
    // behind it.
    await write('Макс?');
    await answer();
  });
});

describe('the secret', () => {
  it('is gone after a rotation, and only the new one is taken', async () => {
    const { server, anna, boris, provider, bot, roomId, path, wrap, rotate, shown, status, answer } =
      await startGroup();
    expect(await status()).toMatchObject({ activeBots: 1, totalBots: 1 });
    // Offers a wrapped secret for the bot along with the rotation, as is done for people.
    await rotate([{ targetUserId: bot.id, encryptedCodeForTarget: 'wrap for the bot' }]);
    expect([(await shown()).hasRoomKey, (await status()).activeBots]).toEqual([false, 0]);
    // The offer isn't kept: the old secret is emptied, and the wrapped one leaves no trace in the
    // data.
    expect([server.rows('SELECT sealedSecret FROM roomBots'), server.findTraces('wrap for the bot')]).toEqual([
      [{ sealedSecret: '' }],
      [],
    ]);
    // Boris lacks the new key and is listed; the bot isn't, though it lacks one too.
    expect((await anna.get('/api/rooms/key-requests')).requests).toMatchObject([{ userId: boris.id }]);

    const handOver = async (encryptedCodeForTarget: string, keyEpoch: number) =>
      (await anna.call('POST', `${path}/key`, { encryptedCodeForTarget, keyEpoch })).status;
    // Wrapped correctly, but for an epoch that has passed, which is a conflict.
    expect(await handOver(await wrap(SECRET), 1)).toBe(409);
    // Not encrypted at all, too short, the text that stands in for a message that couldn't be
    // decrypted, and a good wrap with characters added.
    const bad = [
      'a plain secret',
      await wrap('short'),
      await wrap('🔒 [Зашифрованное сообщение]'),
      `${await wrap(SECRET)}AAAA`,
    ];
    // All for the current epoch, so it is the content that gets them refused.
    for (const one of bad) expect(await handOver(one, 2)).toBe(400);
    expect((await shown()).hasRoomKey).toBe(false);

    expect(await handOver(await wrap('the-next-secret'), 2)).toBe(200);
    const newKey = await deriveGroupRoomKey('the-next-secret');
    await boris.send(roomId, await encryptString(newKey, 'Макс?'));
    const { keyEpoch, text } = await answer();
    // The answer is marked with epoch 2 and opens with the new key.
    expect([keyEpoch, await decryptString(newKey, text)]).toEqual([2, provider.answer]);
  });

  it('tells a newcomer nothing that was written under an earlier key', async () => {
    const { server, anna, boris, provider, room, roomId, path, wrap, rotate, write, remembers, answer } =
      await startGroup();
    const invite = async (username: string) => {
      const { id } = await register(server, username, { publicKeyJwk: PUBLIC_KEY });
      await anna.post(`${room}/invite`, { targetUserId: id, encryptedCodeForTarget: `wrap for ${username}` });
    };
    await write('Подарок в гараже');
    await remembers(1);
    // This one gets the key that opens it.
    await invite('vera');
    // The key is still that of epoch 1, and only lines of an earlier epoch are forgotten, so the
    // line stays.
    await remembers(1);

    await rotate();
    await anna.post(`${path}/key`, { encryptedCodeForTarget: await wrap('the-next-secret'), keyEpoch: 2 });
    const newKey = await deriveGroupRoomKey('the-next-secret');
    await boris.send(roomId, await encryptString(newKey, 'Всем привет'));
    // The rotation alone took nothing away: the old line is still there beside the new one.
    await remembers(2);
    // This newcomer gets only the key of epoch 2, so the line from epoch 1 has to go and one is
    // left.
    await invite('grisha');
    await remembers(1);
    await boris.send(roomId, await encryptString(newKey, 'Макс, о чём речь?'));
    await answer();
    expect(provider.asked('chat')[0]?.text).toContain('Всем привет');
    // The question asks outright what the talk was about, but the earlier line doesn't even reach
    // the model.
    expect(provider.asked('chat')[0]?.text).not.toContain('гараже');
  });
});

describe('managing', () => {
  it('is for managers, and within their own room', async () => {
    const { anna, boris, dev, bot, room, path } = await startGroup();
    // Boris manages this group, so what he meets here isn't a lack of rights: the bot just doesn't
    // belong to it.
    const foreignPath = `/api/rooms/${await makeGroup(boris)}/bots/${bot.id}`;
    for (const [method, end] of [
      ['POST', '/key'],
      ['PATCH', ''],
      ['POST', '/clear-memory'],
      ['DELETE', ''],
    ] as const) {
      // In the bot's own room he is a member without the right to manage it.
      expect((await boris.call(method, path + end, {})).status).toBe(403);
      expect((await boris.call(method, foreignPath + end, {})).status).toBe(404);
    }
    const { room: direct } = await anna.post('/api/rooms/dm', { targetUserId: boris.id });
    // In order: somebody outside the room, a member who doesn't manage it (twice), a second bot
    // without activation, and a room for two.
    const refused = [
      await dev.call('GET', `${room}/bots`),
      await boris.call('POST', `${room}/bots`, { name: 'Ева' }),
      await boris.call('POST', `${room}/bots/generate-character`, { name: 'Ева' }),
      await anna.call('POST', `${room}/bots`, { name: 'Вторая' }),
      await anna.call('POST', `/api/rooms/${direct.id}/bots`, { name: 'Ева' }),
    ];
    expect(refused.map(({ status }) => status)).toEqual([403, 403, 403, 403, 403]);
  });

  it('changes the persona, with the name of the account', async () => {
    const { anna, boris, provider, room, path, write, answer } = await startGroup();
    // One letter once trimmed, an unknown initiative, and a description that is too long.
    for (const bad of [{ name: ' Я ' }, { initiative: 'always' }, { traits: 'я'.repeat(601) }]) {
      expect((await anna.call('PATCH', path, bad)).status).toBe(400);
    }
    const persona = {
      name: 'Колобок',
      traits: '',
      personaMode: 'character',
      characterSource: 'Сказка',
      characterCard: 'Круглый',
    };
    expect((await anna.call('PATCH', path, persona)).body.bot).toMatchObject({
      ...persona,
      enabled: true,
      hasRoomKey: true,
    });
    // The name is stored with the account, so the list of members has to show it too.
    expect((await boris.get(`${room}/members`)).members.at(-1)).toMatchObject({ displayName: 'Колобок', isBot: true });
    // Addressed by its new name, which the bot has to answer to at once.
    await write('Колобок?');
    await answer();
    // As a character, it has the source and the card in its prompt.
    expect(provider.asked('chat')[0]?.text).toMatch(/Сказка.*Круглый/s);
  });

  it('has the profile of a character written', async () => {
    const { anna, provider, room, configure } = await startGroup();
    const generate = () => anna.call('POST', `${room}/bots/generate-character`, { name: 'Колобок', notes: 'весёлый' });
    provider.answer = 'я'.repeat(3000);
    // The model may write more than it was asked for; the profile is cut to 2000 characters.
    expect((await generate()).body.characterCard).toHaveLength(2000);
    expect(provider.asked('chat')[0]?.text).toMatch(/Колобок.*весёлый/s);
    provider.failure = 'refusing';
    // Unlike in the background work of a room, somebody waits for this result, so the provider's
    // refusal is returned to the caller.
    expect(await generate()).toEqual({ status: 502, body: { error: 'AI-провайдер отклонил запрос (400)' } });
    await configure({ enabled: false });
    // With AI switched off, the request is refused as unavailable.
    expect((await generate()).status).toBe(503);
  });
});

describe('its account', () => {
  it('is no person', async () => {
    const { server, anna, boris, dev, bot, room } = await startGroup();
    const target = { targetUserId: bot.id };
    // A developer can't give it a password, nobody can log in as it, and it can't be befriended,
    // written to directly or invited elsewhere.
    const refused = [
      await dev.call('POST', `/api/dev/users/${bot.id}/password`, { newAuthHash: verifiers('').authHash }),
      await call(server, '', 'POST', '/api/auth/login', { username: bot.username, ...verifiers('') }),
      await boris.call('POST', '/api/friends/request', target),
      await boris.call('POST', '/api/rooms/dm', target),
      await boris.call('POST', `/api/rooms/${await makeGroup(boris)}/invite`, target),
    ];
    expect(refused.map(({ status }) => status)).toEqual([403, 401, 404, 403, 403]);
    // The search doesn't find it even by its exact username.
    expect((await boris.get(`/api/search?q=${bot.username}`)).users).toEqual([]);

    await anna.post(`${room}/invite`, { targetUserId: dev.id });
    await boris.post(`${room}/leave`);
    await anna.post(`${room}/leave`);
    // The bot has been in the room longer than the developer, but the room passes to the person.
    expect((await dev.rooms())[0]?.createdBy).toBe(dev.id);
  });

  // The second value tells whether the room outlives the removal; the last two cases end with the
  // room itself gone.
  it.each<[string, boolean, (group: Group) => Promise<unknown>]>([
    ['deleted', true, ({ anna, path }) => anna.call('DELETE', path)],
    ['removed like a member', true, ({ anna, room, bot }) => anna.post(`${room}/kick`, { targetUserId: bot.id })],
    ['deleted by a developer', true, ({ dev, bot }) => dev.call('DELETE', `/api/dev/users/${bot.id}`)],
    ['in a deleted room', false, ({ anna, room }) => anna.call('DELETE', room)],
    [
      'left alone',
      false,
      ({ anna, boris, room }) => anna.post(`${room}/leave`).then(() => boris.post(`${room}/leave`)),
    ],
  ])('goes with its keys and memory when it is %s', async (_, doesRoomStay, remove) => {
    const group = await startGroup();
    const { server, boris, room, write, remembers } = group;
    await write('Макс?');
    // Waits for the question and the answer, so there is memory to remove.
    await remembers(2);
    await boris.events();
    await remove(group);
    // The last entry carries its condition along, as it is put into the query as it stands.
    for (const table of ['roomBots', 'botMemory', 'users WHERE isBot'])
      expect(server.rows(`SELECT 1 FROM ${table}`)).toEqual([]);
    if (!doesRoomStay) return;
    // Anna and Boris are left.
    expect((await boris.events()).at(-1)?.payload).toMatchObject({ memberCount: 2 });
    // The answer stays in the history under the bot's name, although its account no longer exists.
    expect((await boris.get(`${room}/messages`)).messages[1]).toMatchObject({
      senderDisplayName: 'Макс',
      senderIsBot: true,
    });
  });
});
