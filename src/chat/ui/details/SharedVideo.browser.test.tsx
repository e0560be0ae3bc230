/*
 * Checks how video cards behave when they scroll out of a small list: they keep their height, and
 * give up their player unless it plays or is in full screen. `showFilms` renders the list and
 * returns helpers that look up players afresh on each call. Scrolling and mounting take effect
 * with a delay, so the helpers poll.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { SessionProvider } from '../../../widgets/session/SessionProvider';
import { openConversation, write } from '../../testing/testConversation';
import type { MediaWording } from './SharedItem';
import { SharedVideo } from './SharedVideo';

/**
 * Twenty cards are far more than a list 300 pixels high can show, so the first ones leave the view
 * at its end.
 */
const films = Array.from({ length: 20 }, (_, index) =>
  write(`${index}`, { type: 'file', fileName: `${index}.mp4`, fileUrl: `/uploads/${index}`, fileSize: 2048 }),
);

/** A media source that never gets any data: its player waits, and reports no error. */
const openCachedFile = () => ({ url: URL.createObjectURL(new MediaSource()), release: () => undefined });

const wording = {
  videoTitle: ({ fileName }) => fileName,
  formatTime: (_) => '12:00',
  formatSize: (bytes) => `${bytes} Б`,
} as MediaWording;

async function showFilms() {
  const { session, conversation } = openConversation({ openCachedFile });
  await render(
    <SessionProvider session={session}>
      <ul style={{ width: 360, height: 300, overflow: 'auto' }}>
        {films.map((message) => (
          <SharedVideo key={message.id} message={message} conversation={conversation} wording={wording} />
        ))}
      </ul>
    </SessionProvider>,
  );
  const list = page.getByRole('list').element();
  const cards = [...list.children];
  // `at` also takes negative numbers: `playerOf(-1)` is the player of the last card.
  const playerOf = (index: number) => cards.at(index)?.querySelector('video');
  // Waits until the last card has a player and the second has lost its own. The second is the
  // control: once it is gone, a first player that is still there was kept on purpose.
  const scrollToEnd = async () => {
    list.scrollTop = list.scrollHeight;
    await expect.poll(() => playerOf(-1)).toBeTruthy();
    await expect.poll(() => playerOf(1)).toBeNull();
  };
  await expect.poll(() => playerOf(0) && playerOf(1)).toBeTruthy();
  return { list, cards, playerOf, scrollToEnd };
}

test('cards keep their height out of sight, and do not claim to be loading', async () => {
  const { list, cards } = await showFilms();
  // A set of equal heights has one entry, so a single card that shrinks without its player fails
  // the test.
  expect(new Set(cards.map(({ clientHeight }) => clientHeight)).size).toBe(1);
  expect(list.textContent).not.toContain('Загрузка');
});

test.each(['plays', 'is in full screen'])('a video that %s stays when its card leaves the view', async (state) => {
  const { playerOf, scrollToEnd } = await showFilms();
  const video = playerOf(0);
  if (!video) throw new Error('no player');
  // Browsers may refuse to start a video with sound when nobody has clicked.
  video.muted = true;
  // The source never delivers data, so the promise is not awaited, and a rejection must not fail
  // the test.
  if (state === 'plays') video.play().catch(() => undefined);
  // Real full screen needs a user's gesture, so the getter is replaced. In the `plays` case it
  // returns null, which leaves playing as the only reason to stay.
  const fullscreen = vi.spyOn(document, 'fullscreenElement', 'get').mockReturnValue(state === 'plays' ? null : video);
  await scrollToEnd();
  fullscreen.mockRestore();
  // Compares the element itself, as a player that was removed and created again would have lost
  // its position.
  expect(playerOf(0)).toBe(video);
});
