import { expect, onTestFinished, test, vi } from 'vitest';
import { Unreachable } from '../failure';
import { createMemoryStorage } from '../native/testing/memoryStorage';
import { uploadPicture } from './pictures';
import { createServerAccess } from './serverAccess';

function upload(bytes: number, answer: typeof fetch) {
  const form = new FormData();
  form.append('media', new Blob([new Uint8Array(bytes)]));
  const server = createServerAccess({ storage: createMemoryStorage({}), homeUrl: 'http://server', fetch: answer });
  return uploadPicture(server, '/api/gallery', form, 'Ошибка загрузки');
}

test('an upload without an answer fails, a large one later than a small one', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const hang: typeof fetch = (_, request) =>
    new Promise((_, reject) => request?.signal?.addEventListener('abort', reject));
  const [small, large] = [vi.fn(), vi.fn()];
  upload(100, hang).catch(small);
  upload(2_000_000, hang).catch(large);

  await vi.advanceTimersByTimeAsync(60_000);
  expect([small.mock.calls, large.mock.calls]).toEqual([[[expect.any(Unreachable)]], []]);
  await vi.advanceTimersByTimeAsync(400_000);
  expect(large).toHaveBeenCalled();
});

test('the page of a Wi-Fi login is no success', async () => {
  await expect(upload(100, async () => new Response('<!doctype html>'))).rejects.toThrow(Unreachable);
});
