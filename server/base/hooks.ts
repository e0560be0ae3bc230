import type { WireMessage } from '../../protocol/records';
import { runGuarded } from './guarded';

interface HookArguments {
  messageSent: [message: WireMessage];
  messageEdited: [message: WireMessage];
  keyRotated: [roomId: string];
  /** Somebody who was invited has joined. */
  memberInvited: [roomId: string];
  roomDeleted: [roomId: string];
  /** `byDisconnect`: the last device lost its connection, and may be back in a moment. */
  callEmptied: [callId: string, byDisconnect: boolean];
}

type Listener<Name extends keyof HookArguments> = (...args: HookArguments[Name]) => void;

/** Lets an ability follow what happens in those it is built on, which need not know it. */
export class Hooks {
  readonly #listeners: { [Name in keyof HookArguments]: Listener<Name>[] } = {
    messageSent: [],
    messageEdited: [],
    keyRotated: [],
    memberInvited: [],
    roomDeleted: [],
    callEmptied: [],
  };

  on<Name extends keyof HookArguments>(name: Name, listener: Listener<Name>): void {
    this.#listeners[name].push(listener);
  }

  /** A listener that fails doesn't fail the caller. */
  emit<Name extends keyof HookArguments>(name: Name, ...args: HookArguments[Name]): void {
    for (const listener of this.#listeners[name]) runGuarded(name, () => listener(...args));
  }
}
