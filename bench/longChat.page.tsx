import { createRoot } from 'react-dom/client';
import '../src/settings/themes/css/ocean.css';
import '../src/settings/themes/themes.css';
import '../src/widgets/look/ground.css';
import '../src/widgets/look/scale.css';
import { openConversation, write } from '../src/chat/testing/testConversation';
import { type Frame, FrameProvider } from '../src/mobile/frame';
import { Composer } from '../src/mobile/room/Composer';
import { MessageList } from '../src/mobile/room/MessageList';
import { SessionProvider } from '../src/widgets/session/SessionProvider';

const MINUTE_MS = 60_000;
const ROUNDS = 15;

const messageAt = (index: number) =>
  write(`m${index}`, {
    senderId: index % 3 ? 'anna' : 'me',
    createdAt: 1_700_000_000_000 + index * MINUTE_MS,
    text: 'Увидимся в семь у метро, карта и палатка у меня. '.repeat(1 + (index % 4)),
  });

/** Milliseconds that one frame takes: scrolling a step, typing a letter, receiving a message. */
export async function working(count: number): Promise<Record<'scroll' | 'letter' | 'message', number>> {
  const { session, conversation, show, leave } = openConversation();
  const place = document.createElement('div');
  place.style.cssText = 'display: flex; flex-direction: column; width: 390px; height: 844px; overflow: hidden';
  document.body.append(place);
  let messages = Array.from({ length: count }, (_, index) => messageAt(index));
  show(messages);

  const root = createRoot(place);
  root.render(
    <SessionProvider session={session}>
      <FrameProvider frame={{} as Frame}>
        <MessageList conversation={conversation} />
        <Composer conversation={conversation} isDirect={false} />
      </FrameProvider>
    </SessionProvider>,
  );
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
  for (let frame = 0; frame < 30; frame += 1) await timeFrame(() => undefined);

  const steps = {
    letter: () => {
      field.setRangeText('а', field.value.length, field.value.length, 'end');
      field.dispatchEvent(new InputEvent('input', { bubbles: true }));
    },
    message: () => {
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
    return times.sort((one, other) => one - other)[Math.floor(ROUNDS / 3)] ?? 0;
  };
  const result = {
    letter: await best(steps.letter),
    message: await best(steps.message),
    scroll: await best(steps.scroll),
  };
  root.unmount();
  place.remove();
  leave();
  return result;
}

/** From the step to the end of the frame that shows it, without the wait for the screen. */
function timeFrame(step: () => void): Promise<number> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => {
      const started = performance.now();
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => resolve(performance.now() - started);
      port2.postMessage(null);
      step();
    });
  });
}
