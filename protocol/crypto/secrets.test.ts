/*
 * Checks the forms of random secrets, then which texts may serve as a room's secret or a new
 * password.
 */
import { expect, it } from 'vitest';
import {
  generateGroupRoomSecret,
  generateKdfSalt,
  generateRoomSecret,
  isUsableSecret,
  validateNewPassword,
} from './secrets';

it('new secrets and salts have their fixed forms', () => {
  for (let round = 0; round < 50; round += 1) {
    // 32 bytes make 44 Base64 characters, 43 without the "=". Repetition gives "+" and "/" a
    // chance to turn up.
    expect(generateRoomSecret()).toMatch(/^[\w-]{43}$/);
    expect(generateGroupRoomSecret()).toMatch(/^[\da-f]{32}$/);
    expect(generateKdfSalt()).toMatch(/^[\da-f]{32}$/);
  }
});

// The placeholder, sealed text and JSON are long enough, so only their beginnings rule them out.
it.each([
  ['12345678', true],
  ['1234567', false],
  ['🔒 [Зашифрованное сообщение]', false],
  ['e2ee:v1:AAAA:BBBB', false],
  ['{"kty":"EC","d":"private"}', false],
  [undefined, false],
  [12345678, false],
])('%s as a secret: %s', (secret, expected) => {
  expect(isUsableSecret(secret)).toBe(expected);
});

// Length is checked before the confirmation, so the first row reports the length although the
// texts differ too.
it.each([
  ['12345', 'другой', 'Новый пароль должен содержать минимум 6 символов'],
  [undefined, '', 'Новый пароль должен содержать минимум 6 символов'],
  ['x'.repeat(257), '', 'Слишком длинный пароль'],
  ['123456', '1234567', 'Пароли не совпадают'],
  ['123456', '123456', null],
])('a new password %s', (password, confirmation, expected) => {
  expect(validateNewPassword(password, confirmation)).toBe(expected);
});
