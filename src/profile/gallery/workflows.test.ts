/*
 * Runs the append and delete workflows against a small in-memory server and checks which calls
 * they make, in what order, and what is stored afterwards. The server holds one user, replaces it
 * on each successful call and logs that call. A gallery is written as a string with one character
 * per slot, where a dot is an empty slot. Tile names are single characters too and serve as the
 * URLs of the uploaded pictures, so expected galleries can be read directly.
 */
import { expect, test, vi } from 'vitest';
import type { User } from '../../../protocol/records';
import { normalizeUser } from '../../../protocol/user';
import type { ProfileStyle } from '../style/profileStyle';
import { padGallerySlots, trimGallerySlots } from '../style/slots';
import { blockOf, slotsOf, styleOf } from '../style/testing/samples';
import { executeAppendPanoramaWorkflow, executeDeleteGalleryBlockWorkflow } from './workflows';

const tiles = (names: string) => [...names].map((name) => new File([], name, { type: 'image/png' }));

/** A server that takes one call at a time and never overwrites a slot. */
function openGallery(stored: string, draft = stored) {
  let user = normalizeUser({ id: 'vera', profileStyle: { bgId: 'pat-hex' }, profileMedia: slotsOf(stored) });
  let busy = false;
  const calls: string[] = [];
  const keepStyle = vi.fn<(style: ProfileStyle) => void>();

  async function answer(call: string, changes: Partial<User>) {
    // Fails the test if a workflow starts a call before the last one was answered; the await below
    // keeps each call open long enough for that to show.
    if (busy) throw new Error('Calls overlap');
    busy = true;
    await Promise.resolve();
    busy = false;
    calls.push(call);
    // Makes a new object, so the user given to the request as `initialUser` stays as it was at the
    // start.
    user = { ...user, ...changes };
    return user;
  }
  const withSlot = (slot: number, url: string) => ({
    profileMedia: trimGallerySlots(padGallerySlots(user.profileMedia).with(slot, url)),
  });

  const request = {
    initialUser: user,
    customizing: true,
    files: tiles('XYZ'),
    draftSlots: slotsOf(draft),
    draftStyle: styleOf({ bgId: 'pat-topo' }),
    keepStyle,
    syncSlots: (profileMedia: string[]) => answer('sync', { profileMedia }),
    saveProfile: (changes: Partial<User>) => answer('save', changes),
    // The URL must be stored: for an unknown one `indexOf` gives -1, and `with` would then empty
    // the last slot.
    deleteMediaKeepSlot: (url: string) => answer(`delete ${url}`, withSlot(user.profileMedia.indexOf(url), '')),
    async uploadSlice({ name }: File, slot: number) {
      // A tile named "!" fails wherever it goes. Throwing before `answer` keeps the failed upload
      // out of the log.
      if (user.profileMedia[slot] || name === '!') throw new Error('Ячейка уже занята');
      return answer(`upload ${slot}`, withSlot(slot, name));
    },
  };
  return { request, calls, keepStyle };
}

// In the second case the draft has moved A from slot 1 to slot 0, so the move is synced before
// slot 1 can be filled. In the third the draft lacks B, but the stored picture is kept and the
// uploads start at slot 2, with no sync.
test.each([
  ['A', 'A', ['upload 1', 'upload 2', 'upload 3', 'save'], 'AXYZ'],
  ['.A', 'A', ['sync', 'upload 1', 'upload 2', 'upload 3', 'save'], 'AXYZ'],
  ['AB', 'A', ['upload 2', 'upload 3', 'upload 4', 'save'], 'ABXYZ'],
])('a panorama is added to the stored %s with the draft %s', async (stored, draft, expectedCalls, slots) => {
  const { request, calls } = openGallery(stored, draft);
  expect(await executeAppendPanoramaWorkflow(request)).toMatchObject({
    ok: true,
    blockCount: 1,
    workingSlots: padGallerySlots(slotsOf(slots)),
    latestUser: { profileMedia: slotsOf(slots), profileStyle: { bgId: 'pat-topo', galleryGap: 'none' } },
  });
  expect(calls).toEqual(expectedCalls);
});

test('the cut, shape and start slot are kept, even when the save answers without a user', async () => {
  const { request } = openGallery('');
  const meta = { presetId: '1x3', cols: 1, rows: 3, totalAspectRatio: 0.4, startSlot: 4 };
  // With null as the answer, the result must come from the slots and style that were sent, since
  // the last known user still has the old style.
  expect(await executeAppendPanoramaWorkflow({ ...request, meta, saveProfile: async () => null })).toMatchObject({
    workingSlots: padGallerySlots(slotsOf('....XYZ')),
    nextStyle: { bgId: 'pat-topo', galleryBlocks: [{ presetId: '1x3', slotIndices: [4, 5, 6], aspectRatio: 0.4 }] },
  });
});

test.each([
  ['A', [new File([], 'notes.txt')], 'Не выбрано ни одного изображения'],
  ['A'.repeat(26), tiles('XY'), 'Недостаточно свободных ячеек'],
])('a refusal stores nothing, case %#', async (stored, files, text) => {
  const { request, calls } = openGallery(stored);
  const result = await executeAppendPanoramaWorkflow({ ...request, files });
  // The very user that was passed in comes back, as no call has replaced it.
  expect(result).toEqual({ ok: false, error: expect.stringContaining(text), latestUser: request.initialUser });
  expect(calls).toEqual([]);
});

// If the first tile fails, no picture has changed and no style is kept. If the second fails, X is
// already stored, so the style is handed over once, and Z is not tried.
test.each([
  ['!YZ', [], 0],
  ['X!Z', ['upload 0'], 1],
])(
  'a failed upload of %s ends the workflow with its own error, and keeps the style of stored tiles',
  async (files, expectedCalls, kept) => {
    const { request, calls, keepStyle } = openGallery('');
    await expect(executeAppendPanoramaWorkflow({ ...request, files: tiles(files) })).rejects.toThrow(
      'Ячейка уже занята',
    );
    expect([calls, keepStyle.mock.calls.length]).toEqual([expectedCalls, kept]);
  },
);

test('deleting a block deletes the pictures that the server still has, and leaves the rest in place', async () => {
  const { request, calls } = openGallery('A.CD', 'ABCD');
  const draftStyle = styleOf({
    galleryTileCaptions: ['a', 'b', 'c', 'd'],
    galleryBlocks: [blockOf('first', '1x3', [2, 1, 0]), blockOf('second', '1x2', [3], 'beside')],
  });
  expect(await executeDeleteGalleryBlockWorkflow({ ...request, draftStyle, blockId: 'unknown' })).toBeNull();

  const result = await executeDeleteGalleryBlockWorkflow({ ...request, draftStyle, blockId: 'first' });
  // B is only in the draft, so it gets no delete call. The calls follow the block's own slot order
  // 2, 1, 0, and the unknown block above has added none.
  expect(calls).toEqual(['delete C', 'delete A', 'save']);
  expect(result?.latestUser.profileMedia).toEqual(slotsOf('...D'));
  expect(result?.nextStyle).toEqual(
    styleOf({ galleryTileCaptions: ['', '', '', 'd'], galleryBlocks: [blockOf('second', '1x2', [3])] }),
  );
});
