import { expect, it, vi } from 'vitest';
import { createDiskFile } from './diskFile';

// The page has one folder for all its files, so this stands apart from the tests that need it.
it('where the browser blocks site data there is no file on disk, and nobody waits for one', async () => {
  vi.spyOn(navigator.locks, 'request').mockRejectedValue(new DOMException('Blocked', 'SecurityError'));
  expect(await createDiskFile()).toBeNull();
});
