/*
 * Tests the sticker client against a real test server and a local bot API, which are started once
 * and serve the whole file. Accounts therefore outlive a test, and every test uses usernames of
 * its own. `arrive` registers somebody and wraps their fetch: requests about stickers are
 * recorded, then go to the next queued interceptor or, without one, to the network. With this a
 * test can count requests, make up an answer, or hold a real one back while other calls overtake
 * it. Results are checked both in the client's stored list and on the server.
 */
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from 'vitest';
import { DEFAULT_BOT_API_BASE_URL } from '../../protocol/stickers';
import { BOT_TOKEN, type FakeBotApi, startFakeBotApi } from '../../server/testing/fakeBotApi';
import { STICKER_FILES } from '../../server/testing/stickerFiles';
import { startTestServer, type TestServer } from '../../server/testing/testServer';
import { createSignedMedia } from '../../src/core/server/signedMedia';
import { extractStickerPackId } from '../../src/core/session/stickerMessage';
import { administrationOf } from '../../src/settings/developer/administration';
import { createStickerClient } from '../../src/stickers/client/stickerClient';
import { befriend, type Person, register } from '../testing/session/person';

// Vitest moves this call above the imports, so the factory has to load its helper with a dynamic
// import.
vi.mock('../../protocol/crypto/derive', async (load) =>
  (await import('../testing/session/quickKeys')).quicken(await load()),
);

const PATIENCE = { timeout: 20_000 };
/** A GIF that calls itself a PNG. */
const gif = new File([STICKER_FILES.gif], 'cat.png', { type: 'image/png' });

let api: FakeBotApi;
let server: TestServer;
const people: Person[] = [];

beforeAll(async () => {
  // The bot API comes first because the server needs its address. The key 'cats' is the pack name
  // that the import test asks for.
  api = await startFakeBotApi({ cats: { title: 'Коты', stickers: [{ bytes: STICKER_FILES.tgs }] } });
  server = await startTestServer({ botApiUrl: api.url, botToken: BOT_TOKEN, devCode: 'code' });
});
afterEach(() => {
  for (const person of people.splice(0)) person.close();
});
afterAll(async () => {
  // If `beforeAll` failed halfway, one of these may not be set, hence the `?.`.
  await server?.close();
  await api?.close();
});

/**
 * Stands between a request and the network. It may call `pass` to send the request, delay what
 * comes back, or answer without calling it at all.
 */
type Interceptor = (pass: () => Promise<Response>) => Promise<Response>;

/** Somebody with a sticker client, whose requests about stickers can be watched and intercepted. */
async function arrive(username: string) {
  const requests: { url: string; hasToken: boolean }[] = [];
  const interceptors: Interceptor[] = [];
  const watchedFetch: typeof fetch = (target, init) => {
    const pass = () => fetch(target, init);
    // Other requests, such as those for signing in or chatting, must not use up an interceptor
    // meant for a sticker request.
    if (!/stickers|stk-|telegram/.test(String(target))) return pass();
    requests.push({ url: String(target), hasToken: new Headers(init?.headers).has('Authorization') });
    // Interceptors serve one request each, in the order they were queued. With an empty queue
    // `shift` gives undefined and the request goes out as usual.
    return interceptors.shift()?.(pass) ?? pass();
  };
  const person = await register(server, username, { transport: { fetch: watchedFetch } });
  people.push(person);
  const { environment } = person.session;
  const stickers = createStickerClient(person.session, {
    signedMedia: createSignedMedia(environment.server, environment.clock),
    events: new EventTarget(),
    // Work meant for idle time starts at once, so a test need not wait for the prefetch to begin.
    whenIdle: (run) => run(),
  });
  const updated = vi.fn();
  stickers.onStickersUpdated(updated);

  return {
    person,
    stickers,
    requests,
    updated,
    // The server does not see a request answered like this, so its data stays as it was.
    answerNext: (body: BodyInit, status = 200) => interceptors.push(async () => new Response(body, { status })),
    /** Starts a request and lets the server answer it. The answer arrives when `release` is called. */
    async withHeldAnswer<Result>(start: () => Promise<Result>) {
      let deliver: (() => void) | undefined;
      // `deliver` is set only after `pass` has returned the response. Once it exists, the server
      // has handled the request while the client still waits for the answer.
      interceptors.push(async (pass) => {
        const response = await pass();
        await new Promise<void>((resolve) => {
          deliver = resolve;
        });
        return response;
      });
      // Started after the interceptor is queued, so that the first sticker request made by `start`
      // is the one held.
      const result = start();
      await vi.waitUntil(() => deliver, PATIENCE);
      return {
        release: () => {
          deliver?.();
          return result;
        },
      };
    },
  };
}

