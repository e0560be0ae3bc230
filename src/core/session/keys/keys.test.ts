import { beforeEach, describe, expect, it, vi } from 'vitest';
import { deriveGroupRoomKey } from '../../../../protocol/crypto/derive';
import { deriveDmSharedKey, generateUserEcdhKeyPair } from '../../../../protocol/crypto/keyPair';
import { generateGroupRoomSecret } from '../../../../protocol/crypto/secrets';
import { encryptString, openSealed } from '../../../../protocol/crypto/texts';
import type { OwnUser, PollData, User, WireMessage, WireRoom } from '../../../../protocol/records';
import { Failure, ServerRefusal } from '../../failure';
import { createAccountServer } from '../testing/accountServer';
import { type AccountServer, type Device, openDevice } from '../testing/device';
import { openWrap } from './wraps';

const LOCKED = '🔒 [Зашифрованное сообщение]';

let server: AccountServer;
beforeEach(() => {
  server = createAccountServer();
});

/** Signs in without the slow derivation from a password. */
async function arrive(name: string): Promise<Device> {
  const device = openDevice(server);
  const masterKey = await deriveGroupRoomKey(`master key of ${name}`);
  const account = server.accounts.get(name) ?? {
    verifier: '',
    user: { id: name, kdfSalt: '', ...(await generateUserEcdhKeyPair(masterKey)) } as OwnUser,
  };
  server.accounts.set(name, account);
  device.context.environment.server.setAuthToken(server.openToken(name));
  device.context.setSessionUser(account.user);
  device.keyring.setMasterKey(masterKey);
  return device;
}

async function arriveAndLoad(name: string): Promise<Device> {
  const device = await arrive(name);
  await device.context.reloadRooms();
  return device;
}

function arriveAll<Names extends string[]>(...names: Names) {
  return Promise.all(names.map(arrive)) as Promise<{ [Index in keyof Names]: Device }>;
}

async function openGroup(owner: Device, ...others: Device[]): Promise<string> {
  const copy = await owner.keyring.withMasterKey((key) => encryptString(key, generateGroupRoomSecret()));
  const roomId = server.createGroup(owner.userId, copy);
  await owner.context.reloadRooms();
  for (const other of others) await invite(owner, roomId, other);
  return roomId;
}

async function invite(host: Device, roomId: string, guest: Device) {
  await host.sharing.inviteToRoom(roomId, guest.store.getState().user as User);
  await guest.context.reloadRooms();
}

function remove(owner: Device, roomId: string, member: Device) {
  return owner.rotation.rotateAfterRemoval(roomId, async () =>
    server.groups.get(roomId)?.members.delete(member.userId),
  );
}

/** Puts an answer of the test's own in place of the server's, until the returned function runs. */
function answerInstead(device: Device, ending: string, answer: () => Promise<object>): () => void {
  const { server: access } = device.context.environment;
  const { apiFetch } = access;
  access.apiFetch = ((path, ...rest) =>
    path.endsWith(ending) ? answer() : apiFetch(path, ...rest)) as typeof apiFetch;
  return () => {
    access.apiFetch = apiFetch;
  };
}

const memberOf = (roomId: string, userId: string) => server.groups.get(roomId)?.members.get(userId);

/** Own copies are stored in the background. */
async function copyStored(roomId: string, userId: string) {
  await vi.waitFor(() => expect(memberOf(roomId, userId)?.encryptedCode).toBeTruthy(), { interval: 1 });
}

const savesOf = (userId: string) => server.requestsTo('/save-encrypted-code').filter((save) => save.userId === userId);

