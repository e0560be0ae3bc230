import { createStore, type StoreApi } from 'zustand/vanilla';
import { type MessagePlace, mayFollow } from '../../core/session/messageOrder';
import { isStickerMessage } from '../../core/session/stickerMessage';
import type { Upload } from '../../core/session/upload';
import type { ChatContext } from '../chatContext';
import { layOutEndFirst } from './endFirst';
import type { Marks } from './marks';
import type { MessageList } from './messageList';
import { createNearness, type Nearness } from './nearness';
import { findRows, rowElementId, rowsInView } from './rowsInView';
import { createScrollAnchor, NATIVE_ANCHOR } from './scrollAnchor';
import { countUnseen, isAtEnd, type ScrollMetrics } from './scrollPosition';

export interface FollowState {
  /** The reader is away from the end: the jump button is shown. */
  isAway: boolean;
  /** Messages from others since then, for the button's badge. */
  unseen: number;
}

/** Keeps the list where its reader wants it: at the end, or at the same message while others come and go. */
export interface Follow {
  readonly store: StoreApi<FollowState>;
  readonly nearness: Nearness;
  /** The `ref` of the scrolling element; its only child holds the list and everything above and below it. */
  attach(scroller: HTMLElement | null): (() => void) | undefined;
  scrollToBottom(): void;
  /** Stops following the end: a row is about to grow because the reader wants to read it. */
  stay(): void;
  /** Scrolls to a quoted or pinned message and highlights it briefly. */
  jumpToMessage(messageId: string, from: 'quote' | 'pin'): void;
  /** Brings a loaded message into the middle, also one that has just arrived. */
  reveal(messageId: string): void;
}

export interface OwnedFollow extends Follow {
  /** The next visit begins at the end. */
  leave(): void;
}

interface HeldRow {
  row: HTMLElement;
  /** On the page. */
  top: number;
  isTarget: boolean;
}

const AT_END: FollowState = { isAway: false, unseen: 0 };
const LOAD_OLDER_WITHIN_PX = 80;
const RING_MS = 1600;
/** The lowest keyboard. A field that grows by a line takes less, and moves nothing. */
const KEYBOARD_PX = 120;
/** No smooth scroll takes longer. The browser doesn't say when the reader has interrupted one. */
const MAX_GLIDE_MS = 1000;
/** Made here: a function made where the rows are known would keep them in memory. */
const NOTHING_SKIPPED = () => {};
const NOT_LOADED = 'Сообщение находится в более ранней истории чата';

