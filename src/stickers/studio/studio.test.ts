/*
 * Runs the studio's stores against a stubbed sticker client, and reads the outcome from the
 * stores, the stub's calls and the shared notice. Each test builds its own studio through
 * openStudio, and the import tests go on from there through startImport. The name of a file
 * chooses how its upload ends, and a fake clock drives the polling and the delays. Several tests
 * leave a promise pending, change the state and await it afterwards, so the order of their lines
 * is the scenario itself.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  DEFAULT_STICKER_LIMITS,
  type Sticker,
  type StickerImportJob,
  type StickerPack,
} from '../../../protocol/stickers';
import { createAbortError, Failure, ServerRefusal, Unreachable } from '../../core/failure';
import { clearNotice, noticeStore } from '../../widgets/notices/notices';
import type { StickerClient } from '../client/stickerClient';
import { createDiscovery } from './discovery';
import { createStudio } from './studio';

const pack = (id: string) => ({ id }) as StickerPack;
const sticker: Sticker = { id: 'old', packId: 'p', imageUrl: '/old.webp', mimeType: 'image/webp', emoji: '🐈' };
const files = (...names: string[]) => names.map((name) => new File([name], name));
/**
 * Holds the container marks of an animated WebP with zeros in place of picture data. The queue
 * tests expect it to stay out of the editor.
 */
const animatedWebp = new File([`RIFF\0\0\0\0WEBPVP8X\n\0\0\0\x02${'\0'.repeat(9)}ANIM${'\0'.repeat(32)}`], 'a.webp');
/**
 * A running job at 0 of 9 unless the fields say otherwise, as they are spread last. The id stays
 * 'j' by default, because the import ignores an answer whose id differs from that of the job it
 * follows.
 */
const job = (fields: Partial<StickerImportJob> = {}): StickerImportJob => ({
  ...{ id: 'j', status: 'running', title: 'Коты', error: '', packIds: ['p1', 'p2'] },
  ...{ current: 0, total: 9, imported: 0, skipped: 0, ...fields },
});

/** The name of a file decides what becomes of it. */
const FAILURES: Record<string, Error> = {
  refused: new Failure('Пак полон'),
  crashing: new TypeError('raw'),
  signedOut: createAbortError(),
};

function openStudio() {
  const uploaded: string[] = [];
  let account = {};
  const client = {
    // Compares accounts by identity, so signOut needs no more than a new empty object to make
    // every earlier watch answer false.
    watchAccount() {
      const watched = account;
      return () => account === watched;
    },
    // Two is small enough for three picked files to go over the limit.
    getStickerLimits: () => ({ ...DEFAULT_STICKER_LIMITS, maxStickersPerPack: 2 }),
    onStickersUpdated: () => () => {},
    fetchStickerPacks: vi.fn(async () => []),
    fetchTelegramImportStatus: async () => ({ configured: true }),
    createStickerPack: vi.fn(async () => pack('new')),
    deleteStickerPack: vi.fn(async () => {}),
    replaceSticker: vi.fn(async () => {}),
    getStickerBlob: vi.fn(async () => new Blob(['still'])),
    // Throws before it records the name, so uploaded lists what was stored, in the order of
    // storing.
    async uploadStickerToPack(_: string, { name }: File) {
      if (FAILURES[name]) throw FAILURES[name];
      uploaded.push(name);
    },
    // The job starts out running, and the default poll leaves it so. A test ends it by giving the
    // poll or the cancel another answer.
    startTelegramStickerImport: async () => job(),
    pollTelegramImportJob: vi.fn(async () => job()),
    cancelTelegramImportJob: vi.fn(async () => job({ status: 'cancelled', imported: 3 })),
    discoverStickerPacks: vi.fn(async (_: string): Promise<StickerPack[]> => []),
    // Knows every id, while discoverStickerPacks finds nothing by default. A result in the first
    // search test therefore comes from here.
    fetchStickerPackById: async (id: string) => pack(id),
  };
  // Preparation gives back the same file, so its name still picks the failure at the upload.
  const studio = createStudio(client as unknown as StickerClient, async (file) => ({ file, hasTransparency: true }));
  const signOut = () => (account = {});
  const discovery = createDiscovery(studio);
  // The studio is open from the start, which has already caused one load of the packs.
  return { studio, discovery, client, uploaded, signOut, close: studio.open(), shown: studio.store.getState };
}

// Has to come before a test opens the import, or its polling interval would run on the real clock.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

