/*
 * Checks how raw page titles and service answers become clean titles, and which of them count as
 * no title.
 */
import { expect, test } from 'vitest';
import { cleanClientTitle, isValidResolvedClientTitle, readServiceMeta } from './titles';

// The table of entities is a Map, so `&constructor;` finds nothing and stays; a number above
// 0x10ffff vanishes.
test.each([
  ['Клип — Видео | YouTube', 'Клип'],
  ['Clip on Vimeo', 'Clip'],
  [' Две\r\n\tстроки&nbsp; ', 'Две строки'],
  ['&#x41;&#66;&AMP;&unknown;&constructor;&#99999999;', 'AB&&unknown;&constructor;'],
  ['&amp;lt; &#38;lt;', '&lt; &lt;'],
  ['я'.repeat(200), 'я'.repeat(180)],
])('cleans %j', (raw, title) => {
  expect(cleanClientTitle(raw)).toBe(title);
});

// The single letter falls below the minimum of two.
test.each(['YouTube', 'Just a moment...', 'ВХОД ВКонтакте', 'Авторизация на сайте', 'Sign in - Vimeo', 'я'])(
  '%s is no title',
  (title) => expect(isValidResolvedClientTitle(title)).toBe(false),
);

// A generic word inside a longer title is fine, since the pattern must match it whole.
test.each([
  [
    { title: 'Вход в пещеру', author_name: ' Канал ' },
    { title: 'Вход в пещеру', artist: 'Канал' },
  ],
  [
    { title: 'Клип', author: { name: 'Автор' }, duration: '90' },
    { title: 'Клип', artist: 'Автор', duration: 90 },
  ],
  [
    { title: 'Клип', duration: -1 },
    { title: 'Клип', artist: 'Vimeo' },
  ],
  [{ title: 'Error' }, null],
  ['<html>', null],
])("reads a service's answer %j", (answer, meta) => {
  expect(readServiceMeta(answer, 'Vimeo')).toEqual(meta && { resolved: true, kind: 'video', ...meta });
});
