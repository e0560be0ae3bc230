/*
 * Gives the gallery a page with the notice that replaces a message, using a child that throws on
 * every draw.
 */
import { showStates } from '../gallery/states';
import { MessageBoundary } from './MessageBoundary';

const message = {};

function Broken(): never {
  throw new Error('This message cannot be drawn');
}

export default showStates('Сломанное сообщение', {
  'Среди других': () => (
    <MessageBoundary message={message}>
      <Broken />
    </MessageBoundary>
  ),
});
