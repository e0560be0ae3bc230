/*
 * Checks that a client keeps its data and reports a lost connection when some other machine
 * answers its requests with an HTML page. Two registered users first fill a real test server and
 * the client's own state: a room, a file, a sticker pack, a party. A snapshot of that state is
 * taken, the global fetch is replaced, and nearly every promise-returning method of the clients is
 * run against the page. The outcomes are compared by name, and then the state with the snapshot.
 * At the end the real fetch comes back to let a waiting file through, and one of the users reloads
 * behind the page. The order matters: setup needs the real fetch, and the snapshot must precede
 * the first replacement.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { STARTING_AI_SETTINGS } from '../../protocol/bots/aiSettings';
import { BLANK_PERSONA } from '../../protocol/bots/roomBot';
import type { OwnUser } from '../../protocol/records';
import { STICKER_FILES } from '../../server/testing/stickerFiles';
import { startTestServer, type TestServer } from '../../server/testing/testServer';
import { createAiProviderClient } from '../../src/bots/developer/aiProviderClient';
import { createRoomBotClient } from '../../src/bots/rooms/roomBotClient';
import { fetchClip } from '../../src/bots/voice/speech/fetchClip';
import { createVoiceBotApi } from '../../src/bots/voice/voiceBotApi';
import { Unreachable } from '../../src/core/failure';
import { systemClock } from '../../src/core/native/clock';
import type { Clock } from '../../src/core/platform';
import { createSignedMedia } from '../../src/core/server/signedMedia';
import type { Session } from '../../src/core/session/session';
import { saveFile } from '../../src/core/transfer/saveFile';
import { fetchResolvedMediaMeta } from '../../src/media/links/mediaMeta';
import { resolveYouTubeViaServer } from '../../src/media/links/youTubeStream';
import { fetchGifBytes } from '../../src/profile/gif/playback/gifBytes';
import { type OwnProfile, ownProfileOf } from '../../src/profile/ownProfile';
import { createDiskClient } from '../../src/settings/cloudDisk/diskClient';
import { type Administration, administrationOf } from '../../src/settings/developer/administration';
import { fetchServerUpdateInfo } from '../../src/settings/updates/checks';
import { createStickerClient, type StickerClient } from '../../src/stickers/client/stickerClient';
import { createViewer } from '../testing/session/partyViewer';
import { befriend, type Person, register } from '../testing/session/person';

/**
 * Operations take no parameters, so each table entry wraps its call in an arrow function. Nothing
 * runs while the tables are built, and the same entry can be run once for each status.
 */
type Operation = () => Promise<unknown>;
/**
 * Maps each key to its own name if the value is a function returning a promise, otherwise to
 * never, and then indexes by all keys to get a union of the names. For { load(): Promise<void>;
 * size: number } that gives 'load'. The parameters are never[] because parameter types are
 * compared in reverse, so functions match whatever they take.
 */
type NamesOfOperations<Client> = {
  [Name in keyof Client]: Client[Name] extends (...parameters: never[]) => Promise<unknown> ? Name : never;
}[keyof Client];
/** All operations of a client but the named ones, so that a new one can't be forgotten here. */
type AllBut<Client, Others> = Record<Exclude<NamesOfOperations<Client>, Others>, Operation>;

const picture = new File([STICKER_FILES.gif], 'cat.gif', { type: 'image/gif' });

/**
 * Set in beforeAll, so each may still be undefined in afterAll if the start or a registration
 * failed.
 */
let server: TestServer;
/** How many times as fast as the real clock Anna's timers run. */
let haste = 1;
let anna: Person;
let boris: Person;

/**
 * The haste is read when a timer is set, not when the clock is made, so raising it later speeds up
 * only timers set from then on. At a haste of 20, a wait of 1000 ms takes 50 ms. Everything else
 * comes from the system clock unchanged.
 */
const clock: Clock = { ...systemClock, after: (ms, run) => systemClock.after(ms / haste, run) };

beforeAll(async () => {
  // The test later calls activateDev with this same code, so the two must stay equal.
  server = await startTestServer({ devCode: 'code' });
  // Only Anna gets the adjustable clock; Boris is registered without one. Both must exist before
  // they can be befriended.
  [anna, boris] = await Promise.all([register(server, 'anna', { clock }), register(server, 'boris')]);
  await befriend(anna, boris);
});
afterAll(async () => {
  // The test ends with fetch still replaced, and it may also stop halfway, so the real one is put
  // back here.
  vi.unstubAllGlobals();
  // By now anna may be the reloaded person, since the test reassigns the variable. The optional
  // calls let the cleanup go on after a failed setup.
  for (const person of [anna, boris]) person?.close();
  await server?.close();
});

