/*
 * Builds a chat in a box of 390 by 844 pixels and times single frames in it. Both timed exports
 * open a chat through openChat, do their rounds and close it again; the messages come from
 * messageAt, so equal counts give equal chats. One export sends three kinds of steps through
 * timeFrame, the other types letters at a steady pace, if asked with a costly sticker in the last
 * message. The names that worstStickers returns are the ones that typing accepts.
 */
import { createRoot } from 'react-dom/client';
import { createStore } from 'zustand/vanilla';
import '../src/settings/themes/css/ocean.css';
import '../src/settings/themes/themes.css';
import '../src/widgets/look/ground.css';
import '../src/widgets/look/scale.css';
import { openConversation, write } from '../src/chat/testing/testConversation';
import { wait } from '../src/core/tools/wait';
import { type Frame, FrameProvider } from '../src/mobile/frame';
import { atStart } from '../src/mobile/navigation';
import { Composer } from '../src/mobile/room/Composer';
import { MessageList } from '../src/mobile/room/MessageList';
import { cleanAnimation } from '../src/stickers/element/cleanAnimation';
import { animation, fixed, layer, movingSquare, shapeLayer } from '../src/stickers/element/testing/animations';
import { SessionProvider } from '../src/widgets/session/SessionProvider';

/** Of the layout, the composer asks only where the person is. */
const frame = { navigation: createStore(() => atStart) } as Partial<Frame> as Frame;

const MINUTE_MS = 60_000;
const ROUNDS = 15;

const times = <Item,>(count: number, make: (index: number) => Item) => Array.from({ length: count }, (_, i) => make(i));
const moving = JSON.parse(movingSquare()).layers[0].ks;
const solid = (fields: object) => layer({ ty: 1, sw: 100, sh: 100, sc: '#ff0000', ...fields });
/**
 * The pairs under v jump about a field of 100 by 100: the first three are [0, 0], [61, 37] and
 * [22, 74]. After 100 entries they repeat.
 */
const scribble = {
  i: times(5000, () => [0, 0]),
  o: times(5000, () => [0, 0]),
  v: times(5000, (i) => [(i * 61) % 100, (i * 37) % 100]),
  c: true,
};

/** Just within the limits, each in another way. */
const WORST_STICKERS = {
  'moving squares': () => animation(times(1900, () => solid({ ks: moving }))),
  'inverted mattes': () => animation(times(28, () => [solid({ ks: moving, td: 1 }), solid({ tt: 2 })]).flat()),
  scribbles: () =>
    animation([
      {
        ...shapeLayer(
          { ty: 'sh', ks: fixed(scribble) },
          { ty: 'st', c: fixed([1, 0, 0, 1]), o: fixed(100), w: fixed(1) },
        ),
        ks: moving,
      },
    ]),
};
export const worstStickers = () => Object.keys(WORST_STICKERS);

/**
 * Depends on the index alone. Message 5, for example, is m5 from anna, five minutes after message
 * 0, with the text twice (1 + 5 % 4); indexes divisible by 3 are the person's own.
 */
const messageAt = (index: number) =>
  write(`m${index}`, {
    senderId: index % 3 ? 'anna' : 'me',
    createdAt: 1_700_000_000_000 + index * MINUTE_MS,
    text: 'Увидимся в семь у метро, карта и палатка у меня. '.repeat(1 + (index % 4)),
  });