test('a sticker goes to a friend byte for byte, and the friend adds its private pack', async () => {
  const [anna, boris] = await Promise.all([arrive('anna'), arrive('boris')]);
  await befriend(anna.person, boris.person);
  const pack = await anna.stickers.createStickerPack('Коты');
  const sticker = await anna.stickers.uploadStickerToPack(pack.id, gif, false, '🐈');
  const room = await anna.person.session.openDM(boris.person.id);
  await anna.person.session.sendMedia(room.id, await anna.stickers.buildStickerMessage(sticker));
  // Anna uploaded the sticker herself, and building the message did not download it again.
  expect(anna.requests.filter(({ url }) => url.includes('stk-'))).toEqual([]);

  await boris.person.until('the chat', ({ rooms }) => rooms.some(({ id }) => id === room.id));
  await boris.person.opens(room.id);
  const message = await boris.person.until('the sticker', ({ open }) => open?.messages[0]);
  // The file claimed to be a PNG, but its bytes decide: name and type say GIF. The name also
  // carries both ids, from which `extractStickerPackId` reads the pack below.
  expect(message).toMatchObject({ fileName: `qel_sticker_${pack.id}__${sticker.id}.gif`, fileMime: 'image/gif' });
  const { url } = await boris.person.session.openFile(message);
  expect(Buffer.from(await (await fetch(url)).arrayBuffer())).toEqual(STICKER_FILES.gif);

  // A private pack stays out of the search even for a friend. Only its exact id leads to it, and
  // spaces around the id do no harm.
  expect(await boris.stickers.discoverStickerPacks('коты')).toEqual([]);
  expect(await boris.stickers.fetchStickerPackById('0000-0000')).toBeNull();
  const found = await boris.stickers.fetchStickerPackById(` ${extractStickerPackId(message.fileName)} `);
  expect(found).toMatchObject({ isOwned: false, isSubscribed: false, ownerUsername: 'anna', stickers: [sticker] });
  await boris.stickers.fetchStickerPacks();
  const added = await boris.stickers.subscribeStickerPack(pack.id);
  expect(boris.stickers.getCachedStickerPacks()).toEqual([{ ...found, isSubscribed: true }]);

  boris.stickers.prefetchStickerPackBlobs(added);
  const plainUrl = `${boris.person.line.url}${sticker.imageUrl}?pack=${pack.id}`;
  // This call cannot wait for a signature, so until one is known it gives the plain address.
  expect(boris.stickers.resolveStickerUrl(sticker.imageUrl, pack.id)).toBe(plainUrl);
  await expect.poll(() => boris.requests.at(-1), PATIENCE).toEqual({ url: plainUrl, hasToken: true });
  const signedUrl = await boris.stickers.resolveSignedStickerUrl(sticker.imageUrl, pack.id);
  expect(signedUrl).toContain(`${plainUrl}&mt=`);
  // Now the signed address is known and returned. The pack named in the address wins over 'other',
  // and the old token is dropped.
  expect(boris.stickers.resolveStickerUrl(`${sticker.imageUrl}?token=old&pack=${pack.id}`, 'other')).toBe(signedUrl);
  expect((await boris.stickers.getStickerBlob(sticker.imageUrl, pack.id)).type).toBe('image/gif');

  await boris.stickers.unsubscribeStickerPack(pack.id);
  expect(boris.stickers.getCachedStickerPacks()).toEqual([]);
  expect(await boris.stickers.fetchStickerPacks()).toEqual([]);
});

