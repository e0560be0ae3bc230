/*
 * Builds the world in which the sweep tests run, and returns the server, its recorded routes, the
 * people, and an id for each thing that a sample needs. The fake services start first, because the
 * settings of the server contain their addresses. Then people are registered and befriended, join
 * the group and the party, and one of them is put out again. After that the owner creates the bot,
 * files, stickers, track and upload. The order carries meaning: whoever is to have lost a right
 * must first have held it.
 */
import { subscribe, unsubscribe } from 'node:diagnostics_channel';
import type { FastifyInstance } from 'fastify';
import { onTestFinished } from 'vitest';
import { deriveSharedKey, inviteContext } from '../../../protocol/crypto/keyPair';
import { encryptString } from '../../../protocol/crypto/texts';
import { QEL2_CHUNK_OVERHEAD, QEL2_HEADER_BYTES } from '../../../protocol/limits';
import { eventually, payloadsOf, startBotWorld } from '../../bots/testing/botWorld';
import { wavHeader } from '../../media/party/demoTrack';
import { AI_KEY } from '../../testing/fakeAiProvider';
import { BOT_TOKEN, startFakeBotApi } from '../../testing/fakeBotApi';
import { DISK_CLIENT, DISK_TOKEN, startFakeCloudDisk } from '../../testing/fakeCloudDisk';
import { fileForm, STICKER_FILES } from '../../testing/stickerFiles';
import { type Device, register } from '../../testing/testPerson';

/**
 * The header is made for 64, the number of zero bytes that follow it.
 */
export const SOUND = Buffer.concat([wavHeader(64), Buffer.alloc(64)]);

/**
 * It goes to the server only as `botWrap`, encrypted for the bot, so its plain text in an answer,
 * event or log is a leak.
 */
const ROOM_SECRET = 'secret-of-the-group';
const PARTIES = '/api/watch-party/rooms';

/** What no answer, event or log may hold, whoever asks. */
export const SECRETS = [AI_KEY, BOT_TOKEN, DISK_TOKEN, DISK_CLIENT.clientSecret, ROOM_SECRET];

/**
 * A server with every service connected, on which the owner has one of everything. The member is in her group and her
 * party, and the removed one was. The guest waits for the group's secret. The developer is in neither.
 */
