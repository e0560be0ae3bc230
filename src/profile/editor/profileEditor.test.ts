/*
 * Drives the profile editor through its own methods, over a small server kept in memory.
 * `openEditor` wires the two together: a request changes the user in the session's store, and the
 * editor rebases its drafts on that, as it would after a real answer. The tests then compare the
 * editor's state, the stored record and the notice. Where the order of events matters, a test
 * holds an upload back, or replaces one answer of the server and acts inside it.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import type { OwnUser } from '../../../protocol/records';
import { Failure, ServerRefusal, Unreachable } from '../../core/failure';
import type { Session } from '../../core/session/session';
import { anna } from '../../core/session/testing/testRecords';
import { clearNotice, noticeStore } from '../../widgets/notices/notices';
import { standInSession } from '../../widgets/testing/standInSession';
import type { OwnProfile } from '../ownProfile';
import { moveOrSwapProfileStyleSlots } from '../style/moveTiles';
import { moveOrSwapGallerySlot, padGallerySlots, trimGallerySlots } from '../style/slots';
import { blockOf, styleOf } from '../style/testing/samples';
import { compactEditorPolicy as compact, type ProfileEditorPolicy, wideEditorPolicy as wide } from './editorPolicy';
import { createProfileEditor, type ProfileEditor } from './profileEditor';

// Node has no pictures.
vi.mock('../../widgets/photo/fitForUpload', () => ({ fitForUpload: async (file: File) => file }));

/**
 * The bytes are plain text and the name may lack an extension, so only the type marks the file as
 * a picture.
 */
const picture = (name: string) => new File(['picture'], name, { type: 'image/png' });
/**
 * Six bytes of signature and `size - 6` zeros make exactly `size` bytes. Name and type claim JPEG,
 * so only the contents give the GIF away.
 */
const gif = (size: number) => new File(['GIF89a', new Uint8Array(size - 6)], 'film.jpg', { type: 'image/jpeg' });
const fullGallery = (count: number) => Array.from({ length: count }, (_, slot) => `old${slot}`);
const notice = () => noticeStore.getState()?.text;

/** An open editor over a server that keeps a picture under its file name. */
function openEditor(policy: ProfileEditorPolicy, fields: Partial<OwnUser> = {}) {
  const stored = () => session.store.getState().user as OwnUser;
  const storeFields = (patch: Partial<OwnUser>) => {
    // The clone shares no objects with the record before it, so unchanged fields can be recognised
    // only by their content.
    session.store.setState({ user: structuredClone({ ...stored(), ...patch }) });
    return stored();
  };
  const storeSlots = (slots: string[]) => storeFields({ profileMedia: trimGallerySlots(slots) });
  const addPicture: OwnProfile['uploadGalleryMedia'] = async (file, wanted) => {
    const slots = padGallerySlots(stored().profileMedia);
    // Without a wanted slot the first empty one is taken. In a full gallery `indexOf` gives -1,
    // `slots[-1]` is undefined, and the upload is refused like one into a filled slot.
    const slot = wanted ?? slots.indexOf('');
    if (slots[slot] !== '') throw new ServerRefusal('Ячейка уже занята', 409);
    return storeSlots(slots.with(slot, (file as File).name));
  };
  // One mock serves both update methods, so its calls count every request that saves names, style
  // or slots.
  const updateProfile = vi.fn<OwnProfile['updateProfile']>(async (patch) => storeFields(patch));
  const server = {
    updateProfile,
    updateProfileStyle: updateProfile,
    uploadAvatar: vi.fn<OwnProfile['uploadAvatar']>(async () => void storeFields({ avatarUrl: 'avatar' })),
    uploadGalleryMedia: vi.fn(addPicture),
    removeGalleryMedia: vi.fn(async (url: string) =>
      storeSlots(stored().profileMedia.map((at) => (at === url ? '' : at))),
    ),
  };
  const session: Session = standInSession({ user: { ...anna, ...fields } });
  // The cast hides that only the methods listed above exist. A test that makes the editor call
  // another one has to add it to `server`.
  const editor = createProfileEditor(session, server as Partial<OwnProfile> as OwnProfile, stored(), () => policy);
  // The editor counts as shown from here on. Without this, failures would also appear as notices
  // under the wide policy.
  const closeScreen = editor.follow();
  // The notice store is shared by the tests of this module, so a notice left behind would show up
  // in the next one.
  onTestFinished(clearNotice);
  onTestFinished(closeScreen);
  editor.openProfileCustomizer();

  /** Keeps the next upload under way until the returned function is called. */
  const holdUpload = () => {
    // The promise runs its callback at once, so `release` is already the resolver when it is
    // returned.
    let release = () => {};
    const released = new Promise<void>((resolve) => (release = resolve));
    // The picture is placed at the release, not at the call, and therefore by the slots that are
    // stored then. Later uploads are answered at once again.
    server.uploadGalleryMedia.mockImplementationOnce((...upload) => released.then(() => addPicture(...upload)));
    return release;
  };
  const state = editor.store.getState;
  // Trimmed, so that expectations can be written without the empty slots at the end.
  const draftSlots = () => trimGallerySlots(state().drafts.slots);
  return { editor, session, server, state, stored, storeFields, draftSlots, addPicture, holdUpload, closeScreen };
}