describe('the stored list', () => {
  test('follows every change as the server does', async () => {
    const { stickers, updated, requests } = await arrive('vera');
    await Promise.all([stickers.fetchStickerPacks(), stickers.fetchStickerPacks()]);
    // The second call joined the first instead of sending its own request.
    expect(requests).toHaveLength(1);
    const first = await stickers.createStickerPack('Первый');
    const doomed = await stickers.createStickerPack('Лишний');
    await stickers.createStickerPack('Последний');
    await stickers.setStickerPackPublic(first.id, true);
    const { id } = await stickers.uploadStickerToPack(first.id, gif, true);
    await stickers.uploadStickerToPack(first.id, gif, true);
    await stickers.deleteSticker(id);
    await stickers.deleteStickerPack(doomed.id);

    const patched = stickers.getCachedStickerPacks();
    // The newest pack comes first. `toMatchObject` also compares the length of arrays, so the
    // deleted pack is gone and one of the two uploads is left.
    expect(patched).toMatchObject([{ name: 'Последний' }, { isPublic: true, stickers: [{}] }]);
    expect(await stickers.fetchStickerPacks()).toEqual(patched);
    // Three creations, one change of visibility, two uploads and two deletions make eight. The
    // fetches do not add to the count.
    expect(updated).toHaveBeenCalledTimes(8);
  });

  test('is not set back by a late answer', async () => {
    const { stickers, withHeldAnswer } = await arrive('gleb');
    // The held answer is an empty list, made before the pack exists. Its caller must still get the
    // list with the new pack.
    const older = await withHeldAnswer(() => stickers.fetchStickerPacks());
    const pack = await stickers.createStickerPack('Новый');
    expect(await older.release()).toEqual([pack]);

    const upload = await withHeldAnswer(() => stickers.uploadStickerToPack(pack.id, gif, true));
    // This list already contains the uploaded sticker, so the late answer to the upload must not
    // add it a second time.
    await stickers.fetchStickerPacks();
    await upload.release();
    expect(stickers.getCachedStickerPacks()?.[0]?.stickers).toHaveLength(1);

    const overtaken = await withHeldAnswer(() => stickers.fetchStickerPacks());
    server.rows('DELETE FROM stickerPacks WHERE id = ?', pack.id);
    // The row was deleted without the client's knowledge, and the held answer still lists the
    // pack. `true` asks the server anew instead of joining the fetch that is still pending.
    await stickers.fetchStickerPacks(true);
    expect(await overtaken.release()).toEqual([]);
    expect(stickers.getCachedStickerPacks()).toEqual([]);
  });

  test('and the files end with the session, whatever answers come later', async () => {
    const { person, stickers, requests, withHeldAnswer } = await arrive('dina');
    const pack = await stickers.createStickerPack('Личное');
    const { imageUrl } = await stickers.uploadStickerToPack(pack.id, gif, true);
    await stickers.fetchStickerPacks();
    const list = await withHeldAnswer(() => stickers.fetchStickerPacks());
    const creation = await withHeldAnswer(() => stickers.createStickerPack('Тоже личное'));

    person.session.logout();
    // Checked without waiting: the list is emptied as part of `logout` itself, before another
    // account can sign in.
    expect(stickers.store.getState().packs).toBeNull();
    await person.session.auth({ mode: 'register', username: 'egor', password: 'correct horse', displayName: '' });
    await expect(list.release()).rejects.toMatchObject({ name: 'AbortError' });
    expect(stickers.getCachedStickerPacks()).toBeNull();
    await stickers.fetchStickerPacks();
    // Egor's own list is loaded by now. The late creation belongs to Dina's session, so it fails
    // and leaves his list empty.
    await expect(creation.release()).rejects.toMatchObject({ name: 'AbortError' });
    expect(stickers.getCachedStickerPacks()).toEqual([]);
    await stickers.getStickerBlob(imageUrl);
    // The last request is the download itself, so Dina's file was not kept for Egor.
    expect(requests.at(-1)?.url).toBe(person.line.url + imageUrl);
  });
});

test('a replaced sticker leaves only after its copy is stored, also on a server that does not swap them', async () => {
  const { stickers, answerNext } = await arrive('lev');
  await stickers.fetchStickerPacks();
  const pack = await stickers.createStickerPack('Коты');
  const old = await stickers.uploadStickerToPack(pack.id, gif, true, '🐈');
  const stored = async () => (await stickers.fetchStickerPackById(pack.id))?.stickers;

  // An answer without a sticker record gives no proof that the copy was stored, so the old sticker
  // has to stay.
  answerNext('{}');
  await expect(stickers.replaceSticker(old, gif, true)).rejects.toThrow('Не удалось загрузить стикер');
  expect(await stored()).toEqual([old]);

  const copy = await stickers.replaceSticker(old, gif, true);
  // No emoji was passed with the replacement, and the stored copy still has that of the old
  // sticker.
  expect(await stored()).toEqual([{ ...copy, emoji: '🐈' }]);
  expect(stickers.getCachedStickerPacks()?.[0]?.stickers).toEqual([copy]);

  // Answers like a server that adds the copy beside the old sticker, under a new id. The client
  // must then delete the old one itself. As nothing was really uploaded, the pack on the server
  // ends up empty.
  answerNext(JSON.stringify({ sticker: { ...copy, id: 'appended' } }));
  await stickers.replaceSticker(copy, gif, true);
  expect(await stored()).toEqual([]);
});