describe('a batch of files', () => {
  // In the first row the refusal sets the reason, and the raw error after it brings no sentence
  // and leaves it standing, hence 2 of 3. Without a reason the text has just the counts. Where
  // every file fails, the counts are left out. The abort stops the batch before 'a' and shows
  // nothing.
  it.each([
    [['refused', 'crashing', 'a'], ['a'], 'Пак полон (ошибок: 2 из 3)'],
    [['a', 'crashing'], ['a'], 'Не удалось загрузить 1 из 2 файлов'],
    [['refused'], [], 'Пак полон'],
    [['crashing'], [], 'Не удалось добавить стикеры'],
    [['signedOut', 'a'], [], ''],
  ])('%j stores %j', async (picked, stored, error) => {
    const { studio, uploaded, shown } = openStudio();
    await studio.addStickersToPack('p', files(...picked));
    expect(uploaded).toEqual(stored);
    expect(shown()).toMatchObject({ error, progress: null });
  });

  it('sends nothing and says nothing to the next person after a sign-out during preparation', async () => {
    const { studio, uploaded, close, signOut } = openStudio();
    const noticeBefore = noticeStore.getState();
    // Runs up to the wait for the preparation of 'a' before it returns, so the closing and the
    // sign-out below fall into that wait.
    const batch = studio.addStickersToPack('p', files('a', 'b'));
    close();
    signOut();
    await batch;
    // Even a direct report is dropped now: the studio is closed, and the account it was made for
    // is gone.
    studio.showError('Поздний отказ');
    expect(uploaded).toEqual([]);
    expect(noticeStore.getState()).toBe(noticeBefore);
  });

  it.each([
    [false, 'Пак полон (ошибок: 1 из 2)', ''],
    [true, undefined, 'Пак полон (ошибок: 1 из 2)'],
  ])('goes on when the studio closes, and tells of its failure (back: %s)', async (isBack, notice, error) => {
    // The notice store is shared by the tests, and the second row expects no notice at all.
    clearNotice();
    const { studio, uploaded, close, shown } = openStudio();
    const batch = studio.addStickersToPack('p', files('refused', 'a'));
    close();
    if (isBack) studio.open();
    // Closing resets the tab, the loading flag and the banners, but neither the selection nor the
    // progress of a running batch.
    expect(shown()).toMatchObject({ selectedPackId: 'p', progress: { packId: 'p', total: 2 } });
    await batch;
    expect(uploaded).toEqual(['a']);
    expect([noticeStore.getState()?.text, shown().error]).toEqual([notice, error]);
  });

  // A blank name gives the default title. Three files are cut to the limit of 2 before the batch,
  // so the third counts as no failure. With one of two refused, the notice and the error stand
  // side by side. With none stored, the new pack is deleted again.
  it.each([
    [['a', 'b', 'c'], 'Импортировано 2 стикеров в пак «Telegram стикеры»', /^$/, 0],
    [['a', 'refused'], 'Импортировано 1 стикеров в пак «Telegram стикеры»', /ошибок: 1 из 2/, 0],
    [['crashing'], '', /^Ни один выбранный файл не подошёл/, 1],
  ])('%j as a new pack', async (picked, notice, error, deletedPacks) => {
    const { studio, client, shown } = openStudio();
    await studio.importStickerFilesManually(files(...picked), ' ', false);
    expect(shown()).toMatchObject({ notice, error: expect.stringMatching(error) });
    expect(client.deleteStickerPack).toHaveBeenCalledTimes(deletedPacks);
  });
});

describe('a new pack', () => {
  it.each([
    ['is selected, and the field is emptied', {}, { newPackName: '', selectedPackId: 'new' }],
    ['spares the next name', { newPackName: 'Псы' }, { newPackName: 'Псы', selectedPackId: 'new' }],
    ['spares the choice of another pack', { selectedPackId: 'p' }, { newPackName: '', selectedPackId: 'p' }],
  ])('%s', async (_, meanwhile, expected) => {
    const { studio, client, shown } = openStudio();
    studio.store.setState({ newPackName: 'Коты' });
    // The second call finds creating already set and returns, which is why the client is asked
    // once.
    const creations = [studio.createPack(), studio.createPack()];
    // Falls between the request and its answer. A name or a selection that differs from the
    // remembered one is the person's newer choice and is kept.
    studio.store.setState(meanwhile);
    await Promise.all(creations);
    expect(shown()).toMatchObject({ ...expected, creating: false });
    expect(client.createStickerPack).toHaveBeenCalledExactlyOnceWith('Коты');
  });
});

