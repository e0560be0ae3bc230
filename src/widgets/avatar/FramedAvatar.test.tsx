/*
 * Renders avatars to a string of markup, without a DOM or effects, and compares or counts what is
 * in it. The table of initials calls its function directly.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import type { Session } from '../../core/session/session';
import { SessionProvider } from '../session/SessionProvider';
import { Avatar } from './Avatar';
import type { AvatarProps } from './FramedAvatar';
import { getInitials } from './initials';

const session = { environment: { server: { resolveUrl: (path: string) => `https://qel.test${path}` } } } as Session;

function draw(...avatars: AvatarProps[]): string {
  return renderToStaticMarkup(
    <SessionProvider session={session}>
      {avatars.map((props, index) => (
        <Avatar key={String(index)} {...props} />
      ))}
    </SessionProvider>,
  );
}

// The first two characters count, not one of each word. An emoji is one character, so the fox
// keeps the space after it. Blanks give nothing, while an empty name gives a question mark.
test.each([
  ['котик ушастый', 'КО'],
  ['  я ', 'Я'],
  ['🦊 Лиса', '🦊 '],
  ['', '?'],
  [undefined, '?'],
  ['   ', ''],
])('the initials of "%s" are "%s"', (name, initials) => {
  expect(getInitials(name)).toBe(initials);
});

test('a frame nobody knows draws no frame', () => {
  expect(draw({ name: 'А', frameId: 'from-the-future' })).toBe(draw({ name: 'А' }));
});

test('avatars of one frame keep gradients of their own', () => {
  const html = draw({ frameId: 'cosmic-diamond' }, { frameId: 'cosmic-diamond' });
  const ids = [...html.matchAll(/<linearGradient id="([^"]+)"/g)].map((match) => match[1]);
  const used = new Set([...html.matchAll(/url\(#([^)]+)\)/g)].map((match) => match[1]));
  // Two avatars with two gradients each; shared ids would leave 2.
  expect(new Set(ids).size).toBe(4);
  expect(used).toEqual(new Set(ids));
});

test('small avatars leave out what nobody would see', () => {
  const circles = (size: number) => draw({ frameId: 'star-orbit', size }).split('<path').length;
  // 56 is the first size that isn't compact. It draws five paths and 55 draws two, without the
  // three fine dots; the extra piece that split adds cancels out.
  expect(circles(56) - circles(55)).toBe(3);
});