/**
 * Three tiles in one row, delivered when `cutting` resolves. Passing a promise of its own lets a
 * test act while the cut is under way.
 */
function addPanorama(editor: ProfileEditor, startSlot?: number, cutting = Promise.resolve()) {
  return editor.applyPanoramaFiles(
    cutting.then(() => ({
      files: ['p1', 'p2', 'p3'].map(picture),
      recommendedLayout: 'grid-3',
      recommendedGap: 'none',
      recommendedSpans: [],
      recommendedAspects: [],
      meta: { presetId: '3x1', cols: 3, rows: 1, totalAspectRatio: 3, startSlot },
    })),
  );
}

/**
 * Goes through `edit` like a person's change, so it has no effect while the drafts are locked.
 */
const chooseFrame = (editor: ProfileEditor, frameId: string) =>
  editor.edit(({ style }) => ({ style: { ...style, frameId } }));

/**
 * Slots and style move together; moving the slots alone would leave the caption behind at the old
 * place.
 */
const moveTile = (editor: ProfileEditor, from: number, to: number) =>
  editor.edit(({ slots, style }) => ({
    slots: moveOrSwapGallerySlot(slots, from, to),
    style: moveOrSwapProfileStyleSlots(style, from, to),
  }));

describe('drafts', () => {
  it('keep what was edited and follow the stored record in the rest', async () => {
    const { editor, state, storeFields, draftSlots } = openEditor(wide, { profileMedia: ['a', 'b'] });
    editor.edit(({ slots }) => ({ displayName: 'Аня', slots: moveOrSwapGallerySlot(slots, 0, 4) }));
    chooseFrame(editor, 'soft-pink');
    // This upload changes the record in between, so the edits have to survive two rebases.
    await editor.uploadCroppedAvatarOrBanner('avatar', picture('cut'));
    // The record changes in three ways at once: a new status, another background, and slots in
    // which "b" has gone and "c" has come.
    storeFields({ statusText: 'В пути', profileStyle: { bgId: 'other' }, profileMedia: ['a', '', 'c'] });

    expect(state().drafts).toMatchObject({
      displayName: 'Аня',
      statusText: 'В пути',
      style: { frameId: 'soft-pink', bgId: 'other' },
    });
    // The moved "a" stays in slot 4, "b" disappears, and "c" takes its stored slot 2, which is
    // free in the draft.
    expect(draftSlots()).toEqual(['', '', 'c', '', 'a']);
  });

  // The first row differs from the record only in what cleaning takes away: spaces around the
  // texts and the "@". It must not count as a change. The last row moves a picture and leaves
  // everything else alone.
  it.each([
    [{ displayName: ' Анна ', username: '@anna', statusText: ' ' }, false],
    [{ statusText: 'В пути' }, true],
    [{ slots: ['', 'a'] }, true],
  ])('closing after %j asks: %s, and so does a reload', (change, asks) => {
    const { editor, state } = openEditor(wide, { profileMedia: ['a'] });
    const close = vi.fn();
    editor.edit(() => change);
    expect(editor.hasUnsentWork()).toBe(asks);
    editor.requestClose(close);
    // Without changes `close` is called and the mode stays "editing"; it is the end of the screen
    // that leads back to "viewing".
    expect([state().mode, close.mock.calls.length]).toEqual(asks ? ['confirming', 0] : ['editing', 1]);
  });
});