describe('the editing queue', () => {
  it('uploads what moves at once, and stays on a picture that was not stored', async () => {
    const { studio, uploaded } = openStudio();
    const { editing } = studio;
    // The two PNG files wait for the editor. The GIF, despite its capital letters, and the
    // animated WebP go straight to the pack.
    await editing.openManualBgQueue('p', [...files('1.png', 'b.GIF'), animatedWebp, ...files('2.png')]);
    await editing.save(new File([], 'refused'), true);
    expect(editing.store.getState().queue?.index).toBe(0);
    // Leaves 1.png behind, so the next save belongs to 2.png and empties the queue.
    editing.skip();
    await editing.save(new File([], 'cut'), true);
    expect(uploaded).toEqual(['b.GIF', 'a.webp', 'cut']);
    expect(editing.store.getState().queue).toBeNull();
  });

  it('opens at once, while what moves is on its way', async () => {
    const { studio, client } = openStudio();
    const { editing } = studio;
    // Notes at the moment of the upload whether the queue is already there. A check after the
    // await would pass for a late opening too.
    const isOpenDuringUpload = vi.fn(async () => editing.store.getState().queue !== null);
    client.uploadStickerToPack = isOpenDuringUpload as never;
    await editing.openManualBgQueue('p', files('a.gif', '1.png'));
    await expect(isOpenDuringUpload.mock.results[0]?.value).resolves.toBe(true);
  });

  it('does not open a sticker whose file comes after the person has gone on', async () => {
    const { studio } = openStudio();
    // Not awaited, so that the tab changes while the sticker's file is still being fetched.
    const opening = studio.editing.reeditStickerBackground(sticker);
    studio.showTab('discover');
    await opening;
    expect(studio.editing.store.getState()).toMatchObject({ queue: null, openingId: null });
  });

  it('saves a re-edited sticker in place of the old one', async () => {
    const { studio, client, uploaded } = openStudio();
    const cut = new File([], 'cut');
    await studio.editing.reeditStickerBackground(sticker);
    await studio.editing.save(cut, true);
    expect(client.replaceSticker).toHaveBeenCalledWith(sticker, cut, true);
    // An upload here would mean a second sticker beside the old one.
    expect(uploaded).toEqual([]);
  });

  it('keeps the picture under the editor when others arrive late, and opens them next', async () => {
    const { editing } = openStudio().studio;
    const edited = () => editing.store.getState().queue?.files.map(({ name }) => name);
    // Left pending, so that the second call can put first.png under the editor before late.png
    // gets its turn.
    const behindUpload = editing.openManualBgQueue('p', files('slow.gif', 'late.png'));
    await editing.openManualBgQueue('p', files('first.png'));
    await behindUpload;
    expect(edited()).toEqual(['first.png']);
    await editing.save(new File([], 'cut'), true);
    expect(edited()).toEqual(['late.png']);
    editing.close();
    expect(edited()).toBeUndefined();
  });

  it('never opens an animated WebP', async () => {
    const { studio, client, shown } = openStudio();
    client.getStickerBlob.mockResolvedValue(animatedWebp);
    await studio.editing.reeditStickerBackground(sticker);
    expect(studio.editing.store.getState().queue).toBeNull();
    // Any text will do, as long as the refusal is not silent.
    expect(shown().error).not.toBe('');
  });
});