describe('a group whose key changes', () => {
  it('stays readable for those who remain, and closed to who was removed', async () => {
    const [anna, boris, clara] = await arriveAll('anna', 'boris', 'clara');
    const roomId = await openGroup(anna, boris, clara);
    const before = await boris.write(roomId, 'раньше');

    expect(await remove(anna, roomId, clara)).toBe(true);
    const after = await anna.write(roomId, 'теперь');
    expect(after.keyEpoch).toBe(2);
    expect(await Promise.all([anna.read(before), anna.read(after)])).toEqual(['раньше', 'теперь']);
    expect(await clara.read(after)).toBe(LOCKED);

    await boris.context.reloadRooms();
    expect(await Promise.all([boris.read(before), boris.read(after)])).toEqual(['раньше', 'теперь']);
    expect((await boris.write(roomId, 'ответ')).keyEpoch).toBe(2);
  });

  it('loses nothing for somebody who was away during several changes, on any device', async () => {
    const [anna, boris, clara, dora] = await arriveAll('anna', 'boris', 'clara', 'dora');
    const roomId = await openGroup(anna, boris, clara, dora);
    const messages = [await anna.write(roomId, 'раз')];
    await remove(anna, roomId, clara);
    messages.push(await anna.write(roomId, 'два'));
    await remove(anna, roomId, dora);
    messages.push(await anna.write(roomId, 'три'));
    const texts = ['раз', 'два', 'три'];

    const newDevice = await arriveAndLoad('boris');
    expect(await Promise.all(messages.map(newDevice.read, newDevice))).toEqual(texts);

    // Its own copy and history lie on the server now, in place of what was put aside.
    await copyStored(roomId, 'boris');
    expect(memberOf(roomId, 'boris')).toMatchObject({ invitedEncryptedCode: undefined, earlierCodes: [] });
    for (const laterDevice of [await arriveAndLoad('boris'), await arriveAndLoad('anna')]) {
      expect(await Promise.all(messages.map(laterDevice.read, laterDevice))).toEqual(texts);
    }
  });

  it('gives a member who was left out no key to write with, until another member shares it', async () => {
    const [anna, boris, clara] = await arriveAll('anna', 'boris', 'clara');
    const roomId = await openGroup(anna, boris, clara);
    const before = await anna.write(roomId, 'раньше');
    const account = server.accounts.get('boris')?.user as OwnUser;
    const { publicKeyJwk } = account;
    account.publicKeyJwk = '';
    await remove(anna, roomId, clara);
    account.publicKeyJwk = publicKeyJwk;

    await boris.context.reloadRooms();
    expect(await boris.read(before)).toBe('раньше');
    await expect(boris.write(roomId, 'тайна')).rejects.toThrow('no key');

    await anna.sharing.shareRoomKeys();
    await boris.context.reloadRooms();
    expect(await boris.read(await anna.write(roomId, 'новое'))).toBe('новое');
    await copyStored(roomId, 'boris');
    expect(await (await arriveAndLoad('boris')).read(before)).toBe('раньше');
  });

  it.each([
    ['the server is away', () => Promise.reject(new Failure('Нет связи'))],
    ['the answer holds no list', async () => ({ members: [] })],
  ])('does not change while nobody knows the members, but later: %s', async (_, answer) => {
    const [anna, boris, clara] = await arriveAll('anna', 'boris', 'clara');
    const roomId = await openGroup(anna, boris, clara);
    const stopAnswering = answerInstead(anna, '/members', answer);
    expect(await remove(anna, roomId, clara)).toBe(false);
    expect(server.requestsTo('/rotate-key')).toHaveLength(0);

    stopAnswering();
    await anna.rotation.settleOwedRotations();
    expect(anna.room(roomId).keyEpoch).toBe(2);
    await anna.rotation.settleOwedRotations();
    expect(server.requestsTo('/rotate-key')).toHaveLength(1);
  });

  it('changes again when its answer was lost, since nobody knows how it ended', async () => {
    const [anna, boris, clara] = await arriveAll('anna', 'boris', 'clara');
    const roomId = await openGroup(anna, boris, clara);
    server.intercept = ({ path }) => (path.endsWith('/rotate-key') ? 'lose answer' : undefined);
    expect(await remove(anna, roomId, clara)).toBe(false);

    server.intercept = () => undefined;
    await anna.context.reloadRooms();
    await anna.rotation.settleOwedRotations();
    await boris.context.reloadRooms();
    const message = await anna.write(roomId, 'после');
    expect([message.keyEpoch, await boris.read(message)]).toEqual([3, 'после']);
  });

  it.each([
    ['changes also when the answer to the removal was lost', new Failure('Нет связи'), 2],
    ['changes also when a proxy gave up waiting for the removal', new ServerRefusal('Ошибка', 504, false), 2],
    ['stays when the removal was refused', new ServerRefusal('Нельзя', 403), 1],
  ])('%s', async (_, problem, keyEpoch) => {
    const anna = await arrive('anna');
    const roomId = await openGroup(anna);
    await expect(anna.rotation.rotateAfterRemoval(roomId, () => Promise.reject(problem))).rejects.toBe(problem);
    await anna.rotation.settleOwedRotations();
    expect(anna.room(roomId).keyEpoch).toBe(keyEpoch);
  });

  it('reads what older clients wrote without naming an epoch', async () => {
    const [anna, boris, clara] = await arriveAll('anna', 'boris', 'clara');
    const roomId = await openGroup(anna, boris, clara);
    const { keyEpoch: _, ...unlabelled } = await anna.write(roomId, 'давно');
    await remove(anna, roomId, clara);

    const message = await anna.keyring.decryptMessage(unlabelled as WireMessage, anna.room(roomId));
    expect(message).toMatchObject({ text: 'давно', keyEpoch: 1 });
  });

  it('reads the votes of an old poll, also when its message is not here', async () => {
    const [anna, boris, clara] = await arriveAll('anna', 'boris', 'clara');
    const roomId = await openGroup(anna, boris, clara);
    const { text: question } = await anna.write(roomId, 'Куда едем?');
    await remove(anna, roomId, clara);

    const poll = { id: 'p', question, options: [] } as unknown as PollData;
    expect((await anna.keyring.decryptPoll(poll, anna.room(roomId)))?.question).toBe('Куда едем?');
  });
});