/** As the Wi-Fi of a hotel answers every request until somebody logs in. */
function answerWithLoginPage(status: number): void {
  // The page starts with a line break, so code that looks only at the very first character finds
  // no tag there.
  const page = '\n<!DOCTYPE html>\n<html><title>Wi-Fi</title></html>';
  // A body can be read only once, so each call gets a Response of its own. The address and options
  // are ignored: no request gets to the test server, whatever host it names. Calling this again
  // simply swaps the status, and vi.unstubAllGlobals still restores the original fetch.
  vi.stubGlobal('fetch', async () => new Response(page, { status, headers: { 'Content-Type': 'text/html' } }));
}

/** What became of each operation: its result, "unreachable", or another error. */
async function outcomesOf(operations: Record<string, Operation>): Promise<Record<string, unknown>> {
  // The operations all start together, and each keeps its name, so the result doesn't depend on
  // which one settles first.
  const outcomes = Object.entries(operations).map(async ([name, operate]) => {
    // Another error is returned as a value instead of being thrown, because a single rejection
    // would make Promise.all drop the outcomes of all the others. The comparison can then show
    // every operation that went wrong, by name.
    const outcome = await operate().catch((error) => (error instanceof Unreachable ? 'unreachable' : error));
    return [name, outcome] as const;
  });
  return Object.fromEntries(await Promise.all(outcomes));
}