describe('a screen that goes away', () => {
  it.each([
    ['keeps unsaved edits for the next one', { statusText: 'В пути' }, 'editing'],
    ['leaves nothing open without them', {}, 'viewing'],
  ])('%s', (_, edits, mode) => {
    const { editor, state, storeFields, closeScreen } = openEditor(compact);
    editor.edit(() => edits);
    // With edits this raises the question about unsaved changes. The screen then goes away without
    // an answer, and the editor must be back in "editing", not stuck in "confirming".
    editor.requestClose(vi.fn());
    closeScreen();
    // Nobody is watching any more, yet the name that wasn't edited still follows the record.
    storeFields({ displayName: 'Аня' });
    expect(state()).toMatchObject({ mode, drafts: { displayName: 'Аня', ...edits } });
  });
});

describe('saving', () => {
  // What is typed during a save is compared with what was sent. The empty status equals the record
  // before the save, but differs from the "В пути" being stored, so it is a new edit that has to
  // stay open.
  it.each([
    ['В пути домой', 'editing'],
    // As it was before the save.
    ['', 'editing'],
    [undefined, 'viewing'],
  ])('keeps "%s", typed while it runs, for the next one', async (statusText, mode) => {
    const { editor, server, state, stored, storeFields } = openEditor(wide);
    const close = vi.fn();
    // The edit falls between sending the patch and its answer, the moment at which newer text
    // could be lost.
    server.updateProfile.mockImplementationOnce(async (patch) => {
      if (statusText !== undefined) editor.edit(() => ({ statusText }));
      return storeFields(patch);
    });
    editor.edit(() => ({ statusText: 'В пути' }));
    await editor.saveAndClose(close);
    // All three rows store the text that was there when the save began. The screen closes only if
    // nothing newer is left.
    expect([stored().statusText, close.mock.calls.length]).toEqual(['В пути', mode === 'viewing' ? 1 : 0]);
    expect(state()).toMatchObject({ mode, drafts: { statusText: statusText ?? 'В пути' } });
  });

  it.each([
    [{ displayName: '  ' }, 'Ник не может быть пустым'],
    [{ username: '@a' }, 'Username должен содержать минимум 2 символа'],
  ])('%j is refused before any request', async (change, error) => {
    const { editor, server, state } = openEditor(compact);
    editor.edit(() => change);
    expect(await editor.saveProfileCustomization()).toBe(false);
    // The compact policy shows outcomes as notices, but not a failed save, so the mistake appears
    // only in the error line.
    expect([state().error, notice(), server.updateProfile.mock.calls]).toEqual([error, undefined, []]);
  });

  it.each([
    ['wide', ' @anya', wide, 1],
    ['compact', ' @anya', compact, 2],
    ['compact', '@anna', compact, 1],
  ])('%s, username "%s"', async (_, username, policy, requests) => {
    const { editor, server, state, stored } = openEditor(policy);
    editor.edit(() => ({ username, statusText: ' В пути ' }));
    expect(await editor.saveProfileCustomization()).toBe(true);
    expect(server.updateProfile).toHaveBeenCalledTimes(requests);
    expect(stored()).toMatchObject({ username: username.trim().slice(1), statusText: 'В пути' });
    expect(state().mode).toBe('viewing');
  });

  // The second answer resolves, but without a record. That has to count as a refusal, not as a
  // success.
  it.each([
    ['Ошибка соединения с сервером', () => Promise.reject(new Unreachable())],
    ['Не удалось сохранить оформление', async () => null],
  ])('"%s" leaves the drafts open', async (error, answer) => {
    const { editor, server, state } = openEditor(wide);
    server.updateProfile.mockImplementationOnce(answer);
    editor.edit(() => ({ statusText: 'В пути' }));
    // Puts the editor under the question first: a save that fails from there must lead back to
    // "editing", where the error can be read.
    editor.requestClose(vi.fn());
    expect(await editor.saveProfileCustomization()).toBe(false);
    expect(state()).toMatchObject({ mode: 'editing', saving: false, error, drafts: { statusText: 'В пути' } });
  });

  // The same failure has two places. The wide policy shows all failures in the error line. The
  // compact one doesn't list "addMedia" there, and a refused upload offers no repeat, so the
  // notice alone tells of it.
  it.each([
    ['wide', wide, 'Файл слишком большой', undefined],
    ['compact', compact, '', 'Файл слишком большой'],
  ])('%s: behind a failed upload it leaves the failure in sight', async (_, policy, inline, asNotice) => {
    const { editor, server, state, stored } = openEditor(policy);
    const close = vi.fn();
    server.uploadGalleryMedia.mockRejectedValue(new Failure('Файл слишком большой'));
    editor.edit(() => ({ statusText: 'В пути' }));
    // Not awaited, so that the save below lines up behind an upload that is going to fail.
    void editor.addGalleryMediaFiles([picture('new')]);
    await editor.saveAndClose(close);
    // The save succeeds in both rows. In the compact one its own sentence must not replace the
    // notice of the failed upload, which `run` ensures by comparing the failure count before and
    // after.
    expect([stored().statusText, state().error, notice()]).toEqual(['В пути', inline, asNotice]);
    // An error line would vanish with the screen, so the wide editor stays open. The notice
    // outlives the sheet, which may close.
    expect(close).toHaveBeenCalledTimes(inline ? 0 : 1);
  });

  it('behind a hanging upload lets the sheet close, and is cancelled with the drafts', async () => {
    const { editor, server, state, stored, holdUpload } = openEditor(compact);
    const release = holdUpload();
    editor.edit(() => ({ statusText: 'В пути' }));
    void editor.addGalleryMediaFiles([picture('first')]);
    const saving = editor.saveProfileCustomization();
    editor.requestClose(vi.fn());
    expect(state().mode).toBe('confirming');
    editor.discardCustomizerDrafts();
    // The upload is still held here. The waiting save gives up its place at once instead of
    // hanging until the release.
    expect([await saving, state().saving]).toEqual([false, false]);

    // Shows that the queue still works after the cancelled save: the second picture follows the
    // first, and no update was ever sent.
    const next = editor.addGalleryMediaFiles([picture('second')]);
    release();
    await next;
    expect([stored().profileMedia, server.updateProfile.mock.calls]).toEqual([['first', 'second'], []]);
  });

  it('waits for an upload, so that the saved slots hold its picture', async () => {
    const { editor, server, holdUpload } = openEditor(wide);
    const release = holdUpload();
    void editor.addGalleryMediaFiles([picture('new')]);
    const saving = editor.saveProfileCustomization();
    // Makes sure the upload is really under way, with the save waiting behind it, before it is
    // released.
    await expect.poll(() => server.uploadGalleryMedia).toHaveBeenCalled();
    release();
    await saving;
    // The slots are read when the save's turn comes. Read at the press of the button, they would
    // have been empty.
    expect(server.updateProfile.mock.calls).toMatchObject([[{ profileMedia: ['new'] }]]);
  });
});