describe('an invitation', () => {
  it('is wrapped under the context that every other client expects', async () => {
    const [anna, boris] = await arriveAll('anna', 'boris');
    const roomId = await openGroup(anna, boris);
    const [own, inviter] = [boris, anna].map(({ store }) => store.getState().user);
    const key = await boris.keyring.withMasterKey((masterKey) =>
      deriveDmSharedKey(masterKey, own?.encryptedPrivateKey, inviter?.publicKeyJwk, `invite:${roomId}`),
    );
    const wrap = String(server.requestsTo('/invite')[0]?.body.encryptedCodeForTarget);
    expect(await openSealed(key as CryptoKey, wrap)).toBe(await anna.keyring.resolveRoomSecret(anna.room(roomId)));
  });

  it('is opened once, whoever asks, and stored once as an own copy', async () => {
    const [anna, boris] = await arriveAll('anna', 'boris');
    const roomId = await openGroup(anna, boris);
    const room = boris.room(roomId);
    const keys = await Promise.all([1, 2, 3].map(() => boris.keyring.roomKey({ ...room })));
    expect(new Set(keys.map((found) => found?.key)).size).toBe(1);
    await copyStored(roomId, 'boris');
    await boris.context.reloadRooms();
    expect(await boris.keyring.resolveRoomSecret(boris.room(roomId))).toBeTruthy();
    expect(savesOf('boris')).toHaveLength(1);
  });

  it('is stored with the next load of the rooms when the first try failed', async () => {
    const [anna, boris] = await arriveAll('anna', 'boris');
    server.intercept = ({ path }) => (path.endsWith('/save-encrypted-code') ? 'no connection' : undefined);
    const roomId = await openGroup(anna, boris);
    await vi.waitFor(() => expect(savesOf('boris')).toHaveLength(1));
    server.intercept = () => undefined;
    await boris.context.reloadRooms();
    await copyStored(roomId, 'boris');
  });

  it('goes out for the newest key, also when that changes on the way', async () => {
    const [anna, boris, clara, dora] = await arriveAll('anna', 'boris', 'clara', 'dora');
    const roomId = await openGroup(anna, boris, clara);
    await remove(anna, roomId, clara);
    await invite(boris, roomId, dora);
    expect(await dora.read(await anna.write(roomId, 'привет'))).toBe('привет');
    expect(server.requestsTo('/invite').filter(({ userId }) => userId === 'boris')).toHaveLength(2);
  });

  it('never lets an own copy of an old key overwrite a newer one', async () => {
    const [anna, boris, clara] = await arriveAll('anna', 'boris', 'clara');
    const roomId = await openGroup(anna, clara);
    server.intercept = async ({ path, userId }) => {
      if (userId !== 'boris' || !path.endsWith('/save-encrypted-code')) return undefined;
      server.intercept = () => undefined;
      await remove(anna, roomId, clara);
      return undefined;
    };
    await invite(anna, roomId, boris);
    await copyStored(roomId, 'boris');
    expect(savesOf('boris').map(({ body }) => body.keyEpoch)).toEqual([1, 2]);
    expect(await (await arriveAndLoad('boris')).read(await anna.write(roomId, 'новое'))).toBe('новое');
  });

  it('reaches people without a key, who get the secret once they have one', async () => {
    const anna = await arrive('anna');
    const roomId = await openGroup(anna);
    const boris = await arrive('boris');
    const account = server.accounts.get('boris')?.user as OwnUser;
    await anna.sharing.inviteToRoom(roomId, { ...account, publicKeyJwk: '' });
    expect(server.requestsTo('/invite')[0]?.body.encryptedCodeForTarget).toBe('');
    await anna.sharing.shareRoomKeys();
    // Otherwise a late answer would put an old secret over a newer one.
    expect(server.requestsTo('/rekey')[0]?.body.keyEpoch).toBe(1);
    await boris.context.reloadRooms();
    expect(await boris.read(await anna.write(roomId, 'вот'))).toBe('вот');
  });
});

