/*
 * Checks both ways of copying and how an empty text is treated. The clipboard and `execCommand`
 * are mocked, so the tests need no permission and leave the real clipboard alone.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { copyText, copyTextToClipboard } from './copyText';

afterEach(() => void vi.restoreAllMocks());

it('goes through the page when the browser refuses its clipboard', async () => {
  vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('not allowed'));
  let copied = '';
  const command = vi.spyOn(document, 'execCommand').mockImplementation(() => {
    // Read while the command runs, because the textarea is removed before `copyText` answers.
    copied = (document.activeElement as HTMLTextAreaElement).value;
    return true;
  });

  expect(await copyTextToClipboard('код\n1234')).toBe(true);
  expect(copied).toBe('код\n1234');
  expect(document.querySelector('textarea')).toBeNull();

  // With both ways refused, the answer is `false`, not an exception.
  command.mockReturnValue(false);
  expect(await copyTextToClipboard('код')).toBe(false);
});

it('copies an empty text only where that was asked for', async () => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  expect(await copyTextToClipboard('')).toBe(false);
  expect(write).not.toHaveBeenCalled();
  expect(await copyText('')).toBe(true);
});
