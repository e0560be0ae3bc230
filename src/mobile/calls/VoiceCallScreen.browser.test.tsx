/*
 * Checks the layout and the keyboard behaviour of the call screen in a real browser, since
 * positions and sizes need actual rendering. Each test mounts the screen through showCall at a
 * chosen viewport, then changes the shared call state or presses buttons, and compares positions,
 * visibility or callbacks. The call state, the preferences and localStorage outlive a mounted
 * component, so hooks around the tests put them back.
 */
import '../../widgets/look/scale.css';
import '../../widgets/look/ground.css';
import type { ReactNode } from 'react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { OwnUser, Room } from '../../../protocol/records';
import { audioPreferences } from '../../calls/audioPreferences';
import { CALL_STATES, readPlaces, sharing, showCallState } from '../../calls/screens/testing/callStates';
import { callStore, outsideOfCall } from '../../calls/session/callState';
import { ConfirmDialog } from '../../widgets/panels/ConfirmDialog';
import { Sheet } from '../../widgets/panels/Sheet';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { standInSession } from '../../widgets/testing/standInSession';
import VoiceCallScreen from './VoiceCallScreen';

/**
 * Buttons are found by their accessible names, which change with the state, so a pattern has to
 * cover both forms. The first one matches "Включить микрофон" as well as "Выключить микрофон"; a
 * pattern for one form would lose the button after a switch.
 */
const BUTTONS = [
  /(Вы|В)ключить микрофон/,
  /(Вы|В)ключить камеру/,
  /запись|Запись/,
  /экран/,
  /(Включить|Отключить) звук/,
  /Выбрать устройство звука/,
  /Завершить звонок/,
];

interface Around {
  /** Open when the call is answered. */
  beneath?: ReactNode;
  onMinimize?: () => void;
}

/**
 * One string serves as socket id, user id and name. The session user in showCall has the id
 * 'Анна', which makes her tile one's own and leaves Борис as the other person.
 */
const people = ['Анна', 'Борис'].map((displayName) => ({ socketId: displayName, userId: displayName, displayName }));
const room = { id: 'workshop', displayName: 'Мастерская', type: 'voice', voiceParticipants: people } as Room;

async function showCall(width: number, height: number, { beneath, onMinimize = () => undefined }: Around = {}) {
  await page.viewport(width, height);
  // Set before rendering, so that the first render already finds a call.
  showCallState();
  const session = standInSession({ user: { id: 'Анна', displayName: 'Анна' } as OwnUser, rooms: [room] });
  await render(
    <SessionProvider session={session}>
      {beneath}
      <div style={{ position: 'absolute', inset: 0 }}>
        <VoiceCallScreen onMinimize={onMinimize} onOpenUser={() => undefined} />
      </div>
    </SessionProvider>,
  );
}

// One of the tests switches noise suppression off. Setting it here keeps the tests independent of
// their order.
beforeEach(() => audioPreferences.set({ noiseSuppression: true }));
afterEach(() => {
  callStore.setState(outsideOfCall);
  localStorage.clear();
});

describe('every button keeps its place', () => {
  it.each(Object.entries(CALL_STATES))('%s', async (_name, state) => {
    await showCall(360, 640);
    // Both readings come from the same mounted screen, so a difference can only come from the
    // change of state in between.
    const before = readPlaces(BUTTONS);
    showCallState(state);
    expect(readPlaces(BUTTONS)).toEqual(before);
  });

  it.each([
    { width: 360, height: 640 },
    { width: 390, height: 844 },
  ])('at $width × $height also the one that switches the noise suppression', async ({ width, height }) => {
    await showCall(width, height);
    // The pattern is anchored to the start of the name, which stays the same when the rest of the
    // label changes. It finds the chip both before and after the click.
    const chip = [/^Шумоподавление/];
    const { top } = page
      .getByRole('button', { name: /^Шумоподавление/ })
      .element()
      .getBoundingClientRect();
    await page.getByRole('button', { name: /^Шумоподавление/ }).click();
    await expect.element(page.getByText('Шумоподавление: ВЫКЛ')).toBeVisible();
    expect(Object.values(readPlaces(chip))[0]?.[1]).toBe(Math.round(top));
  });
});

it('covers what was open when the call was answered, but not what opens from it', async () => {
  // The sheet and both answers of the dialog beneath share this one mock, so a single check at the
  // end shows whether an Escape reached any of them.
  const onMinimize = vi.fn();
  const onClose = vi.fn();
  const beneath = (
    <>
      <Sheet open title="Темы и фон чата" onClose={onClose}>
        <button type="button">Обсидиан</button>
      </Sheet>
      <ConfirmDialog open title="Отменить изменения?" onConfirm={onClose} onCancel={onClose} />
    </>
  );
  await showCall(390, 844, { beneath, onMinimize });
  await page.getByRole('button', { name: 'Выбрать устройство звука' }).click();
  await page.getByRole('radio', { name: 'Студия 96k' }).click();
  // The first Escape has to close the devices sheet and leave the call screen up; the second, with
  // no sheet left, minimises the call. Waiting for the sheet to disappear keeps the second press
  // from arriving too early.
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('dialog', { name: 'Устройства звука' })).not.toBeInTheDocument();
  expect(onMinimize).not.toHaveBeenCalled();
  await userEvent.keyboard('{Escape}');
  expect(onMinimize).toHaveBeenCalledOnce();
  expect(onClose).not.toHaveBeenCalled();
});

it('who shares the screen on a small phone sees the other one', async () => {
  await showCall(360, 640);
  showCallState(sharing());
  await expect.element(page.getByText('Борис • Камера')).toBeInViewport({ ratio: 1 });
  const [own, other] = ['screen', 'camera'].map((kind) => [
    ...document.querySelectorAll(`[data-qel-mobile-video-tile=${kind}]`),
  ]);
  // Compares the first screen tile with the last camera tile. A missing tile fails the test too:
  // without a camera tile the limit is 0, and no width is less than that.
  expect(own?.[0]?.clientWidth).toBeLessThan(other?.at(-1)?.clientWidth ?? 0);
});

it('on a small phone people come first, and the sliders on request', async () => {
  await showCall(320, 568);
  const strength = page.getByRole('slider', { name: 'Сила шумоподавления' });
  const volume = page.getByRole('slider', { name: 'Громкость звонка' });
  // Taken before the sliders open, so the last line proves that opening them moves none of the
  // listed buttons.
  const places = readPlaces(BUTTONS);
  await expect.element(strength).not.toBeInTheDocument();
  await expect.element(page.getByRole('slider', { name: 'Громкость Борис' })).toBeInViewport({ ratio: 1 });

  await page.getByRole('button', { name: 'Громкость и сила шумоподавления' }).click();
  await expect.element(strength).toBeVisible();
  await expect.element(volume).toBeVisible();
  expect(readPlaces(BUTTONS)).toEqual(places);
});