describe('a server that wants to read along', () => {
  it('gets no secret for a person or a key that the member list does not hold', async () => {
    const [anna, boris, eve] = await arriveAll('anna', 'boris', 'eve');
    const roomId = await openGroup(anna, boris);
    const eveKey = eve.store.getState().user?.publicKeyJwk;
    const forged = [
      { roomId, userId: 'eve', publicKeyJwk: eveKey },
      { roomId, userId: 'boris', publicKeyJwk: eveKey },
      { roomId: 'elsewhere', userId: 'boris', publicKeyJwk: eveKey },
    ];
    answerInstead(anna, '/key-requests', async () => ({ requests: forged }));
    await anna.sharing.shareRoomKeys();
    expect(server.requestsTo('/rekey')).toHaveLength(0);
  });

  it('gets no private key by storing it as the secret of a room', async () => {
    const [anna] = await arriveAll('anna', 'eve');
    const roomId = server.createGroup('anna', anna.store.getState().user?.encryptedPrivateKey ?? '');
    server.groups.get(roomId)?.members.set('eve', { earlierCodes: [] });
    await anna.context.reloadRooms();
    await anna.sharing.shareRoomKeys();
    expect(server.requestsTo('/rekey')).toHaveLength(0);
  });

  it('gets no direct chat whose messages would pass for invitations', async () => {
    const [anna, boris] = await arriveAll('anna', 'boris');
    const dmPeer = boris.store.getState().user as User;
    expect(await anna.keyring.roomKey({ id: 'invite:room-1', type: 'dm', dmPeer })).toBeNull();
  });

  it.each([
    ['is gone from the record', undefined],
    ['still stands in the record', 'the plain code'],
  ])('cannot keep a plain code beyond its epoch when it %s', async (_, code) => {
    const { keyring } = await arrive('anna');
    const first = { id: 'old', type: 'text', keyEpoch: 1, code: 'the plain code' } as WireRoom;
    keyring.noteRoom(first);
    expect(await keyring.resolveRoomSecret(first)).toBe('the plain code');
    const second = { ...first, keyEpoch: 2, code };
    keyring.noteRoom(second);
    expect(await keyring.resolveRoomSecret(second)).toBeNull();
  });

  it('cannot slip in a secret of its own', async () => {
    const [anna, boris] = await arriveAll('anna', 'boris');
    const roomId = await openGroup(anna, boris);
    const room = { ...boris.room(roomId), lastMessage: null };
    const chosen = 'chosen by the server';
    const newDevice = await arrive('boris');

    newDevice.keyring.noteRoom({ ...room, code: chosen });
    expect(await newDevice.keyring.resolveRoomSecret(room)).toBe(
      await anna.keyring.resolveRoomSecret(anna.room(roomId)),
    );
    const plainCopy = { ...room, id: 'other', encryptedCode: chosen, invitedEncryptedCode: undefined };
    expect(await newDevice.keyring.resolveRoomSecret(plainCopy)).toBeNull();
    const damaged = { ...room, id: 'damaged', invitedEncryptedCode: 'e2ee:v1:AAAA:AAAA', code: chosen };
    newDevice.keyring.noteRoom(damaged);
    expect(await newDevice.keyring.resolveRoomSecret(damaged)).toBeNull();

    const onlyCode = { ...room, id: 'old', invitedEncryptedCode: undefined, code: chosen };
    newDevice.keyring.noteRoom(onlyCode);
    expect(await newDevice.keyring.resolveRoomSecret(onlyCode)).toBe(chosen);
  });

  it('opens although somebody still asks with the record of before', async () => {
    const [anna, boris] = await arriveAll('anna', 'boris');
    const roomId = await openGroup(anna);
    await anna.sharing.inviteToRoom(roomId, { id: 'boris', publicKeyJwk: '' });
    await boris.context.reloadRooms();
    const before = boris.room(roomId);
    await anna.sharing.shareRoomKeys();

    const [after] = await boris.context.fetchRooms();
    const message = await anna.write(roomId, 'привет');
    const [opened] = await Promise.all([after, before].map((room) => boris.keyring.decryptMessage(message, room)));
    expect(opened?.text).toBe('привет');
  });
});

