import { Unreachable } from '../../failure';
import type { Session } from '../session';
import type { SessionCore } from '../sessionContext';
import { isTyped, type Outbox } from './outbox';
import { refuseTooLong } from './sealing';

export function createSendText(core: SessionCore, outbox: Outbox): Session['sendText'] {
  const { environment, channel, getPolicy } = core;

  return async (roomId, text, { signal, ...options } = {}) => {
    refuseTooLong(text);
    const writtenAt = environment.clock.now();
    const { waitsForConnection, texts } = getPolicy();
    // What was typed goes out by itself later. Whoever forwards something or makes a poll learns whether it went.
    if (!channel.connected() && !isTyped({ options })) {
      if (!waitsForConnection) throw new Unreachable(texts.notConnected);
      await channel.waitForSocket(signal);
    }
    await outbox.send({ roomId, text, options, writtenAt }, { signal });
  };
}