/** A chat on the page, and in its last message the sticker, if there is one. */
async function openChat(count: number, sticker?: string) {
  const url = sticker ? URL.createObjectURL(new Blob([sticker])) : '';
  const { session, conversation, show, leave } = openConversation({
    openCachedFile: () => ({ url, release: () => undefined }),
  });
  const place = document.createElement('div');
  place.style.cssText = 'display: flex; flex-direction: column; width: 390px; height: 844px; overflow: hidden';
  document.body.append(place);
  const messages = Array.from({ length: count }, (_, index) => messageAt(index));
  if (sticker) {
    const fields = { type: 'file', fileUrl: '/uploads/sticker', fileName: 'qel_sticker_a.tgs', text: '' } as const;
    // The sticker takes the next free index, so it is the latest message: a count of 50 gives 51
    // messages. The fields are spread last because they must replace the text that messageAt
    // wrote.
    messages.push({ ...messageAt(count), ...fields });
  }
  show(messages);

  const root = createRoot(place);
  root.render(
    <SessionProvider session={session}>
      <FrameProvider frame={frame}>
        <MessageList conversation={conversation} />
        <Composer conversation={conversation} isDirect={false} />
      </FrameProvider>
    </SessionProvider>,
  );
  // React does not render at once, so the element is looked for once a frame. After 600 frames,
  // about ten seconds at 60 a second, the error names the selector instead of letting the
  // benchmark hang.
  const find = async <Found extends Element>(selector: string): Promise<Found> => {
    for (let frame = 0; frame < 600; frame += 1) {
      const found = place.querySelector<Found>(selector);
      if (found) return found;
      await timeFrame(() => undefined);
    }
    throw new Error(`No ${selector} on the page`);
  };
  const list = await find<HTMLElement>('[role=log]');
  const field = await find<HTMLTextAreaElement>('textarea');
  if (sticker) await find('[data-qel-sticker-kind=tgs] > svg');
  // Work left over from opening the chat would otherwise fall into the first timed steps.
  for (let frame = 0; frame < 30; frame += 1) await timeFrame(() => undefined);

  return {
    messages,
    show,
    list,
    typeLetter: () => {
      // Setting the text this way fires no event, so the input event is sent by hand; it has to
      // bubble, since React listens at the root. The field is not emptied between letters and
      // grows by one each time.
      field.setRangeText('а', field.value.length, field.value.length, 'end');
      field.dispatchEvent(new InputEvent('input', { bubbles: true }));
    },
    // Has to run before the next chat is opened, or the old one would stay in the page and be laid
    // out along with it.
    close: () => {
      root.unmount();
      place.remove();
      leave();
    },
  };
}

/** Milliseconds that one frame takes: scrolling a step, typing a letter, receiving a message. */
export async function working(count: number): Promise<Record<'scroll' | 'letter' | 'message', number>> {
  const { show, list, typeLetter, close, ...opened } = await openChat(count);
  let { messages } = opened;
  const steps = {
    letter: typeLetter,
    message: () => {
      // The length is the next free index: a chat of 50 gets m50, then m51, and has grown to 65
      // after 15 rounds.
      messages = [...messages, messageAt(messages.length)];
      show(messages);
    },
    scroll: () => {
      list.scrollTop -= 60;
    },
  };
  const best = async (step: () => void) => {
    const times: number[] = [];
    for (let round = 0; round < ROUNDS; round += 1) times.push(await timeFrame(step));
    // Of 15 sorted times this is the one at index 5, the sixth quickest, so neither a single lucky
    // frame nor a few disturbed ones decide.
    return times.sort((one, other) => one - other)[Math.floor(ROUNDS / 3)] ?? 0;
  };
  // The three run in this order, one after another. Scrolling comes last because it moves the list
  // away from where it opened, by up to 15 × 60 = 900 pixels.
  const result = {
    letter: await best(steps.letter),
    message: await best(steps.message),
    scroll: await best(steps.scroll),
  };
  close();
  return result;
}

const LETTERS = 40;
const LETTER_EVERY_MS = 80;

/** Milliseconds from a key until its letter is painted, for the letter in the middle, beside a sticker or without one. */
export async function typing(sticker?: keyof typeof WORST_STICKERS): Promise<number> {
  const { typeLetter, close } = await openChat(50, sticker && cleanAnimation(WORST_STICKERS[sticker]()));
  const letters: number[] = [];
  for (let letter = 0; letter < LETTERS; letter += 1) {
    await wait(LETTER_EVERY_MS);
    const pressed = performance.now();
    typeLetter();
    // The letter is typed already, so the step is empty and this only waits for the next frame to
    // end. Unlike in working, the wait for that frame is part of the time.
    await timeFrame(() => undefined);
    letters.push(performance.now() - pressed);
  }
  close();
  // With 40 letters this is index 20 of the sorted times, the upper of the two middle ones.
  return letters.sort((one, other) => one - other)[LETTERS / 2] ?? 0;
}

/** From the step to the end of the frame that shows it, without the wait for the screen. */
function timeFrame(step: () => void): Promise<number> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => {
      const started = performance.now();
      const { port1, port2 } = new MessageChannel();
      // The message is a task of its own and cannot be handled before the frame's callback has
      // returned, step included. It normally arrives after style, layout and paint, so their cost
      // is counted too.
      port1.onmessage = () => resolve(performance.now() - started);
      port2.postMessage(null);
      step();
    });
  });
}
