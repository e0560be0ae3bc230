import { createContext, useContext } from 'react';
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Message } from '../../../../protocol/records';

/** Only these rows have an action bar: one in each of thousands of rows would cost more than the messages. */
export interface ActiveRows {
  hoveredId: string | null;
  /** Stays when the focus leaves, so that a dialog can give it back to the button that opened it. */
  focusedId: string | null;
  pickerId: string | null;
}

export function createActiveRows(): StoreApi<ActiveRows> {
  return createStore<ActiveRows>(() => ({ hoveredId: null, focusedId: null, pickerId: null }));
}

/**
 * For `pointerover`, which comes for each element in a row. React keeps `pointerenter` back when a chat opens under the
 * resting pointer.
 */
export function pointAt(active: StoreApi<ActiveRows>, messageId: string): void {
  if (active.getState().hoveredId !== messageId) active.setState({ hoveredId: messageId });
}

export function togglePicker(active: StoreApi<ActiveRows>, messageId: string): void {
  active.setState(({ pickerId }) => ({ pickerId: pickerId === messageId ? null : messageId }));
}

/** What the rows of one list share. */
interface List {
  isDirect: boolean;
  active: StoreApi<ActiveRows>;
  forward(message: Message): void;
}

export const ListContext = createContext<List | null>(null);

export function useList(): List {
  const list = useContext(ListContext);
  if (!list) throw new Error('useList outside of a message list');
  return list;
}
