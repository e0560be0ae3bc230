import type { StoreApi } from 'zustand/vanilla';
import { readRecord, type UntrustedRecord } from '../../../protocol/untrusted';
import type { EventChannel } from '../../core/session/environment';
import type { Session } from '../../core/session/session';
import type { PartyEventFields, PartyEventName } from './partyContext';
import type { PartyState } from './partyState';

const ANSWER_TIMEOUT_MS = 12_000;

/** The session's event channel as the open party uses it. Without an open party nothing is sent. */
export interface PartyChannel {
  /** Without a connection the event waits for it. An answer is dropped once the party has been left. */
  emit<Name extends PartyEventName>(
    name: Name,
    fields: PartyEventFields<Name>,
    onAnswer?: (answer: UntrustedRecord) => void,
  ): void;
  /** Refused at once without a connection: sent minutes later, it would surprise everybody. Null after silence. */
  request<Name extends PartyEventName>(name: Name, fields: PartyEventFields<Name>): Promise<UntrustedRecord | null>;
  /** Waits for the connection, and the time limit starts with it. Null after silence. */
  requestWhenConnected: PartyChannel['request'];
  isConnected(): boolean;
}

export function createPartyChannel(session: Session, store: StoreApi<PartyState>): PartyChannel {
  let socket: EventChannel | null = null;
  session.registerAbility({
    onChannel(opened) {
      socket = opened;
      return () => {
        socket = null;
      };
    },
  });

  const isConnected = () => socket?.connected ?? false;

  const emit: PartyChannel['emit'] = (name, fields, onAnswer) => {
    const partyId = store.getState().party?.id;
    if (!partyId) return;
    const acknowledge = (answer: unknown) => {
      if (store.getState().party?.id === partyId) onAnswer?.(readRecord(answer) ?? {});
    };
    // The signature above has matched the fields to the name; the socket's types can't follow a generic one.
    const untyped = socket as { emit(name: string, ...values: unknown[]): void } | null;
    untyped?.emit(name, { ...fields, partyId }, ...(onAnswer ? [acknowledge] : []));
  };

  const requestWhenConnected: PartyChannel['request'] = (name, fields) =>
    new Promise((resolve) => {
      let cancelTimeout: (() => void) | undefined;
      const startTimeout = () => {
        cancelTimeout = session.environment.clock.after(ANSWER_TIMEOUT_MS, () => resolve(null));
      };
      if (isConnected()) startTimeout();
      else socket?.once('connect', startTimeout);
      emit(name, fields, (answer) => {
        cancelTimeout?.();
        resolve(answer);
      });
    });

  return {
    emit,
    isConnected,
    requestWhenConnected,
    request: async (name, fields) =>
      isConnected() ? requestWhenConnected(name, fields) : { ok: false, error: session.getPolicy().texts.notConnected },
  };
}