it('secrets that an older client left on the device stay until their rooms are gone', async () => {
  const page = openDevice(server);
  const masterKey = await deriveGroupRoomKey('a master key');
  await page.vault.saveRoomCodes(masterKey, { unused: 'an old secret', left: 'another old secret' });
  const stored = () => page.vault.loadRoomCodes(masterKey);
  page.keyring.setMasterKey(masterKey);

  page.keyring.rememberRoomSecret('new', 1, 'a new secret');
  const kept = { unused: 'an old secret', 'new:1': 'a new secret' };
  await vi.waitFor(async () => expect(await stored()).toEqual({ ...kept, left: 'another old secret' }));
  page.keyring.forgetRoomKeys('left');
  await vi.waitFor(async () => expect(await stored()).toEqual(kept));
});

describe('a direct chat', () => {
  it('follows the key of its peer', async () => {
    const [anna, boris] = await arriveAll('anna', 'boris');
    const chatWith = (device: Device) => ({
      id: 'chat',
      type: 'dm' as const,
      dmPeer: device.store.getState().user as User,
    });
    const send = async (from: Device, to: Device) => {
      const found = await from.keyring.roomKey(chatWith(to));
      expect(found).not.toHaveProperty('keyEpoch');
      return { id: 'm', type: 'text', text: await encryptString(found?.key as CryptoKey, 'привет') } as WireMessage;
    };
    const message = await send(anna, boris);
    expect((await boris.keyring.decryptMessage(message, chatWith(anna))).text).toBe('привет');

    server.accounts.delete('boris');
    const renewed = await arrive('boris');
    expect((await renewed.keyring.decryptMessage(message, chatWith(anna))).text).toBe(LOCKED);
    const next = await send(anna, renewed);
    expect((await renewed.keyring.decryptMessage(next, chatWith(anna))).text).toBe('привет');
  });
});