describe('pictures', () => {
  it('of a batch fill the requested slot first, and those without room are reported', async () => {
    const { editor, state, stored } = openEditor(wide, { profileMedia: fullGallery(24) });
    // Slots 24, 25 and 26 are free. The text file is dropped, "a" gets the requested 26, "b" 24
    // and "c" 25, and "d" finds no room.
    await editor.addGalleryMediaFiles([new File(['text'], 'a.txt'), ...['a', 'b', 'c', 'd'].map(picture)], 26);
    expect(stored().profileMedia.slice(24)).toEqual(['b', 'c', 'a']);
    expect(state()).toMatchObject({ error: 'Максимум 27 фото в профиле', uploadingGallery: false });
  });

  // Slot 0 is free in the draft, but "a" still fills it on the server. The batch upload stores the
  // move first and then uses slot 0. The single upload names no slot, so the server picks slot 1.
  // The draft looks the same either way.
  it.each([
    ['wide', wide, ['new', '', 'a']],
    ['compact', compact, ['a', 'new']],
  ])('%s: take a slot that only the draft has emptied', async (_, policy, onServer) => {
    const { editor, stored, draftSlots } = openEditor(policy, { profileMedia: ['a'] });
    editor.edit(({ slots }) => ({ slots: moveOrSwapGallerySlot(slots, 0, 2) }));
    await editor.addGalleryMediaFiles([picture('new')], 0);
    expect([draftSlots(), stored().profileMedia]).toEqual([['new', '', 'a'], onServer]);
  });

  // The limit itself is allowed and one byte more is not. The stored name ends in ".gif" although
  // the file was picked as "film.jpg", because the contents decide.
  it.each([
    [0, 'GIF добавлена в профиль', ['film.gif']],
    [1, 'GIF файл слишком большой (максимум 15 МБ)', []],
  ])('a GIF of 15 MiB and %i bytes on a phone: "%s"', async (more, text, slots) => {
    const { editor, draftSlots } = openEditor(compact);
    await editor.addGalleryMediaFiles([gif(15 * 1024 * 1024 + more)]);
    expect([notice(), draftSlots()]).toEqual([text, slots]);
  });

  it('a move that an upload has stored keeps its caption after cancelling, and nothing else is stored', async () => {
    const profileStyle = { galleryTileCaptions: ['Утро'] };
    const { editor, state, draftSlots } = openEditor(wide, { profileMedia: ['a'], profileStyle });
    moveTile(editor, 0, 2);
    chooseFrame(editor, 'soft-pink');
    // Slot 0 is still filled on the server, which forces the move to be stored before the upload.
    await editor.addGalleryMediaFiles([picture('new')], 0);
    editor.discardCustomizerDrafts();
    const { galleryTileCaptions, frameId } = state().drafts.style;
    // After the discard the drafts show what is stored: the caption has moved along with "a" to
    // slot 2, while the unsaved frame was not sent with it.
    expect([draftSlots(), galleryTileCaptions.slice(0, 3), frameId]).toEqual([
      ['new', '', 'a'],
      ['', '', 'Утро'],
      'none',
    ]);
  });

  it('one that is moved while it is being removed leaves the caption of its neighbour alone', async () => {
    const profileStyle = { galleryTileCaptions: ['Утро', 'Вечер'] };
    const { editor, server, state, storeFields } = openEditor(wide, { profileMedia: ['a', 'b'], profileStyle });
    server.removeGalleryMedia.mockImplementationOnce(async () => {
      // The swap puts "b" and its caption into slot 0 and "a" into slot 1 while the request is
      // under way. Clearing the slot where "a" started would wipe out "Вечер".
      moveTile(editor, 0, 1);
      return storeFields({ profileMedia: ['', 'b'] });
    });
    await editor.removeGalleryMediaItem('a');
    expect(state().drafts.style.galleryTileCaptions.slice(0, 2)).toEqual(['Вечер', '']);
  });

  it('a removed one takes its caption along', async () => {
    const profileStyle = { galleryTileCaptions: ['Утро', 'Вечер'] };
    const { editor, state, draftSlots } = openEditor(wide, { profileMedia: ['a', 'b'], profileStyle });
    await editor.removeGalleryMediaItem('a');
    // The neighbour keeps its slot: a removal leaves a gap and doesn't close it up.
    expect([draftSlots(), state().drafts.style.galleryTileCaptions.slice(0, 2)]).toEqual([
      ['', 'b'],
      ['', 'Вечер'],
    ]);
  });

  it.each([
    ['wide', wide],
    ['compact', compact],
  ])('%s: a new one inherits nothing from one that was removed without a save', async (_, policy) => {
    const profileStyle = { galleryTileCaptions: ['Утро', 'Вечер'], galleryBlocks: [blockOf('a', '2x1', [0, 1])] };
    const { editor, state, stored } = openEditor(policy, { profileMedia: ['a', 'b'], profileStyle });
    await editor.removeGalleryMediaItem('a');
    // Drops the cleaned draft style without saving it. The record still holds the caption "Утро"
    // and a block over slots 0 and 1, though slot 0 is empty.
    editor.discardCustomizerDrafts();
    editor.openProfileCustomizer();
    editor.edit(({ style }) => ({
      style: { ...style, galleryTileCaptions: style.galleryTileCaptions.with(1, 'Ночь') },
    }));
    await editor.addGalleryMediaFiles([picture('new')]);

    // The block shrinks to the slot whose picture is still there, so the new picture in slot 0
    // doesn't join it.
    const galleryBlocks = [blockOf('a', '2x1', [1])];
    expect(stored().profileMedia).toEqual(['new', 'b']);
    // The clean-up is stored without the unsaved "Ночь": the server keeps "Вечер", while the draft
    // below keeps the edit.
    expect(stored().profileStyle).toEqual(styleOf({ galleryTileCaptions: ['', 'Вечер'], galleryBlocks }));
    expect(state().drafts.style).toEqual(styleOf({ galleryTileCaptions: ['', 'Ночь'], galleryBlocks }));
  });

  it.each([
    ['wide', wide, 'Ошибка обновления аватара', undefined],
    ['compact', compact, 'Ошибка загрузки (500)', 'Ошибка загрузки (500)'],
  ])('%s: a refused avatar says so, and can be sent again', async (_, policy, inline, asNotice) => {
    const { editor, server, state, stored } = openEditor(policy);
    // Only the first attempt is refused. This refusal still leaves the upload repeatable, which is
    // why the error line shows it under the compact policy as well.
    server.uploadAvatar.mockRejectedValueOnce(new ServerRefusal('Ошибка загрузки (500)', 500, false));
    await editor.uploadCroppedAvatarOrBanner('avatar', picture('cut'));
    expect([state().error, notice(), state().uploadingAvatar]).toEqual([inline, asNotice, false]);

    // Another operation's failure covers it for a while.
    editor.edit(() => ({ displayName: '' }));
    await editor.saveProfileCustomization();
    // The latest failure is the one on show, and a failed save brings no repeat of its own.
    expect([state().error, state().retry]).toEqual(['Ник не может быть пустым', null]);
    editor.edit(() => ({ displayName: 'Аня' }));
    await editor.saveProfileCustomization();
    // The successful save removes its own failure but spares the repeatable one, which comes back
    // into sight.
    expect(state().error).toBe(inline);

    state().retry?.();
    // `retry` returns nothing that could be awaited, so the outcome is polled.
    await expect.poll(() => stored().avatarUrl).toBe('avatar');
    await expect.poll(state).toMatchObject({ error: '', retry: null, uploadingAvatar: false });
  });

  it('of a batch that broke off go on with the first that is missing', async () => {
    const { editor, server, state, stored, addPicture } = openEditor(wide);
    // "a" succeeds, "b" loses the connection, and from then on the server answers normally. A lost
    // connection isn't the picture's fault, so the batch stops before "c".
    server.uploadGalleryMedia.mockImplementationOnce(addPicture).mockRejectedValueOnce(new Unreachable());
    await editor.addGalleryMediaFiles(['a', 'b', 'c'].map(picture));
    expect([stored().profileMedia, state().error]).toEqual([['a'], 'Ошибка соединения при загрузке фото']);
    state().retry?.();
    // Had the retry started over, "a" would be stored twice.
    await expect.poll(() => stored().profileMedia).toEqual(['a', 'b', 'c']);
  });

  it('of a batch go on after a damaged one, which is named', async () => {
    const { editor, server, state, stored, addPicture } = openEditor(wide);
    const damaged = new Failure('Этот файл не открывается как картинка');
    server.uploadGalleryMedia.mockRejectedValueOnce(damaged).mockImplementationOnce(addPicture);
    await editor.addGalleryMediaFiles(['a.jpg', 'b.jpg', 'c.jpg'].map(picture), 2);
    // The refused "a.jpg" didn't use up the requested slot 2, so "b.jpg" gets it and "c.jpg" takes
    // the first free one.
    expect(stored().profileMedia).toEqual(['c.jpg', '', 'b.jpg']);
    expect(state()).toMatchObject({ error: 'Этот файл не открывается как картинка: «a.jpg»', retry: null });
  });

  it('a failure after the dialog has closed shows as a notice', async () => {
    const { editor, server, closeScreen } = openEditor(wide);
    server.uploadGalleryMedia.mockRejectedValue(new Failure('Файл слишком большой'));
    const uploading = editor.addGalleryMediaFiles([picture('a')]);
    // The wide policy shows no notices by itself. Only the closed screen turns this failure into
    // one.
    closeScreen();
    await uploading;
    expect(notice()).toBe('Файл слишком большой');
  });

  it('never reach the profile of whoever signs in next', async () => {
    const { editor, server, storeFields } = openEditor(wide);
    // The first answer arrives together with another person's sign-in. The second picture is then
    // stopped before its request, by the check for the owner.
    server.uploadGalleryMedia.mockImplementationOnce(async () => storeFields({ id: 'boris' }));
    await editor.addGalleryMediaFiles(['a', 'b'].map(picture));
    expect(server.uploadGalleryMedia).toHaveBeenCalledOnce();
  });
});

