import { registerRunningWork } from '../core/runningWork';
import { perSession } from '../core/session/perSession';
import type { Session } from '../core/session/session';
import type { SessionState } from '../core/session/sessionState';
import { saveFile } from '../core/transfer/saveFile';
import { clearAnimationJsonCache } from '../stickers/element/animationJsonCache';
import { copyText } from '../widgets/kit/copyText';
import { showNotice } from '../widgets/notices/notices';
import { measurePicture } from '../widgets/photo/measurePicture';
import { createChatContext, type DeviceActions } from './chatContext';
import { type ChatPolicy, compactChat, wideChat } from './chatPolicy';
import { type Conversation, createConversation, type OwnedConversation } from './conversation';
import { createLoadQueue } from './files/loadQueue';
import { createPictureSizes } from './files/pictureSizes';
import { unfinishedDialogs } from './writing/dialogs';

const POLICIES = { compact: compactChat, wide: wideChat };

/** All conversations of a session. */
export interface Chat {
  /** The policy of the layout that the session currently serves. */
  getPolicy(): ChatPolicy;
  /** The same object as long as the room exists. */
  conversation(roomId: string): Conversation;
  /** Opens the room for a screen. The screen calls the returned function when it closes. */
  enter(roomId: string): () => void;
  /** A file is on its way, or some room has staged files, an unsent note, or an unfinished edit or dialog. */
  hasUnsentWork(kind?: 'files' | 'text'): boolean;
}

export function createChat(session: Session, device: DeviceActions): Chat {
  const conversations = new Map<string, OwnedConversation>();
  const files = {
    loadQueue: createLoadQueue(),
    pictureSizes: createPictureSizes({ ...session.environment, measurePicture }),
  };
  const getPolicy = () => POLICIES[session.getPolicy().layout];
  /** Counts the screens of each room: during a change of layout there may be two. */
  const screens = new Map<string, number>();

  const context = createChatContext({ session, device, getPolicy });
  const conversation = (roomId: string) => {
    const known = conversations.get(roomId);
    if (known) return known;
    const created = createConversation(context, roomId, files);
    conversations.set(roomId, created);
    return created;
  };
  const forget = (roomId: string) => {
    conversations.get(roomId)?.end();
    conversations.delete(roomId);
  };

  const syncOpenRoom = ({ open }: SessionState, { open: before }: Pick<SessionState, 'open'>) => {
    if (open === before) return;
    if (before && before.roomId !== open?.roomId) conversations.get(before.roomId)?.show(null);
    if (open) conversation(open.roomId).show(open);
  };
  syncOpenRoom(session.store.getState(), { open: null });
  session.store.subscribe(syncOpenRoom);
  session.registerAbility({
    onRoomGone: forget,
    onEnd: () => {
      for (const roomId of [...conversations.keys()]) forget(roomId);
      files.pictureSizes.forget();
      clearAnimationJsonCache();
    },
  });

  const rooms = () => [...conversations.values()];
  const hasFiles = () => session.uploads.getState().length > 0 || rooms().some(holdsFiles);

  return {
    getPolicy,
    conversation,
    hasUnsentWork: (kind) => (kind !== 'text' && hasFiles()) || (kind !== 'files' && rooms().some(holdsText)),
    enter: (roomId) => {
      screens.set(roomId, (screens.get(roomId) ?? 0) + 1);
      session.setOpenRoom(roomId);
      return () => {
        screens.set(roomId, (screens.get(roomId) ?? 1) - 1);
        // A screen that is only replaced by another one doesn't leave the room.
        queueMicrotask(() => {
          if (screens.get(roomId)) return;
          conversations.get(roomId)?.leave();
          if (session.store.getState().open?.roomId === roomId) session.setOpenRoom(null);
        });
      };
    },
  };
}

function holdsFiles({ transfers, dialogs }: Conversation): boolean {
  const { staged, unsentNotes } = transfers.store.getState();
  const { recorder, photo } = unfinishedDialogs(dialogs.store.getState());
  return staged.length + unsentNotes.length > 0 || recorder !== null || photo !== null;
}

/** Drafts are stored, and don't count. */
function holdsText({ composer, dialogs }: Conversation): boolean {
  const { edited, text } = composer.store.getState();
  const { poll } = unfinishedDialogs(dialogs.store.getState());
  return poll !== null || (edited !== null && text.trim() !== edited.text.trim());
}

/** One chat for each session, so that it survives a change of layout. */
export const chatOf = perSession((session) => {
  const chat = createChat(session, { saveFile, copyText, showNotice });
  for (const kind of ['files', 'text'] as const) registerRunningWork(() => (chat.hasUnsentWork(kind) ? kind : null));
  return chat;
});