describe('the master key', () => {
  it('must be there before anything is made that needs it later', async () => {
    const stranger = openDevice(server);
    const make = vi.fn(async () => 'a room whose secret nobody could keep');
    await expect(stranger.keyring.withMasterKey(make)).rejects.toThrow('Не найден ключ шифрования');
    expect(make).not.toHaveBeenCalled();
  });

  it('is replaced only while nothing is being sealed with it', async () => {
    const anna = await arrive('anna');
    const order: string[] = [];
    const seal = (name: string) =>
      anna.keyring.withMasterKey(async () => {
        order.push(`${name} begins`);
        await new Promise((resolve) => setTimeout(resolve));
        order.push(`${name} ends`);
      });
    const first = [seal('a'), seal('b')];
    await Promise.resolve();
    const change = anna.keyring.replacingMasterKey(async () => void order.push('changed'));
    await Promise.all([...first, change, seal('c')]);
    expect(order).toEqual(['a begins', 'b begins', 'a ends', 'b ends', 'changed', 'c begins', 'c ends']);
  });

  it('is replaced by one change after the other', async () => {
    const { keyring } = await arrive('anna');
    const order: string[] = [];
    const renewal = keyring.replacingMasterKey(async () => {
      await new Promise((resolve) => setTimeout(resolve));
      order.push('renewed');
    });
    await Promise.all([renewal, keyring.replacingMasterKey(async () => void order.push('new password'))]);
    expect(order).toEqual(['renewed', 'new password']);
  });
});

describe('the key for a bot', () => {
  async function makeBot() {
    const masterKey = await deriveGroupRoomKey('master key of the bot');
    return { id: 'bot', masterKey, ...(await generateUserEcdhKeyPair(masterKey)) };
  }

  it('is the newest secret, also when the hand-over crosses a change of the key', async () => {
    const [anna, boris] = await arriveAll('anna', 'boris');
    const roomId = await openGroup(anna, boris);
    const bot = await makeBot();
    await (await arriveAndLoad('anna')).rotation.rotateRoomKey(roomId);

    const { server: access } = anna.context.environment;
    const { apiFetch } = access;
    access.apiFetch = (async (path: string, body: { keyEpoch: number; encryptedCodeForTarget: string }) => {
      if (!path.endsWith('/bots/bot/key')) return apiFetch(path, body);
      if (body.keyEpoch === 1) throw new ServerRefusal('Ключ беседы уже сменился', 409);
      return {
        bot: await openWrap(bot, roomId, body.encryptedCodeForTarget, anna.store.getState().user?.publicKeyJwk),
      };
    }) as typeof apiFetch;

    const received = await anna.sharing.shareKeyWithBot(roomId, bot);
    expect(anna.room(roomId).keyEpoch).toBe(2);
    expect(received).toBe(await anna.keyring.resolveRoomSecret(anna.room(roomId)));
  });

  it('is not sent without a secret or without a usable key of the bot', async () => {
    const anna = await arrive('anna');
    const keyless = server.createGroup('anna', '');
    const roomId = await openGroup(anna);
    const { canShareRoomKey, shareKeyWithBot } = anna.sharing;
    const bot = await makeBot();

    expect([await canShareRoomKey(roomId), await canShareRoomKey(keyless)]).toEqual([true, false]);
    await expect(shareKeyWithBot(keyless, bot)).rejects.toThrow('Не найден локальный E2EE-ключ');
    await expect(shareKeyWithBot(roomId, { ...bot, publicKeyJwk: '' })).rejects.toThrow('Отсутствует публичный ключ');
    await expect(shareKeyWithBot(roomId, { ...bot, publicKeyJwk: '{}' })).rejects.toThrow('Не удалось вычислить');
    expect(server.requestsTo('/key')).toEqual([]);
  });
});
