import { expect, test } from 'vitest';
import { decodeBase64, toBase64 } from './encoding';

// In a browser, because only there long texts take the platform's decoder.
test.each([10, 9000, 9001, 9002])('%i bytes are decoded into their place', (length) => {
  const bytes = crypto.getRandomValues(new Uint8Array(length));
  const text = `iv:${toBase64(bytes)}`;
  const target = new Uint8Array(text.length + 12);
  const end = decodeBase64(text, 3, text.length, target, 12);
  expect(target.subarray(12, end)).toEqual(bytes);
  expect(() => decodeBase64(text, 0, text.length, target, 0)).toThrow(SyntaxError);
});
