/*
 * Checks how judge sorts failures into away, busy and refused. Each row builds one error, some
 * with a connection flag, and the single test body compares the judgement.
 */
import { expect, it } from 'vitest';
import { createAbortError, Failure, judge, MissingKey, ServerRefusal, Unreachable, WebPageInstead } from './failure';

// Rows that omit the last constructor argument get hasReason = true, which is why the two 503 rows
// differ: with false it is away, with a sentence it is busy. 507 lies below FIRST_PROXY_STATUS and
// is refused, 522 lies above it and is away.
it.each([
  ['no answer', new Unreachable(), 'away'],
  ['a proxy that finds no server', new ServerRefusal('', 502, false), 'away'],
  ['a server that is starting', new ServerRefusal('', 503, false), 'away'],
  ['too many requests at once', new ServerRefusal('Подождите', 429), 'away'],
  ['a proxy that finds none either', new ServerRefusal('', 522, false), 'away'],
  ['a Wi-Fi login', new WebPageInstead(200), 'away'],
  ['one that refuses', new WebPageInstead(403), 'away', false],
  ['perhaps one that refuses', new WebPageInstead(403), 'busy', true],
  ['a page for what is too large', new WebPageInstead(413), 'refused', true],
  ['a page for unknown paths', new WebPageInstead(404), 'refused'],
  ['a fault of the server', new ServerRefusal('', 500, false), 'busy'],
  ['a server that says what it lacks', new ServerRefusal('Хранилище не отвечает', 503), 'busy'],
  ['a refusal', new ServerRefusal('Нет доступа', 403), 'refused'],
  ['a full disk', new ServerRefusal('На сервере закончилось место', 507), 'refused'],
  ['a cancelled request', createAbortError(), 'refused'],
  ['a missing key', new MissingKey(''), 'refused'],
  ['anything else here', new Failure(''), 'refused'],
])('%s', (_, error, judgement, isConnected?: boolean) => {
  // Short rows leave isConnected undefined, which counts as not knowing: only an explicit false
  // turns the 403 page into away.
  expect(judge(error, isConnected)).toBe(judgement);
});
