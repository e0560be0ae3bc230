/*
 * Checks that `takeFiles` leaves out a folder and says so in a notice.
 */
import { expect, test } from 'vitest';
import { noticeStore } from '../notices/notices';
import { takeFiles } from './useFileDrop';

test('a dropped folder is named and left out, the files beside it are taken', () => {
  const files = ['a.txt', 'Отпуск', 'b.txt'].map((name) => new File(['x'], name));
  const items = files.map(({ name }) => ({
    kind: 'file',
    webkitGetAsEntry: () => ({ isDirectory: name === 'Отпуск' }),
  }));
  // Text comes first to shift `items` against `files`. If it weren't filtered out, index 2 would
  // pair the folder's entry with "b.txt".
  const text = { kind: 'string', webkitGetAsEntry: () => null };
  const dropped = { files, items: [text, ...items] } as unknown as DataTransfer;
  expect(takeFiles(dropped).map(({ name }) => name)).toEqual(['a.txt', 'b.txt']);
  expect(noticeStore.getState()?.text).toBe('«Отпуск» — это папка. Выберите файлы в ней');
});
