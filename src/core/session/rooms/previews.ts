import type { Message } from '../../../../protocol/records';
import { createMutex } from '../../tools/mutex';
import { replayOnMessage } from '../events/replay';
import type { Session } from '../session';
import type { SessionCore } from '../sessionContext';
import { findRoom } from '../sessionState';

/** The list of rooms comes without long texts: anybody could make it endless with them. */
export function createPreviews(core: SessionCore, fetchMessage: Session['fetchSingleMessage']) {
  const { store, journal } = core;
  /** One at a time, so that they hold nothing else up. */
  const inOrder = createMutex();

  const load = (roomId: string) =>
    journal.during(async (since) => {
      const last = findRoom(store.getState(), roomId)?.lastMessage;
      const loaded = last?.lacksText ? await fetchMessage(roomId, last.id) : null;
      const message = loaded && replayOnMessage(loaded, since, store.getState().user?.id ?? '');
      // There is no more to load, whatever the server says: the row would ask for it without end.
      if (message) await core.apply({ kind: 'rooms:previews', messages: [{ ...message, lacksText: false }] });
    });

  const completePreview: Session['completePreview'] = (roomId, signal) =>
    inOrder(() => load(roomId), { signal }).catch(() => undefined);

  return { completePreview };
}

/** Whether the list already shows the text that the server's record of this message lacks. */
export function isShownWhole(sealed: Pick<Message, 'id' | 'editedAt' | 'lacksText'>, shown: Message | null): boolean {
  const isSame = shown?.id === sealed.id && shown.editedAt === sealed.editedAt;
  return Boolean(sealed.lacksText) && isSame && !shown.lacksText;
}
