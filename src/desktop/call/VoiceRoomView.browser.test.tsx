/*
 * Renders the call view and its banners in a real browser, because these tests measure layout:
 * whether buttons fit, overlap or move. Each test mounts a view at a chosen window width, then
 * changes the shared call store with `showCallState` and looks at the same mounted page again. The
 * store outlives a single test, so it is reset after each one. The two style sheets are imported
 * for their effect on the measured sizes.
 */
import '../../widgets/look/scale.css';
import '../../widgets/look/ground.css';
import type { ReactNode } from 'react';
import { afterEach, describe, expect, it } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { OwnUser, Room } from '../../../protocol/records';
import type { VoiceLinkStats } from '../../calls/manager/link/statistics';
import { CALL_STATES, readPlaces, sharing, showCallState } from '../../calls/screens/testing/callStates';
import { callStore, outsideOfCall } from '../../calls/session/callState';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { standInSession } from '../../widgets/testing/standInSession';
import { type Frame, FrameProvider } from '../frame';
import { CallBanners } from './CallBanners';
import { VoiceRoomView } from './VoiceRoomView';

/**
 * Each pattern has to find its key in both states, as the accessible name changes with the state:
 * /^Микр/ matches 'Микрофон' and 'Микр. выкл'. The key for switching cameras is left out, since it
 * gives way to AbsentKey while the camera is off.
 */
const BUTTONS = [
  /^Микр/,
  /^Звук/,
  /(Вы|В)ключить камеру/,
  /запись|Запись/,
  /демонстрацию|Демонстрация/,
  /Выйти из голосового канала/,
];

/**
 * Someone other than the session's user, so his card has the volume control as well, which takes
 * up room.
 */
const boris = { socketId: 'Борис', userId: 'Борис', username: 'boris', displayName: 'Борис' };
const room = { id: 'workshop', displayName: 'Мастерская', type: 'voice', voiceParticipants: [boris] } as Room;

// Without this, the state of one test would be the starting point of the next.
afterEach(() => callStore.setState(outsideOfCall));

/**
 * Sets the window size before rendering, so the first layout already has the wanted width. The
 * frame is an empty object: views can take functions from it while rendering, but pressing a
 * button that calls one would throw.
 */
async function show(width: number, view: ReactNode) {
  await page.viewport(width, 720);
  const session = standInSession({ user: { id: 'Анна', displayName: 'Анна' } as OwnUser, rooms: [room] });
  await render(
    <SessionProvider session={session}>
      <FrameProvider frame={{} as Frame}>
        <div style={{ position: 'fixed', inset: 0, display: 'flex' }}>{view}</div>
      </FrameProvider>
    </SessionProvider>,
  );
}

/**
 * Puts the call state in place first, so the view mounts inside the call instead of showing the
 * join button.
 */
async function showCall(width: number) {
  showCallState();
  await show(width, <VoiceRoomView room={room} />);
}

// Runs once from inside the call and once from the chat, as the banner offers a different button
// in each case.
it.each([true, false])(
  'in a narrow window the way between a chat and its call is whole (in the call: %s)',
  async (isIn) => {
    await show(
      320,
      <div style={{ width: 320 }}>
        <CallBanners room={{ ...room, type: 'dm' }} isCallViewShown={isIn} />
      </div>,
    );
    // A ratio of 1 asks for the whole button to be in the window; a clipped edge fails the test.
    const button = page.getByRole('button', { name: isIn ? 'Вернуться к текстовому чату' : /Подключиться$/ });
    await expect.element(button).toBeInViewport({ ratio: 1 });
  },
);

it('who shares the screen sees the others, with their names below', async () => {
  await showCall(950);
  // The state changes after mounting, so this also covers the step from an ordinary call to a
  // shared screen.
  showCallState(sharing());
  await expect.element(page.getByText('Борис • Камера')).toBeInViewport({ ratio: 1 });
  await expect.element(page.getByRole('article').filter({ hasText: '@boris' })).toBeInViewport({ ratio: 1 });
});

it('the connection is good only once the call has been joined', async () => {
  await showCall(1100);
  // The same statistics are used before and after joining, so only the change of phase can account
  // for the different text.
  const connectionStats = { quality: 'excellent' } as VoiceLinkStats;
  showCallState({ joined: false, connecting: true, connectionStats });
  await expect.element(page.getByText('Участников в голосе: 1')).toBeVisible();
  // `elements()` reads the page at once, without retrying. The awaited line before it makes sure
  // that the view is there to be read.
  expect(page.getByText('Отличная связь').elements()).toHaveLength(0);
  showCallState({ joined: true, connecting: false, connectionStats });
  await expect.element(page.getByText('Отличная связь')).toBeVisible();
});

it('a bot has its card, but is no caller', async () => {
  // Takes Boris's fields but its own ids, since the cards are keyed by socket id. The count must
  // stay at 1 although the room has two participants.
  const bot = { ...boris, socketId: 'bot:1', userId: 'bot', displayName: 'Собеседник', isBot: true };
  await show(1100, <VoiceRoomView room={{ ...room, voiceParticipants: [boris, bot] } as Room} />);
  await expect.element(page.getByRole('heading', { name: 'Собеседник' })).toBeVisible();
  await expect.element(page.getByText('Участников в голосе: 1')).toBeVisible();
});

it('in the narrowest window no button lies on another one or outside', async () => {
  await showCall(320);
  // `outsideOfCall` is added so that the bar is also measured with the join button in place of the
  // keys.
  for (const state of [...Object.values(CALL_STATES), outsideOfCall]) {
    showCallState(state);
    // Climbs from the switch to the element that holds the bar's buttons. The number of steps
    // follows the nesting of divs in ControlBar, so a new wrapper there changes what is measured.
    const bar = page.getByRole('switch', { name: 'Шумоподавление' }).element().closest('div')
      ?.parentElement?.parentElement;
    const buttons = [...(bar?.querySelectorAll('button, input') ?? [])].map((button) => button.getBoundingClientRect());
    // Elements without width take no space on the page and can't cover anything.
    const shown = buttons.filter(({ width }) => width > 0);
    // A bar that isn't found gives an empty list, and the loop below would then pass without
    // checking anything.
    expect(shown.length).toBeGreaterThan(1);
    for (const place of shown) {
      expect(place.right).toBeLessThanOrEqual(320);
      const others = shown.filter((other) => other !== place);
      // Two boxes overlap when they do so on both axes. The comparisons are strict, so neighbours
      // may touch: a button that starts at 100 doesn't cover one that ends at 100.
      const covers = ({ left, right, top, bottom }: DOMRect) =>
        left < place.right && right > place.left && top < place.bottom && bottom > place.top;
      expect(others.filter(covers)).toEqual([]);
    }
  }
});

// Runs each call state at each of the three widths, so a button that shifts is reported with its
// state and window size.
describe.each([1100, 800, 320])('in a window of %i px every button keeps its place', (width) => {
  it.each(Object.entries(CALL_STATES))('%s', async (_name, state) => {
    await showCall(width);
    // Measured in the state that `showCall` sets up. The tested state is then applied to the same
    // mounted view, so any difference comes from the state alone.
    const before = readPlaces(BUTTONS);
    showCallState(state);
    expect(readPlaces(BUTTONS)).toEqual(before);
  });
});