test('behind a login page, whatever its status, every operation fails as unreachable, and nothing stored is lost', async () => {
  // This stays the session of the first Anna even after the variable anna is reassigned by the
  // reload at the end.
  const { session } = anna;
  const { environment } = session;
  const { storage, server: access } = environment;
  // Shared by the sticker client, the media functions and the snapshot, so that the snapshot looks
  // into the same cache the operations use.
  const signedMedia = createSignedMedia(access, environment.clock);
  const media = { server: access, signedMedia };
  // Idle work is run at once, so none of it is put off until after the snapshot.
  const stickers = createStickerClient(session, { signedMedia, events: new EventTarget(), whenIdle: (run) => run() });
  const party = createViewer(anna);

  await administrationOf(session).activateDev('code');
  const { room } = await session.createRoom('Поход', 'text', [boris.id]);
  await anna.opens(room.id);
  await session.sendMedia(room.id, { type: 'file', file: picture, fileName: 'cat.gif' });
  // The expression is undefined until the room shows a message, so this waits for the sent file to
  // appear. The message found here supplies the id for editing, deleting and pinning.
  const message = await anna.until('the file', ({ open }) => open?.messages[0]);
  const pack = await stickers.createStickerPack('Коты');
  const sticker = await stickers.uploadStickerToPack(pack.id, picture, false);
  // Loaded again after the upload, so that the store holds the pack together with its sticker.
  await stickers.fetchStickerPacks();
  // Puts a signed address into the cache, where the snapshot expects to find it again.
  const signedUrl = await signedMedia.getSignedMediaUrl(sticker.imageUrl);
  await party.createParty();
  // The list is loaded after the party is created, so that it contains that one room.
  await party.loadPartyRooms();

  // Whoever gets no answer to a removal has to change the room's key in any case.
  const storedNames = () => storage.names().filter((name) => !name.startsWith('qel_owed_rotations'));
  // A function, so that the same view can be taken before and after the failures. Storage is
  // listed as pairs of name and value, so an entry that is added, removed or changed shows up in
  // the comparison.
  const look = () => ({
    session: session.store.getState(),
    storage: storedNames().map((name) => [name, storage.getItem(name)]),
    stickers: stickers.store.getState(),
    signedUrl: signedMedia.getCachedSignedMediaUrl(sticker.imageUrl),
    party: party.state().party,
    lobby: party.status(),
  });
  const before = look();
  // Makes sure there is something to lose: comparing two empty snapshots would prove nothing.
  // Arrays must match in length here, so there has to be exactly one pack with one sticker, and
  // one party room.
  expect(before).toMatchObject({ signedUrl, stickers: { packs: [{ stickers: [sticker] }] }, lobby: { rooms: [{}] } });

  const profile = ownProfileOf(session);
  const administration = administrationOf(session);
  const place = { roomId: room.id, messageId: message.id };
  const friend = boris.state.user as OwnUser;
  const disk = createDiskClient(access);
  const diskConfig = { enabled: true, minSizeBytes: 1, folderName: 'QEL', rootMode: 'auto' } as const;
  const ai = createAiProviderClient(access);
  const roomBots = createRoomBotClient(session, room.id);
  const voiceBot = createVoiceBotApi(access);
  const voice = { name: 'Вера', traits: '', voiceId: 'irina', responseMode: 'free', bargeIn: true } as const;
  const tables = {
    session: {
      // Names must be unique across all the tables, because they are merged into one object before
      // running. If two tables shared a name, only the later operation would be run.
      auth: () => session.auth({ mode: 'login', username: 'anna', password: 'correct horse', displayName: '' }),
      changePassword: () => session.changePassword('correct horse', 'battery staple'),
      changeServer: () => session.changeServer('http://127.0.0.1:1'),
      refresh: () => session.refresh(),
      loadMessages: () => session.loadMessages(room.id),
      editMessage: () => session.editMessage(room.id, message.id, 'Кот'),
      deleteMessage: () => session.deleteMessage(message.id, room.id),
      // Invented ids will do here and below, since the replaced fetch answers before any server
      // could look them up.
      votePoll: () => session.votePoll('poll', 'option', place),
      closePoll: () => session.closePoll('poll', place),
      // What she has sent is here already.
      openFile: () => session.openFile({ ...message, fileUrl: '/uploads/other' }),
      openDM: () => session.openDM(boris.id),
      createRoom: () => session.createRoom('Пикник', 'text', []),
      openSavedMessages: () => session.openSavedMessages(),
      inviteToRoom: () => session.inviteToRoom(room.id, friend),
      roomMembers: () => session.roomMembers(room.id),
      renameRoom: () => session.renameRoom(room.id, 'Пикник'),
      uploadRoomAvatar: () => session.uploadRoomAvatar(room.id, picture),
      // Removals can stand beside the other operations and be tried once per status, because the
      // server never hears of them.
      kickMember: () => session.kickMember(room.id, boris.id),
      shareKeyWithBot: () => session.shareKeyWithBot(room.id, friend),
      leaveRoom: () => session.leaveRoom(room.id),
      deleteRoom: () => session.deleteRoom(room.id),
      pinMessage: () => session.pinMessage(room.id, message.id),
      unpinMessage: () => session.unpinMessage(room.id),
      search: () => session.search('пикник'),
      friendRequest: () => session.friendRequest({ targetUsername: 'vera' }),
      friendRespond: () => session.friendRespond('friendship', 'reject'),
    } satisfies AllBut<Session, QuietSessionOperation>,
    profile: {
      updateProfile: () => profile.updateProfile({ displayName: 'Вера' }),
      updateProfileStyle: () => profile.updateProfileStyle({ statusText: 'В пути' }),
      uploadAvatar: () => profile.uploadAvatar(picture),
      uploadBanner: () => profile.uploadBanner(picture),
      removeBanner: () => profile.removeBanner(),
      uploadCustomBg: () => profile.uploadCustomBg(picture),
      removeCustomBg: () => profile.removeCustomBg(),
      uploadGalleryMedia: () => profile.uploadGalleryMedia(picture),
      removeGalleryMedia: () => profile.removeGalleryMedia('/uploads/one.gif'),
    } satisfies AllBut<OwnProfile, never>,
    administration: {
      activateDev: () => administration.activateDev('code'),
      getDevUsers: () => administration.getDevUsers(),
      deleteDevUser: () => administration.deleteDevUser(boris.id),
      devResetUserPassword: () => administration.devResetUserPassword(boris.id, 'battery staple'),
    } satisfies AllBut<Administration, never>,
    stickers: {
      fetchStickerPacks: () => stickers.fetchStickerPacks(),
      createStickerPack: () => stickers.createStickerPack('Псы'),
      setStickerPackPublic: () => stickers.setStickerPackPublic(pack.id, true),
      deleteStickerPack: () => stickers.deleteStickerPack(pack.id),
      subscribeStickerPack: () => stickers.subscribeStickerPack(pack.id),
      unsubscribeStickerPack: () => stickers.unsubscribeStickerPack(pack.id),
      uploadStickerToPack: () => stickers.uploadStickerToPack(pack.id, picture, false),
      replaceSticker: () => stickers.replaceSticker(sticker, picture, false),
      deleteSticker: () => stickers.deleteSticker(sticker.id),
      fetchStickerPackById: () => stickers.fetchStickerPackById(pack.id),
      discoverStickerPacks: () => stickers.discoverStickerPacks(),
      // An address not used before, so no copy kept from the earlier upload can stand in for a
      // request.
      getStickerBlob: () => stickers.getStickerBlob('/uploads/stk-new.gif'),
      buildStickerMessage: () => stickers.buildStickerMessage({ ...sticker, imageUrl: '/uploads/stk-new.gif' }),
      fetchTelegramImportStatus: () => stickers.fetchTelegramImportStatus(),
      startTelegramStickerImport: () => stickers.startTelegramStickerImport({ packInput: 'cats', isPublic: false }),
      pollTelegramImportJob: () => stickers.pollTelegramImportJob('job'),
      cancelTelegramImportJob: () => stickers.cancelTelegramImportJob('job'),
      fetchTelegramBotStatus: () => stickers.fetchTelegramBotStatus(),
      saveTelegramBotConfig: () => stickers.saveTelegramBotConfig({ enabled: true, apiBaseUrl: '' }),
      testTelegramBot: () => stickers.testTelegramBot({ apiBaseUrl: '' }),
    } satisfies AllBut<StickerClient, 'resolveSignedStickerUrl'>,
    disk: {
      loadYaDiskStatus: () => disk.loadYaDiskStatus(),
      saveYaDiskConfig: () => disk.saveYaDiskConfig(diskConfig),
      saveOAuthClient: () => disk.saveOAuthClient(diskConfig),
      startYaDiskOAuth: () => disk.startYaDiskOAuth(),
      testYaDiskConnection: () => disk.testYaDiskConnection(),
      migrateFilesToYaDisk: () => disk.migrateFilesToYaDisk(),
      disconnectYaDisk: () => disk.disconnectYaDisk(),
    } satisfies AllBut<typeof disk, never>,
    ai: {
      loadAiProviderStatus: () => ai.loadAiProviderStatus(),
      saveAiBotSettings: () => ai.saveAiBotSettings(STARTING_AI_SETTINGS),
      testAiBotConnection: () => ai.testAiBotConnection(),
    } satisfies AllBut<typeof ai, never>,
    roomBots: {
      fetchRoomBots: () => roomBots.fetchRoomBots(),
      createAndBindRoomBot: () => roomBots.createAndBindRoomBot({ ...BLANK_PERSONA, name: 'Макс' }),
      bindExistingRoomBotKey: () => roomBots.bindExistingRoomBotKey(friend),
      generateRoomBotCharacterProfile: () =>
        roomBots.generateRoomBotCharacterProfile({ name: 'Макс', characterSource: '', notes: '' }),
      updateRoomBot: () => roomBots.updateRoomBot('bot', { enabled: false }),
      clearRoomBotMemory: () => roomBots.clearRoomBotMemory('bot'),
      deleteRoomBot: () => roomBots.deleteRoomBot('bot'),
    } satisfies AllBut<typeof roomBots, never>,
    voiceBot: {
      fetchVoiceBotState: () => voiceBot.fetchVoiceBotState(room.id),
      joinVoiceBot: () => voiceBot.joinVoiceBot(room.id, voice),
      leaveVoiceBot: () => voiceBot.leaveVoiceBot(room.id),
      updateVoiceBotConfig: () => voiceBot.updateVoiceBotConfig(room.id, voice),
      clearVoiceBotMemory: () => voiceBot.clearVoiceBotMemory(room.id),
      sendVoiceBotUtterance: () => voiceBot.sendVoiceBotUtterance(room.id, { clientTranscript: 'Привет' }),
      sendVoiceBotPrompt: () => voiceBot.sendVoiceBotPrompt(room.id, 'Привет'),
      interruptVoiceBot: () => voiceBot.interruptVoiceBot(room.id),
    } satisfies AllBut<typeof voiceBot, never>,
    others: {
      // These functions belong to no single client, so this table has no type check and the
      // compiler won't notice if one is left out.
      fetchServerUpdateInfo: () => fetchServerUpdateInfo(access),
      fetchClip: () => fetchClip(access, '/api/voice-bot/kitchen/speech/one', new AbortController().signal),
      saveFile: () => saveFile(`${anna.line.url}/uploads/avatar.png`, 'avatar.png'),
    },
  };

  // Whatever is tried again needn't take its time.
  haste = 20;
  // Each status invites a different mistake: 200 looks like success, 401 like a login that has
  // ended, 404 like something that no longer exists.
  for (const status of [200, 401, 404]) {
    answerWithLoginPage(status);
    const outcomes = await outcomesOf(Object.assign({}, ...Object.values(tables)));
    // The expected object is built from the names that were run, giving { auth: 'unreachable',
    // refresh: 'unreachable' } and so on. A failure therefore shows just the operations that ended
    // differently, with what they returned.
    expect(outcomes).toEqual(Object.fromEntries(Object.keys(outcomes).map((name) => [name, 'unreachable'])));
  }

  // These never fail, but must not take the page for an answer either.
  const quiet = {
    reloadOpenRoom: [() => session.reloadOpenRoom(), undefined],
    isMessageDeleted: [() => session.isMessageDeleted(room.id, message.id), false],
    fetchSingleMessage: [() => session.fetchSingleMessage(room.id, message.id), null],
    fetchUser: [() => session.fetchUser(boris.id), null],
    loadPartyRooms: [() => party.loadPartyRooms(), undefined],
    getSignedMediaUrl: [() => signedMedia.getSignedMediaUrl('/uploads/new.gif'), `${anna.line.url}/uploads/new.gif`],
    fetchGifBytes: [() => fetchGifBytes(`${anna.line.url}/uploads/new.gif`), null],
    fetchResolvedMediaMeta: [() => fetchResolvedMediaMeta('https://rutube.ru/video/abc123/', media), null],
    resolveYouTubeViaServer: [
      () => resolveYouTubeViaServer('abcdefghijk', media),
      expect.objectContaining({ code: 'network_error' }),
    ],
  } satisfies Record<string, [Operation, unknown]>;
  // Each pair is split into what to run and what should come out. The page with status 404 is
  // still in place from the loop, so a message that can't be fetched must not count as deleted.
  const expected = Object.entries(quiet).map(([name, [, result]]) => [name, result]);
  const operations = Object.entries(quiet).map(([name, [operation]]) => [name, operation]);
  expect(await outcomesOf(Object.fromEntries(operations))).toEqual(Object.fromEntries(expected));

  // Deleting, leaving, renaming and logging in have all been tried by now, so this fails if any of
  // them left a lasting change without the server's consent.
  expect(look()).toEqual(before);

  // What was sent goes out once somebody has logged in.
  answerWithLoginPage(200);
  // Not awaited yet: the file can't go out while the page answers, and the page is only taken away
  // further down. Waiting for the count of unsent files first proves that the file really was held
  // back.
  const sending = session.sendMedia(room.id, { type: 'file', file: picture, fileName: 'dog.gif' });
  await anna.until('the waiting file', ({ unsentCount }) => unsentCount === 1);
  vi.unstubAllGlobals();
  // Completes against the real test server. The haste is still 20, so timers set by Anna's session
  // run short.
  await sending;

  // Must come before the reload, so that the new client meets the page from its very first
  // request.
  answerWithLoginPage(404);
  // A shell brings the client itself, so it also starts behind the page.
  anna = await anna.reload();
  // Waits until the loading has given up, so that the check below sees the state after the failure
  // and not one from before it.
  await anna.until('the end of the loading', ({ roomsPhase }) => roomsPhase === 'failed');
  // With no server to ask, the user can only come from what was stored, so a 404 at the start must
  // not log her out.
  expect(anna.state.user).toEqual(before.session.user);
});

/** They never fail, wait for the network, go over the event channel, or only run what they are given. */
type QuietSessionOperation =
  | 'start'
  | 'reloadOpenRoom'
  | 'loadOlderMessages'
  | 'fetchSingleMessage'
  | 'completePreview'
  | 'isMessageDeleted'
  | 'fetchUser'
  | 'sendText'
  | 'sendMedia'
  | 'toggleReaction'
  | 'rotateAfterRemoval'
  | 'changeOwnRecord'
  | 'canShareRoomKey'
  | 'safetyNumber';