test('a failure is a sentence and changes nothing; an answer without its record is one', async () => {
  const { person, stickers, updated, answerNext } = await arrive('zoya');
  await expect(stickers.createStickerPack(' ')).rejects.toThrow('Введите название стикерпака');
  answerNext('{}');
  await expect(stickers.uploadStickerToPack('pack', gif, true)).rejects.toThrow('Не удалось загрузить стикер');
  answerNext('<html>');
  await expect(stickers.createStickerPack('Коты')).rejects.toThrow('Нет связи с сервером');
  answerNext('', 401);
  await expect(stickers.fetchStickerPackById('pack')).rejects.toThrow('Не удалось загрузить стикерпак');
  // The 401 to a sticker request is only a failed download and does not sign the person out.
  expect(person.state.user).not.toBeNull();
  person.line.cut();
  await expect(stickers.deleteSticker('sticker')).rejects.toThrow('Нет связи с сервером');
  await expect(stickers.fetchTelegramBotStatus()).rejects.toThrow('Ошибка связи с сервером');
  // Covers every failure above: none of them announced a change.
  expect(updated).not.toHaveBeenCalled();
});

test('downloads carry no token to other hosts, and are bounded in size and number', async () => {
  const { stickers, requests, answerNext } = await arrive('ilya');
  const download = (name: string | number, body: BodyInit = 'bytes') => {
    // The bytes are made up here, so the bot API needs no such files. Its address only serves as a
    // host other than the server.
    answerNext(body);
    return stickers.getStickerBlob(`${api.url}/uploads/stk-${name}`);
  };
  // 11 << 20 is 11,534,336 bytes, which is over the limit for one file.
  await expect(download('huge', new Uint8Array(11 << 20))).rejects.toThrow('Не удалось загрузить стикер');
  // From 0 to 200 makes 201 downloads, one more than are kept, so the oldest, 0, is dropped.
  for (let count = 0; count <= 200; count += 1) await download(count);
  expect(requests.filter(({ hasToken }) => hasToken)).toEqual([]);
  requests.length = 0;
  // This one is still kept and sends nothing. The answer queued for it is left over and serves the
  // next download, which does no harm as the bodies are equal.
  await download(1);
  await download(0);
  expect(requests.map(({ url }) => url)).toEqual([`${api.url}/uploads/stk-0`]);
});

test('a pack is imported through the bot that a developer looks after', async () => {
  const { person, stickers } = await arrive('kira');
  expect(await stickers.fetchTelegramImportStatus()).toEqual({ configured: true });
  const { id } = await stickers.startTelegramStickerImport({ packInput: ' cats ', customName: 'Мои', isPublic: false });
  await expect.poll(async () => (await stickers.pollTelegramImportJob(id)).status, PATIENCE).toBe('done');
  // Cancelling a finished job does not undo it: the status stays 'done' and the ids of its packs
  // come back.
  const { status, packIds } = await stickers.cancelTelegramImportJob(id);
  expect(status).toBe('done');
  expect(await stickers.fetchStickerPacks()).toMatchObject([{ id: packIds[0], name: 'Мои' }]);

  // The import above worked without this step. It comes before the calls that read, test and
  // change the bot's settings.
  await administrationOf(person.session).activateDev('code');
  expect(await stickers.fetchTelegramBotStatus()).toMatchObject({ hasBotToken: true, botTokenSource: 'env' });
  const typed = { enabled: true, apiBaseUrl: api.url, botToken: ' ' };
  // A blank token means the one already in use, here the token the server was started with. A
  // typed one is tried instead, and fails below if wrong.
  expect(await stickers.testTelegramBot(typed)).toMatchObject({ botUsername: 'stickers_bot' });
  await expect(stickers.testTelegramBot({ ...typed, botToken: '1:wrong' })).rejects.toThrow('не принял токен');
  const saved = await stickers.saveTelegramBotConfig({ ...typed, apiBaseUrl: ' ', botToken: '1:other' });
  expect(saved).toMatchObject({ apiBaseUrl: DEFAULT_BOT_API_BASE_URL, botTokenSource: 'db' });
  // A saved token takes the place of the one from the environment. Clearing it brings the latter
  // back, so the source is 'env' again.
  expect(await stickers.saveTelegramBotConfig({ ...typed, clearToken: true })).toMatchObject({ botTokenSource: 'env' });
});
