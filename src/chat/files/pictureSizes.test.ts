/*
 * Checks how picture sizes outlive a page, how a sent file is matched to its message, and what the
 * storage accepts.
 */
import { expect, test } from 'vitest';
import { createMemoryStorage } from '../../core/native/testing/memoryStorage';
import { createManualClock } from '../../core/session/testing/manualClock';
import { write } from '../testing/testConversation';
import { createPictureSizes } from './pictureSizes';

const photo = write('photo', { type: 'file', fileName: 'озеро.jpg', fileSize: 4 });
const size = { width: 900, height: 1200 };

/**
 * Passing an earlier page's storage stands for a reload: the new cache has only what was saved
 * there.
 */
function openPage(storage = createMemoryStorage()) {
  const clock = createManualClock();
  return { storage, clock, sizes: createPictureSizes({ storage, clock, measurePicture: async () => size }) };
}

test('a picture seen once is known after a reload, until the person signs out', () => {
  const { storage, clock, sizes } = openPage();
  sizes.set(photo, size);
  clock.pass(1000);
  expect(openPage(storage).sizes.get(photo)).toEqual(size);

  // This starts another delayed save. `forget` has to cancel it, or the sizes would be back in
  // storage a second later.
  sizes.set(write('later'), size);
  sizes.forget();
  clock.pass(1000);
  expect(openPage(storage).sizes.get(photo)).toBeUndefined();
  expect(storage.getItem('qel_picture_sizes')).toBeNull();
});

test('one’s own picture is known before its message exists', async () => {
  const { sizes } = openPage();
  // The content is 4 bytes long, so name and size match the photo's; with 5 bytes nothing is
  // found.
  await sizes.expect(new File(['1234'], 'озеро.jpg'));
  expect(sizes.get(photo)).toEqual(size);
  expect(sizes.get({ ...photo, fileSize: 5 })).toBeUndefined();
});

test('the storage holds a thousand sizes, and what else lies there is ignored', () => {
  const { storage, clock, sizes } = openPage();
  // These are 1001 sizes, one too many, so the oldest, `0`, is dropped.
  for (let index = 0; index <= 1000; index += 1) sizes.set(write(`${index}`), size);
  clock.pass(1000);
  const { sizes: next } = openPage(storage);
  expect([next.get(write('0')), next.get(write('1'))]).toEqual([undefined, size]);

  storage.setItem('qel_picture_sizes', JSON.stringify([['photo', 0, 5], ['photo', '3', 4], 'photo', null]));
  expect(openPage(storage).sizes.get(photo)).toBeUndefined();
});