describe('an import', () => {
  async function startImport() {
    const opened = openStudio();
    const { packImport, showTab } = opened.studio;
    const closeImport = packImport.open();
    // Comes before the start, which remembers the tab. A finished import moves the person to
    // 'mine' only from that same place.
    showTab('telegram');
    packImport.store.setState({ packInput: 'cats', botToken: 'secret' });
    await packImport.startServerStickerImport();
    expect(packImport.store.getState().botToken).toBe('');
    // Forgets the load made by opening the studio, so later counts hold just the reloads caused by
    // the import.
    opened.client.fetchStickerPacks.mockClear();
    return { ...opened, packImport, closeImport };
  }

  it.each<[Partial<StickerImportJob>, object, reloads: number]>([
    [
      { status: 'done', imported: 8, skipped: 1 },
      { tab: 'mine', selectedPackId: 'p1', notice: 'Импортировано 8 стикеров в «Коты» (пропущено: 1)' },
      1,
    ],
    [{ status: 'cancelled', imported: 2 }, { tab: 'mine', notice: 'Импортировано 2 стикеров в «Коты»' }, 1],
    [{ status: 'cancelled' }, { tab: 'telegram', notice: '', error: '' }, 0],
    [{ status: 'error', imported: 2, error: 'Нет места' }, { tab: 'telegram', notice: '', error: 'Нет места' }, 1],
  ])('acts once on %j, though slow polls overlap', async (end, expected, reloads) => {
    const { client, shown } = await startImport();
    // Polls leave every 650 ms and take 2000 ms, so four are in flight when the first answer lands
    // at 2650 ms. That one ends the job, and the other three find none running and are dropped.
    client.pollTelegramImportJob.mockImplementation(() => new Promise((answer) => setTimeout(answer, 2000, job(end))));
    await vi.advanceTimersByTimeAsync(10_000);
    expect(shown()).toMatchObject(expected);
    expect(client.fetchStickerPacks).toHaveBeenCalledTimes(reloads);
  });

  it('that failed after the studio was left says so at the next visit', async () => {
    const { studio, client, close, closeImport, shown } = await startImport();
    close();
    // Closing keeps a job that still runs, and the next opening polls for it again.
    closeImport();
    client.pollTelegramImportJob.mockResolvedValue(job({ status: 'error', error: 'Нет места' }));
    studio.open();
    studio.packImport.open();
    await vi.advanceTimersByTimeAsync(2000);
    expect(shown().error).toBe('Нет места');
  });

  // The new pack is selected behind the 'discover' tab, but on 'mine' it would replace the pack in
  // use, so 'own' stays.
  it.each([
    ['discover', 'p1'],
    ['mine', 'own'],
  ] as const)('leaves a person who has gone on to "%s" there', async (tab, selectedPackId) => {
    const { studio, client, shown } = await startImport();
    studio.showTab(tab);
    studio.selectPack('own');
    client.pollTelegramImportJob.mockResolvedValue(job({ status: 'done', imported: 8 }));
    await vi.advanceTimersByTimeAsync(2000);
    expect(shown()).toMatchObject({ tab, selectedPackId, notice: 'Импортировано 8 стикеров в «Коты»' });
  });

  it('spares the next link, which is typed while the packs are loaded', async () => {
    const { packImport, client } = await startImport();
    client.pollTelegramImportJob.mockResolvedValue(job({ status: 'done' }));
    client.fetchStickerPacks.mockImplementation(async () => {
      // The reload swallows a failure of this check, but 'dogs' is then never typed and the last
      // expectation fails.
      expect(packImport.store.getState().packInput).toBe('');
      packImport.store.setState({ packInput: 'dogs' });
      return [];
    });
    await vi.advanceTimersByTimeAsync(2000);
    expect(packImport.store.getState().packInput).toBe('dogs');
  });

  it('loads what did arrive after a cancel, without a notice', async () => {
    const { packImport, client, shown } = await startImport();
    // Comes before the first tick, and the answer ends the job at once, so no poll is sent. Its 3
    // stickers still cause a reload.
    await packImport.cancel();
    await vi.advanceTimersByTimeAsync(2000);
    expect(shown()).toMatchObject({ tab: 'telegram', notice: '', selectedPackId: 'p1' });
    expect(client.fetchStickerPacks).toHaveBeenCalledOnce();
    expect(client.pollTelegramImportJob).not.toHaveBeenCalled();
  });

  // A lost connection is retried at the next tick, whereas a 404 means that the server no longer
  // knows the job.
  it.each([
    [new Unreachable(), 'running'],
    [new ServerRefusal('Задача не найдена', 404), 'error'],
  ])('after the poll failed with %s is %s', async (failure, status) => {
    const { packImport, client } = await startImport();
    client.pollTelegramImportJob.mockRejectedValue(failure);
    await vi.advanceTimersByTimeAsync(2000);
    expect(packImport.store.getState().job?.status).toBe(status);
  });
});

describe('the search', () => {
  it.each([
    [' 0A1b-2c3 ', ['0A1b-2c3']],
    ['0a1b-2c', []],
    ['котики и псы', []],
  ])('for %j runs once after the typing, and finds by code %j', async (query, ids) => {
    const { discovery, client } = openStudio();
    discovery.setQuery('0');
    // Too short for the search to start, and the next query begins the wait anew.
    await vi.advanceTimersByTimeAsync(200);
    discovery.setQuery(query);
    await vi.advanceTimersByTimeAsync(220);
    expect(client.discoverStickerPacks).toHaveBeenCalledOnce();
    expect(discovery.store.getState().results).toEqual(ids.map(pack));
  });

  it('drops the late answer to an earlier query', async () => {
    const { discovery, client } = openStudio();
    // The empty query is answered after 5000 ms and the later one after 10, so the older answer
    // arrives last and must not replace the newer.
    client.discoverStickerPacks.mockImplementation(
      (query) => new Promise((answer) => setTimeout(answer, query ? 10 : 5000, [pack(query)])),
    );
    discovery.setQuery('');
    discovery.setQuery('коты');
    await vi.advanceTimersByTimeAsync(6000);
    expect(discovery.store.getState()).toMatchObject({ results: [pack('коты')], searching: false });
  });
});
