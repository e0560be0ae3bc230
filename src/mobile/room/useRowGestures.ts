/*
 * Recognises gestures on a list of messages: a sideways swipe replies, while a long press or a
 * context-menu event opens the menu. The touch in progress lives in the `held` ref from touchstart
 * until `letGo`, and each move replaces its swipe state and writes it straight to the styles. The
 * caller puts `list` on the element around the rows, `sign` on the reply sign and spreads
 * `handlers`. Clicks that follow a gesture are swallowed until the deadline in `noTapUntil`.
 */
import { type MouseEvent, type TouchEvent, useEffect, useEffectEvent, useRef } from 'react';
import { rowElementId } from '../../chat/list/rowsInView';
import { haptic } from '../../core/native/haptic';
import { beginSwipe, moveSwipe, REPLY_PX, type Swipe } from './replySwipe';

const LONG_PRESS_MS = 360;
/**
 * Farther than this the finger is no longer still: the long press is called off, and the reply
 * sign may begin to show.
 */
const STILL_PX = 8;
/** A tap so soon after a gesture belongs to the gesture. */
const NO_TAP_AFTER = { press: 350, swipe: 250 };
/**
 * Matches every element whose id starts with the prefix of row ids. `messageIdOf` cuts off the
 * same prefix, so a message id must come last in the row's id.
 */
const ROW = `[id^="${rowElementId('')}"]`;

interface RowGestures {
  onReply: (messageId: string) => void;
  onMenu: (messageId: string) => void;
}

/**
 * One touch on one row. The timer of the long press changes `isPressed` on this very object, and
 * the move and end handlers read it there.
 */
interface Held {
  row: HTMLElement;
  swipe: Swipe;
  isPressed: boolean;
}

/**
 * Swipes and long presses for all messages of a list at once. A swiped row moves without being drawn anew:
 * its style and that of the reply sign are written directly.
 */
export function useRowGestures({ onReply, onMenu }: RowGestures) {
  const list = useRef<HTMLDivElement>(null);
  const sign = useRef<HTMLSpanElement>(null);
  const held = useRef<Held>(null);
  const longPress = useRef(0);
  const noTapUntil = useRef(0);
  // A timer that outlived the list would open a menu for a row that is gone.
  useEffect(() => () => clearTimeout(longPress.current), []);

  // Sets a deadline rather than a flag, so nothing has to be reset when no click follows. With 350
  // at time 1000, clicks up to 1350 are dropped.
  const ignoreTaps = (ms: number) => {
    noTapUntil.current = performance.now() + ms;
  };
  // The browser's context-menu event may come before the timer has fired. Clearing the timer here
  // keeps the menu from opening a second time.
  const openMenu = (row: HTMLElement) => {
    clearTimeout(longPress.current);
    haptic(20);
    onMenu(messageIdOf(row));
  };
  // Ends whatever is held, and does no harm when nothing is. It has to read `held` before clearing
  // it, as the row to move back is known only from there.
  const letGo = () => {
    clearTimeout(longPress.current);
    if (held.current?.swipe.offset) moveBack(held.current.row, sign.current);
    held.current = null;
  };

  const onTouchStart = ({ target, touches }: TouchEvent) => {
    // A second finger also lands here, so it first cancels the swipe or press of the first one and
    // then starts nothing new.
    letGo();
    const finger = touches[0];
    const row = rowUnderFinger(target);
    if (!finger || !row || touches.length > 1) return;
    const now: Held = { row, swipe: beginSwipe(finger.clientX, finger.clientY), isPressed: false };
    held.current = now;
    longPress.current = window.setTimeout(() => {
      now.isPressed = true;
      ignoreTaps(NO_TAP_AFTER.press);
      openMenu(row);
    }, LONG_PRESS_MS);
  };

  // As an effect event it sees the `held` state and callbacks of the latest render, though the
  // listener is attached only once.
  const onTouchMove = useEffectEvent((event: globalThis.TouchEvent) => {
    const finger = event.touches[0];
    const now = held.current;
    if (!finger || !now) return;
    // Nothing scrolls under the open menu.
    if (now.isPressed) return event.preventDefault();
    const { clientX, clientY } = finger;
    const { startX, startY, isReply } = now.swipe;
    // The larger of the two distances counts. From (100, 100) to (105, 108) the press is still
    // pending, since 8 is not above 8; at (105, 109) it is called off.
    if (Math.max(Math.abs(clientX - startX), Math.abs(clientY - startY)) > STILL_PX) clearTimeout(longPress.current);
    now.swipe = moveSwipe(now.swipe, clientX, clientY);
    // `isReply` was read before the move, so the phone buzzes only at the step that crosses into a
    // reply, not at each move beyond it.
    if (now.swipe.isReply && !isReply) haptic(15);
    // Until the swipe is known to be horizontal the browser keeps the touch, so that the list can
    // scroll.
    if (now.swipe.axis !== 'x') return;
    // Else the browser takes it for a fling, and ignores the next tap for as long as that would last.
    if (event.cancelable) event.preventDefault();
    drawSwipe(now, sign.current);
  });
  useEffect(() => {
    const { current } = list;
    // A held finger means the menu. The mouse selects text as everywhere.
    const keepUnselected = (event: Event) => held.current && event.preventDefault();
    // React listens for touchmove passively, where `preventDefault` has no effect. Hence the
    // listener is attached by hand, and `list` must be mounted when this effect runs.
    current?.addEventListener('touchmove', onTouchMove, { passive: false });
    current?.addEventListener('selectstart', keepUnselected);
    return () => {
      current?.removeEventListener('touchmove', onTouchMove);
      current?.removeEventListener('selectstart', keepUnselected);
    };
  }, []);

  const onTouchEnd = (event: TouchEvent) => {
    const now = held.current;
    if (now?.isPressed) {
      // Else the browser would tap what has opened under the finger.
      event.preventDefault();
      // The finger may have rested on the open menu for longer than the first deadline, so the
      // time starts again at its release.
      ignoreTaps(NO_TAP_AFTER.press);
    }
    // A reply is decided at the release only: whoever drags the row back far enough for `isReply`
    // to turn false sends none.
    if (now?.swipe.axis === 'x') {
      ignoreTaps(NO_TAP_AFTER.swipe);
      if (now.swipe.isReply) onReply(messageIdOf(now.row));
    }
    letGo();
  };

  return {
    list,
    sign,
    handlers: {
      onTouchStart,
      onTouchEnd,
      onTouchCancel: letGo,
      onContextMenu: (event: MouseEvent) => {
        const row = (event.target as Element).closest<HTMLElement>(ROW);
        if (!row) return;
        event.preventDefault();
        // During a long press the timer may already have opened the menu. A right click has no
        // held touch and opens it here.
        if (!held.current?.isPressed) openMenu(row);
      },
      // Runs in the capture phase, before the buttons and links inside a row get the click.
      onClickCapture: (event: MouseEvent) => {
        if (performance.now() > noTapUntil.current) return;
        event.stopPropagation();
        event.preventDefault();
      },
    },
  };
}

