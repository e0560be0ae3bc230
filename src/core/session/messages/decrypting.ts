import type { Message, WireMessage } from '../../../../protocol/records';
import type { SessionCore } from '../sessionContext';
import { findRoom } from '../sessionState';

/** Makes messages from the server readable, with the newest key that they need. */
export async function decryptMessagesForView(
  core: SessionCore,
  roomId: string,
  wires: WireMessage[],
): Promise<Message[]> {
  const { store, keyring } = core;
  const newestEpoch = Math.max(0, ...wires.map(({ keyEpoch }) => keyEpoch ?? 0));
  const listed = findRoom(store.getState(), roomId);
  // Somebody changed the room's key, and the event is still on its way.
  const isOutdated = listed && listed.type !== 'dm' && newestEpoch > (listed.keyEpoch ?? 1);
  if (!listed || isOutdated) await core.reloadRooms();

  const room = findRoom(store.getState(), roomId);
  return Promise.all(wires.map((wire) => keyring.decryptMessage(wire, room)));
}

export async function decryptMessageForView(core: SessionCore, wire: WireMessage): Promise<Message | null> {
  const [message] = await decryptMessagesForView(core, wire.roomId, [wire]);
  return message ?? null;
}