export function createFollow(
  context: ChatContext,
  list: MessageList,
  marks: StoreApi<Marks>,
  roomId: string,
): OwnedFollow {
  const { session, getPolicy } = context;
  const store = createStore<FollowState>(() => AT_END);
  const countUploads = (all: readonly Upload[]) => all.filter(({ batch }) => batch?.roomId === roomId).length;
  const nearness = createNearness();
  let scroller: HTMLElement | null = null;
  let scrollTop = 0;
  /** As last laid out. */
  let heights: Omit<ScrollMetrics, 'scrollTop'> = { scrollHeight: 0, clientHeight: 0 };
  let width = 0;
  let lastSeen: MessagePlace | null = null;
  /** The reader has gone up since the last upload began, and isn't taken back when its messages arrive. */
  let hasLeftUpload = false;
  let cancelRingTimer = () => {};
  /** Banners above the list push it down. */
  let offsetTop = 0;
  /** A row that must not move: while older ones appear above it, or until the reader leaves the target of a jump. */
  let held: HeldRow | null = null;
  let anchor = NATIVE_ANCHOR;
  /** The topmost row in sight when the list went. Another layout, on a turned tablet, goes on from there. */
  let leftAt: { rowId: string; top: number } | null = null;
  /** The smooth scroll under way. */
  let glide: { top: number; endsBy: number } | null = null;
  /** Lays out the rows that the first frame skips. */
  let completeLayout = NOTHING_SKIPPED;

  const glideTarget = () => (glide && performance.now() < glide.endsBy ? glide.top : null);
  const moveTo = (top: number) => {
    if (!scroller) return;
    scroller.scrollTop = top;
    scrollTop = scroller.scrollTop;
  };
  /** Scrolls smoothly. Of a long distance only the last screenful is animated. */
  const glideTo = (target: number) => {
    if (!scroller) return;
    const { scrollHeight, clientHeight } = scroller;
    const top = Math.max(0, Math.min(target, scrollHeight - clientHeight));
    // Set before the animation, or a picture that loads meanwhile would pull the list back to the end.
    setAtEnd(scrollHeight - top - clientHeight < getPolicy().nearBottomPx);
    const distance = top - scroller.scrollTop;
    if (Math.abs(distance) > 2 * clientHeight) moveTo(top - Math.sign(distance) * clientHeight);
    // The browser may have moved the list since the last scroll event. Writing the position back would stop a smooth
    // scroll under way, and Chromium then sometimes loses the new one too.
    else scrollTop = scroller.scrollTop;
    const reducesMotion = matchMedia('(prefers-reduced-motion: reduce)').matches;
    scroller.scrollTo({ top, behavior: reducesMotion ? 'instant' : 'smooth' });
    glide = Math.abs(top - scroller.scrollTop) < 1 ? null : { top, endsBy: performance.now() + MAX_GLIDE_MS };
  };
  /** Makes up for a change of the layout. Any move cancels a smooth scroll, so that is started again. */
  const shiftBy = (distance: number) => {
    if (!scroller) return;
    const target = glideTarget();
    moveTo(scroller.scrollTop + distance);
    if (target !== null) glideTo(target + distance);
  };
  const setAtEnd = (next: boolean) => {
    if (next === !store.getState().isAway) return;
    lastSeen = next ? null : (list.store.getState().messages.at(-1) ?? null);
    hasLeftUpload = !next && countUploads(session.uploads.getState()) > 0;
    store.setState(next ? AT_END : { isAway: true, unseen: 0 });
  };

  const onMessageListScroll = () => {
    if (!scroller) return;
    const drift = anchor.drift();
    const before = { scrollTop, ...heights, isAtEnd: !store.getState().isAway };
    const target = glideTarget() ?? scroller.scrollTop;
    const remaining = Math.abs(target - scroller.scrollTop);
    if (remaining < 1 || remaining > Math.abs(target - scrollTop)) glide = null;
    // The first steps of a smooth scroll away from the end are still near it.
    if (!glide) setAtEnd(isAtEnd(scroller, before, getPolicy().nearBottomPx));
    const hasGrown = scroller.scrollHeight !== heights.scrollHeight;
    if (held?.isTarget && !glide && !hasGrown && Math.abs(distanceOf(held)) > 1) held = null;
    // Something has grown above in the same frame.
    if (drift !== 0 && store.getState().isAway) shiftBy(drift);
    anchor.set();
    scrollTop = scroller.scrollTop;
    const { phase, hasMore, isLoadingOlder } = list.store.getState();
    if (scrollTop < LOAD_OLDER_WITHIN_PX && phase === 'ready' && hasMore && !isLoadingOlder)
      void list.loadOlderMessages();
  };

  /**
   * The keyboard takes the list's lower end, where the message may stand that somebody is about to answer. When a phone
   * is turned, what stood in the middle stays there.
   */
  const liftByLostHeight = ({ clientHeight, clientWidth }: HTMLElement, top: number) => {
    const lost = heights.clientHeight - clientHeight - (top - offsetTop);
    if (heights.clientHeight === 0 || Math.abs(lost) < KEYBOARD_PX) return 0;
    return clientWidth === width ? lost : lost / 2;
  };

  const measure = (element: HTMLElement) => {
    offsetTop = offsetInPage(element);
    heights = { scrollHeight: element.scrollHeight, clientHeight: element.clientHeight };
    width = element.clientWidth;
  };

  /** Runs after layout and before anything is painted: nobody sees the list jump. */
  const onResize = () => {
    // A hidden list has no size and no position to keep.
    if (!scroller?.clientHeight) return;
    const top = offsetInPage(scroller);
    const lift = liftByLostHeight(scroller, top);
    // A list that grows near its end has been moved by the browser already.
    const moved = lift < 0 ? Math.max(0, scrollTop - scroller.scrollTop) : 0;
    const distance = held?.row.isConnected ? distanceOf(held) : top - offsetTop + anchor.drift() + moved;
    if (!store.getState().isAway) moveTo(scroller.scrollHeight);
    else if (held?.isTarget && glideTarget() !== null) glideTo(scroller.scrollTop + distance + lift);
    else if (distance + lift !== 0) shiftBy(distance + lift);
    if (held) held.top -= lift;
    if (!held?.isTarget) held = null;
    anchor.set();
    measure(scroller);
  };

  const scrollToBottom = () => {
    held = null;
    if (scroller) glideTo(scroller.scrollHeight);
  };

  /** The browser's own scroll anchoring is off at the very top, which is where older pages arrive. */
  const holdRowInView = (oldest: MessagePlace) => {
    if (!scroller || held?.isTarget) return;
    const edge = scroller.getBoundingClientRect().top;
    const rows = rowsInView(scroller);
    // The first row of the list may lose its sender line and day separator.
    const isSteady = (row: HTMLElement) =>
      row.id !== rowElementId(oldest.id) && row.getBoundingClientRect().top >= edge;
    const row = rows.find(isSteady) ?? rows.at(-1);
    if (row) held = { row, top: row.getBoundingClientRect().top, isTarget: false };
  };

  list.store.subscribe(({ messages }, { messages: before }) => {
    if (messages === before || !scroller) return;
    const userId = session.store.getState().user?.id ?? '';
    const [newest, newestBefore] = [messages.at(-1), before.at(-1)];
    const [oldest, oldestBefore] = [messages[0], before[0]];

    if (oldest && oldestBefore && mayFollow(oldestBefore, oldest)) holdRowInView(oldestBefore);
    const { isAway } = store.getState();
    if (!isAway) return;
    store.setState({ isAway, unseen: countUnseen(messages, lastSeen, userId) });
    const isNewer = newest && newestBefore && mayFollow(newest, newestBefore);
    const isFromUpload = newest?.fileUrl && !isStickerMessage(newest);
    if (!isNewer || newest.senderId !== userId || (isFromUpload && hasLeftUpload)) return;
    // The new row is rendered by the next frame.
    requestAnimationFrame(scrollToBottom);
  });
  session.uploads.subscribe((now, before) => {
    if (countUploads(now) > countUploads(before)) hasLeftUpload = false;
  });

  const tryReveal = (messageId: string) => {
    if (!scroller) return false;
    const row = document.getElementById(rowElementId(messageId));
    if (!row) return false;
    completeLayout();
    const box = row.getBoundingClientRect();
    const view = scroller.getBoundingClientRect();
    const distance = box.top - view.top - Math.max(0, view.height - box.height) / 2;
    const { scrollTop: before } = scroller;
    glideTo(before + distance);
    const after = glideTarget() ?? scroller.scrollTop;
    held = { row, top: box.top + before - after, isTarget: true };
    return true;
  };

  return {
    store,
    nearness,
    scrollToBottom,
    stay: () => {
      setAtEnd(false);
      held = null;
      anchor.set('topmost first');
    },
    reveal: (messageId) => {
      if (scroller && !tryReveal(messageId)) requestAnimationFrame(() => tryReveal(messageId));
    },

    attach: (element) => {
      if (!element) return undefined;
      scroller = element;
      glide = null;
      held = null;
      let detachNearness = () => {};
      // A block that is reported as far keeps the height it has, so that must be the real one.
      const complete = layOutEndFirst(element, findRows(element), () => {
        detachNearness = nearness.attach(element);
      });
      completeLayout = complete;
      const row = leftAt && document.getElementById(leftAt.rowId);
      if (leftAt && row) {
        complete();
        moveTo(element.scrollTop + topIn(element, row) - leftAt.top);
      } else {
        store.setState(AT_END);
        moveTo(element.scrollHeight);
      }
      measure(element);
      anchor = createScrollAnchor(element);
      const sizes = new ResizeObserver(onResize);
      sizes.observe(element);
      if (element.firstElementChild) sizes.observe(element.firstElementChild);
      element.addEventListener('scroll', onMessageListScroll, { passive: true });
      return () => {
        const [first] = store.getState().isAway ? rowsInView(element) : [];
        leftAt = first ? { rowId: first.id, top: topIn(element, first) } : null;
        element.removeEventListener('scroll', onMessageListScroll);
        sizes.disconnect();
        complete();
        detachNearness();
        if (scroller !== element) return;
        scroller = null;
        // The conversation outlives its screen, whose rows these would keep in memory.
        held = null;
        anchor = NATIVE_ANCHOR;
        completeLayout = NOTHING_SKIPPED;
      };
    },

    leave: () => {
      leftAt = null;
    },

    jumpToMessage: (messageId, from) => {
      if (!tryReveal(messageId)) {
        context.showNotice(from === 'pin' ? NOT_LOADED : getPolicy().texts.quoteNotLoaded);
        return;
      }
      cancelRingTimer();
      marks.setState({ jumpedToId: messageId });
      cancelRingTimer = session.environment.clock.after(RING_MS, () => marks.setState({ jumpedToId: null }));
    },
  };
}

function topIn(scroller: HTMLElement, row: HTMLElement): number {
  return row.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
}

function distanceOf({ row, top }: HeldRow): number {
  return row.getBoundingClientRect().top - top;
}

/** Unlike a bounding box, this ignores the transform of a screen that slides in. */
function offsetInPage({ offsetTop, offsetParent }: HTMLElement): number {
  return offsetTop + (offsetParent instanceof HTMLElement ? offsetInPage(offsetParent) : 0);
}