function rowUnderFinger(target: EventTarget): HTMLElement | null {
  const element = target as Element;
  // Films and sounds have sliders of their own.
  return element.closest('[controls]') ? null : element.closest<HTMLElement>(ROW);
}

function messageIdOf(row: HTMLElement): string {
  return row.id.slice(rowElementId('').length);
}

/**
 * Moves the row and places the sign beside it. With direction -1 and offset 30 the row shifts by
 * -30px and the sign goes to the right side.
 */
function drawSwipe({ row, swipe: { direction, offset, isReply } }: Held, sign: HTMLElement | null): void {
  // A transition left over from `moveBack` would make the row trail behind the finger.
  row.style.transition = 'none';
  row.style.transform = `translateX(${direction * offset}px)`;
  if (!sign) return;
  const list = sign.parentElement?.getBoundingClientRect();
  const place = row.getBoundingClientRect();
  const progress = offset > STILL_PX ? Math.min(1, offset / REPLY_PX) : 0;
  sign.dataset.side = direction > 0 ? 'left' : 'right';
  sign.dataset.reply = String(isReply);
  // Both rectangles are relative to the viewport, so their difference is the place inside the
  // sign's parent. A row at 300 with height 60 in a parent at 100 gives 300 - 100 + 30 = 230px.
  sign.style.top = `${place.top - (list?.top ?? 0) + place.height / 2}px`;
  sign.style.opacity = String(progress);
  // Grows from 0.65 to full size along with the opacity; half way it is 0.825.
  sign.style.scale = String(0.65 + 0.35 * progress);
}

/**
 * Clearing the inline transform lets the transition carry the row from where it was dropped to its
 * usual place.
 */
function moveBack(row: HTMLElement, sign: HTMLElement | null): void {
  row.style.transition = 'transform 220ms cubic-bezier(0.22, 1, 0.36, 1)';
  row.style.transform = '';
  if (sign) sign.style.opacity = '0';
}
