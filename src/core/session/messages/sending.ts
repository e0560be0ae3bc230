import type { Session } from '../session';
import type { Outbox } from './outbox';
import { refuseTooLong } from './sealing';

export function createSendText(outbox: Outbox): Session['sendText'] {
  return async (roomId, text, { signal, ...options } = {}) => {
    refuseTooLong(text);
    await outbox.send({ roomId, text, options }, { signal });
  };
}