export async function startSweepScene() {
  const disk = await startFakeCloudDisk();
  const botApi = await startFakeBotApi({ cats: { title: 'Коты', stickers: [{ bytes: STICKER_FILES.png }] } });
  onTestFinished(async () => {
    await disk.close();
    await botApi.close();
  });
  // On a busy machine a sweep takes minutes, in which the party would go on without its absent host.
  const begunAt = Date.now();
  // The server's clock runs a hundred times slower than the real one: the five minutes of the
  // longest test, 300,000 ms, pass as 3,000 ms.
  const now = () => begunAt + Math.floor((Date.now() - begunAt) / 100);
  const settings = { ...disk.settings, botApiUrl: botApi.url, botToken: BOT_TOKEN, now };
  // The server has to start inside `recordRoutes`, or its routes would be registered before
  // anybody listens.
  const { routes, result: world } = await recordRoutes(() => startBotWorld(settings));
  const { server, anna: owner, annaKeys, boris: member, dev: developer, roomId } = world;
  const removed = await register(server, 'removed');
  const stranger = await register(server, 'stranger');
  const guest = await register(server, 'guest');
  onTestFinished(() => {
    for (const device of [removed, stranger, guest]) device.leave();
  });
  await developer.post('/api/dev/yadisk/config', { oauthToken: DISK_TOKEN, ...DISK_CLIENT });

  const room = `/api/rooms/${roomId}`;
  // With `host_only` the queue and playback samples that need the owner can be refused to a
  // member. The sample that opens the controls to all comes after them.
  const partyId: string = (await owner.post(PARTIES, { controlMode: 'host_only' })).party.id;
  const party = `${PARTIES}/${partyId}`;
  for (const friend of [member, removed, guest]) await befriend(owner, friend);
  for (const person of [member, removed]) {
    await owner.post(`${room}/invite`, { targetUserId: person.id, encryptedCodeForTarget: 'wrap' });
    await owner.post(`${party}/invite`, { targetUserId: person.id });
    await person.post(`${party}/join`);
    await person.emit('wp:join-socket', { partyId });
  }
  // The removed one joins the voice chat too, so that the kick has to end this as well.
  for (const person of [owner, member, removed]) await person.emit('voice:join', { roomId });
  await owner.post(`${room}/kick`, { targetUserId: removed.id });
  // Unlike the invitations above, this one has no `encryptedCodeForTarget`, which leaves the guest
  // without the secret.
  await owner.post(`${room}/invite`, { targetUserId: guest.id });
  await removed.post(`${party}/leave`);
  // Stays unanswered, so that the owner has a request to respond to. The friendships above are
  // settled, which makes it the first of `incomingRequests`.
  await developer.post('/api/friends/request', { targetUserId: owner.id });

  const { bot } = await owner.post(`${room}/bots`, { name: 'Макс' });
  // Combines the owner's private key with the bot's public one, in a context that names this room.
  const botKey = await deriveSharedKey(annaKeys.privateKeyJwk, bot.publicKeyJwk, inviteContext(roomId));
  const botWrap = await encryptString(botKey, ROOM_SECRET);
  await owner.post(`${room}/bots/${bot.id}/key`, { encryptedCodeForTarget: botWrap });
  await owner.post(`/api/voice-bot/${roomId}/join`, { greet: true });
  // The greeting is made in the background, and its id is known only once the event arrives.
  await eventually(() => payloadsOf(owner, 'voice-bot:speech')).toHaveLength(1);
  const { speechId } = payloadsOf(owner, 'voice-bot:speech')[0];
  await owner.post(`/api/voice-bot/${roomId}/interrupt`);

  const { fileUrl } = await owner.post('/api/upload', fileForm('file', 'sealed'));
  const pollData = JSON.stringify({ id: 'poll', question: 'Да?', options: [{ id: 'yes', text: 'Да' }] });
  const { pack } = await owner.post('/api/stickers/packs', { name: 'Пак' });
  const { sticker } = await owner.post(
    `/api/stickers/packs/${pack.id}/stickers`,
    fileForm('sticker', STICKER_FILES.png),
  );
  const { job } = await owner.post('/api/stickers/import/telegram', { packInput: 'cats' });
  // An unfinished import would go on writing during the sweep and disturb the comparison of stored
  // changes.
  await eventually(async () => (await owner.get(`/api/stickers/import/jobs/${job.id}`)).job.status).toBe('done');
  const song = await owner.post(`${party}/upload`, fileForm('file', SOUND));
  const { track } = await owner.emit('wp:queue:add', { partyId, track: { url: song.url } });
  const upload = await owner.post('/api/upload/init', UPLOAD_SIZES);

  // Else everybody has the same.
  server.rows(`UPDATE users SET kdfSalt = 'salt of ' || username`);
  // Read after the salts have been made distinct. A salt such as "salt of guest" in somebody
  // else's answer then shows whose data got out.
  const accounts = server.rows<Record<'id' | 'verifier' | 'encryptedPrivateKey' | 'kdfSalt', string>>(
    'SELECT * FROM users WHERE NOT isBot',
  );

  return {
    server,
    routes,
    /** What no answer or event may tell this person: everybody's verifier, and the sealed keys of all others. */
    secretsFrom: (reader: Device) => [
      ...SECRETS,
      server.dataFolder,
      ...accounts.map(({ verifier }) => verifier),
      ...accounts
        .filter(({ id }) => id !== reader.id)
        .flatMap(({ encryptedPrivateKey, kdfSalt }) => [encryptedPrivateKey, kdfSalt]),
    ],
    people: { owner, member, removed, stranger, developer },
    roomId,
    partyId,
    botWrap,
    speechId: speechId as string,
    fileUrl: fileUrl as string,
    song: song as { url: string; fileName: string },
    guestId: guest.id,
    botId: bot.id as string,
    messageId: (await owner.send(roomId, 'sealed', { type: 'file', fileUrl })).id,
    pollId: (await owner.send(roomId, 'sealed', { type: 'poll', pollData })).id,
    pollData,
    friendshipId: (await owner.get('/api/friends')).incomingRequests[0].friendshipId as string,
    packId: pack.id as string,
    stickerId: sticker.id as string,
    jobId: job.id as string,
    trackId: (track as { id: string }).id,
    uploadId: upload.uploadId as string,
  };
}

/**
 * Taken from the return value, so a new property reaches the samples without a second declaration.
 */
export type SweepScene = Awaited<ReturnType<typeof startSweepScene>>;

/**
 * One byte of content in one chunk: the encrypted size is that byte, the header and the overhead
 * of a single chunk. The chunk sample sends exactly this many bytes, so these numbers must change
 * together.
 */
export const UPLOAD_SIZES = {
  fileSize: 1,
  encryptedSize: 1 + QEL2_HEADER_BYTES + QEL2_CHUNK_OVERHEAD,
  totalChunks: 1,
};

/**
 * Two requests that cross make the friendship, so no request id has to be looked up and accepted.
 */
async function befriend(one: Device, other: Device): Promise<void> {
  await one.post('/api/friends/request', { targetUserId: other.id });
  await other.post('/api/friends/request', { targetUserId: one.id });
}

/** The routes of the server that `start` starts, as "METHOD /pattern". HEAD runs the handler of GET. */
async function recordRoutes<Result>(start: () => Promise<Result>) {
  // Filled while the server starts. Fastify announces each new instance on the diagnostics
  // channel, early enough for the `onRoute` hook to see the routes added afterwards.
  const routes: string[] = [];
  const watch = (message: unknown) =>
    (message as { fastify: FastifyInstance }).fastify.addHook('onRoute', ({ method, url }) => {
      // `method` is a single name or a list, and `flat` makes both a list. `['GET', 'HEAD']` on
      // `/x` is recorded once, as "GET /x".
      for (const one of [method].flat()) if (one !== 'HEAD') routes.push(`${one} ${url}`);
    });
  subscribe('fastify.initialization', watch);
  // The channel belongs to the whole process, so the listener is removed even if the start fails.
  // Otherwise it would go on hooking into the servers of later tests.
  const result = await start().finally(() => unsubscribe('fastify.initialization', watch));
  return { routes, result };
}