describe('a panorama', () => {
  it('locks the drafts while it uploads, and a save pressed meanwhile keeps its block', async () => {
    const { editor, state, stored, holdUpload } = openEditor(compact);
    editor.edit(() => ({ statusText: 'В пути' }));
    const release = holdUpload();
    const adding = addPanorama(editor, 0);
    // Made while the upload is held. The lock must swallow it, since the finished panorama
    // replaces the draft style.
    chooseFrame(editor, 'soft-pink');
    expect(state()).toMatchObject({ locked: true, drafts: { style: { frameId: 'none' } } });

    const saving = editor.saveProfileCustomization();
    release();
    await adding;
    // Read before the save is awaited, because the save announces its own success in the same
    // place.
    expect(notice()).toBe('Панорама нарезана и добавлена (с ячейки #1)!');
    await saving;
    expect(stored()).toMatchObject({
      statusText: 'В пути',
      profileMedia: ['p1', 'p2', 'p3'],
      profileStyle: { galleryBlocks: [{ slotIndices: [0, 1, 2] }] },
    });
  });

  it('that fails halfway shows the tiles that the server holds, and keeps the edits', async () => {
    const { editor, server, state, draftSlots, addPicture } = openEditor(wide);
    chooseFrame(editor, 'soft-pink');
    // One tile gets through and all later ones are refused, so the workflow breaks off at the
    // second.
    server.uploadGalleryMedia.mockImplementationOnce(addPicture).mockRejectedValue(new ServerRefusal('', 500, false));
    await addPanorama(editor);
    // The tile on the server is visible in the draft, because the rebase followed the record after
    // the first answer.
    expect(draftSlots()).toEqual(['p1']);
    expect(state()).toMatchObject({
      error: 'Не удалось загрузить фрагмент панорамы (#2)',
      locked: false,
      drafts: { style: { frameId: 'soft-pink' } },
    });
  });

  it.each([
    ['while its screen is open', false],
    ['behind a closed screen', true],
  ])('whose style is not stored %s is mended by the next save', async (_, closes) => {
    const { editor, server, state, stored, closeScreen } = openEditor(compact);
    // All three tiles are stored, and then the request for their style fails. The server now has
    // pictures without the block that belongs to them.
    server.updateProfile.mockRejectedValueOnce(new ServerRefusal('', 500, false));
    if (closes) {
      editor.discardCustomizerDrafts();
      closeScreen();
    }
    await addPanorama(editor);
    expect(notice()).toBe('Панорама загружена, но не удалось сохранить стиль');
    if (closes) editor.openProfileCustomizer();
    // The block survives in the drafts even after the screen was closed and opened again, so the
    // next save can store it.
    expect(state().drafts.style.galleryBlocks).toMatchObject([{ slotIndices: [0, 1, 2] }]);

    await editor.saveProfileCustomization();
    expect(stored()).toMatchObject({
      profileMedia: ['p1', 'p2', 'p3'],
      profileStyle: { galleryBlocks: [{ slotIndices: [0, 1, 2] }] },
    });
  });

  it.each([
    ['is stored when the screen closes', anna, ['p1', 'p2', 'p3']],
    ['reaches nobody when another person signs in', { ...anna, id: 'other' }, []],
  ])('%s during the cut', async (_, user, profileMedia) => {
    const { editor, session, stored, closeScreen } = openEditor(wide);
    // The timer lets the operation start and wait for the cut first. The screen closes and the
    // user changes only after that.
    const cutting = new Promise<void>((resolve) => setTimeout(resolve)).then(() => {
      editor.discardCustomizerDrafts();
      closeScreen();
      // In the first row the id stays the same, so the operation goes on behind the closed screen.
      // In the second it differs, and the check for the owner ends the operation before the first
      // upload.
      session.store.setState({ user });
    });
    await addPanorama(editor, 0, cutting);
    expect(stored().profileMedia).toEqual(profileMedia);
  });

  it('is deleted with its tiles', async () => {
    const { editor, state, stored } = openEditor(compact, { profileMedia: ['a'] });
    await addPanorama(editor);
    await editor.deleteGalleryPanoramaBlock(state().drafts.style.galleryBlocks[0]?.id ?? '');
    // Only the block's own tiles are gone; "a", which was there before the panorama, keeps its
    // slot.
    expect(stored()).toMatchObject({ profileMedia: ['a'], profileStyle: { galleryBlocks: [] } });
    expect(notice()).toBe('Блок панорамы удалён');
  });
});
