import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Message } from '../../../protocol/records';
import type { DraftReply } from '../../core/session/drafts';
import type { OpenRoom } from '../../core/session/sessionState';
import type { ChatContext } from '../chatContext';
import { buildReplyRef } from '../quote';
import type { RoomDraft } from './roomDraft';
import type { Transfers } from './transfers';
import { createTypingNotice } from './typingNotice';

export interface ComposerState {
  /** What the field shows: the draft, or the text of the message that is being edited. */
  text: string;
  replyTo: DraftReply | null;
  edited: Message | null;
  isSaving: boolean;
  /** How many staged files the text goes with, as the caption of the first. */
  filesToSend: number;
  /** There is something to send or to save. */
  canSubmit: boolean;
  /** A counter: the field takes the focus whenever it goes up. */
  focusRequests: number;
}

/** What is being written in this room. The draft survives leaving it; an edit does so only with an unsaved text. */
export interface Composer {
  readonly store: StoreApi<ComposerState>;
  setText(text: string): void;
  insertEmoji(emoji: string): void;
  /**
   * Chooses the message to answer; null cancels the reply. Choosing one ends a running edit, unless its unsaved text
   * would be lost or `keepsEdit` is set, which is for swipes: they happen by accident.
   */
  setReply(message: Message | null, options?: { keepsEdit?: boolean }): void;
  startEdit(message: Message): void;
  cancelEdit(): void;
  /** Saves the edit if one is running, else sends the staged files with the text, or the text alone. */
  submitComposer(): void;
}

export interface OwnedComposer extends Composer {
  leave(): void;
  /** What the session holds of the room has changed. */
  show(open: OpenRoom | null): void;
  end(): void;
}

interface Saving {
  text: string;
  /** Its edit has ended meanwhile. If the save fails, the text goes to the draft. */
  isLeftAlone?: boolean;
}

interface Edit {
  message: Message;
  text: string;
  /** The pending request. Compared by identity, so that its answer cannot end a later edit. */
  saving: Saving | null;
  /** A reply chosen before the edit is hidden with the draft; one chosen during the edit is shown. */
  showsReply: boolean;
}

export function createComposer(
  context: ChatContext,
  roomId: string,
  draft: RoomDraft,
  transfers: Transfers,
): OwnedComposer {
  const { session, getPolicy } = context;
  const typing = createTypingNotice(context, roomId);
  let edit: Edit | null = null;
  let focusRequests = 0;

  const read = (): ComposerState => {
    const { text, replyTo } = draft.get();
    if (edit) {
      const { message: edited, text: newText, showsReply } = edit;
      const isSaving = edit.saving !== null;
      const canSubmit = !isSaving && (newText.trim() !== '' || edited.type === 'file');
      const shownReply = showsReply ? replyTo : null;
      return { text: newText, replyTo: shownReply, edited, isSaving, filesToSend: 0, canSubmit, focusRequests };
    }
    const filesToSend = transfers.store.getState().staged.length;
    const canSubmit = text.trim() !== '' || filesToSend > 0;
    return { text, replyTo, edited: null, isSaving: false, filesToSend, canSubmit, focusRequests };
  };
  const store = createStore<ComposerState>(read);
  const publish = () => store.setState(read());
  const setEdit = (next: Edit | null) => {
    edit = next;
    publish();
  };
  const requestFocus = () => {
    focusRequests += 1;
    publish();
  };
  const unsubscribe = draft.subscribe(publish);
  transfers.store.subscribe(({ staged }, before) => staged.length !== before.staged.length && publish());

  const sendText = async (text: string, replyTo: DraftReply | null) => {
    const writtenAt = session.environment.clock.now();
    draft.set({ text: '', replyTo: null });
    requestFocus();
    try {
      await session.sendText(roomId, text, replyTo ? { replyTo: buildReplyRef(replyTo, getPolicy().quotes) } : {});
    } catch (error) {
      draft.giveBack(text, replyTo, writtenAt);
      context.showFailure(error, getPolicy().texts.textNotSent, roomId);
    }
  };

  const saveEdit = async (current: Edit) => {
    const { message } = current;
    const { texts } = getPolicy();
    const text = current.text.trim();
    const isFile = message.type === 'file';
    if (current.saving) return;
    if (!text && !isFile) return context.showNotice(texts.emptyEdit, 'error');
    if (!isUnsaved(current)) return setEdit(null);

    const saving: Saving = { text };
    setEdit({ ...current, saving });
    try {
      await session.editMessage(roomId, message.id, text, isFile);
      if (edit?.saving === saving) {
        // What was typed meanwhile isn't saved yet: the edit goes on with it.
        setEdit(edit.text.trim() === saving.text ? null : { ...edit, message: { ...message, text }, saving: null });
      }
      context.showNotice(isFile ? texts.captionEdited : texts.edited, 'success');
    } catch (error) {
      if (edit?.saving === saving) setEdit({ ...edit, saving: null });
      else if (saving.isLeftAlone) draft.giveBack(text, null);
      context.showFailure(error, texts.notEdited);
    }
  };

  /** Ends the edit for somebody who has not asked for it: the draft gets what was typed. */
  const breakOffEdit = () => {
    if (!edit) return;
    const { message, text, saving } = edit;
    if (saving) saving.isLeftAlone = true;
    edit = null;
    draft.giveBack(text.trim() === (saving?.text ?? message.text.trim()) ? '' : text, null);
    publish();
  };

  const writeText = (text: string) => {
    if (edit) setEdit({ ...edit, text });
    else draft.set({ text });
  };

  return {
    store,
    setText: (text) => {
      writeText(text);
      if (!edit || getPolicy().editCountsAsTyping) typing.changed(text);
    },
    insertEmoji: (emoji) => {
      writeText(store.getState().text + emoji);
      requestFocus();
    },
    setReply: (message, { keepsEdit = false } = {}) => {
      if (!message) return draft.set({ replyTo: null });
      const movesText = !keepsEdit && getPolicy().replyKeepsEditedText && !draft.get().text.trim();
      const carried = edit && movesText ? { text: edit.text } : {};
      const losesText = edit !== null && !movesText && isUnsaved(edit);
      edit = edit && (keepsEdit || losesText) ? { ...edit, showsReply: true } : null;
      draft.set({ replyTo: message, ...carried });
      requestFocus();
    },
    startEdit: (message) => {
      if (edit?.message.id === message.id) return requestFocus();
      if (!session.getPolicy().draftKeepsReply) draft.set({ replyTo: null });
      breakOffEdit();
      edit = { message, text: message.text, saving: null, showsReply: false };
      requestFocus();
    },
    cancelEdit: () => setEdit(null),
    submitComposer: () => {
      typing.stop();
      if (edit) return void saveEdit(edit);
      if (store.getState().filesToSend > 0) return transfers.sendStagedAttachments();
      const { text, replyTo } = draft.get();
      if (text.trim()) void sendText(text.trim(), replyTo);
    },

    leave: () => {
      typing.stop();
      if (!session.getPolicy().draftKeepsReply) draft.set({ replyTo: null });
      // A pending save ends the edit itself, or fails and needs the text for the next try.
      if (edit && !edit.saving && !isUnsaved(edit)) setEdit(null);
    },
    show: (open) => {
      if (edit && open && lacks(open, edit.message)) breakOffEdit();
    },
    end: unsubscribe,
  };
}

/** It was deleted, perhaps while the connection was away. */
function lacks({ phase, messages, hasMore }: OpenRoom, { id, createdAt }: Message): boolean {
  const [oldest] = messages;
  const isInReach = !hasMore || (oldest !== undefined && oldest.createdAt < createdAt);
  return phase === 'ready' && isInReach && messages.every((message) => message.id !== id);
}

function isUnsaved({ message, text }: Edit): boolean {
  return text.trim() !== message.text.trim();
}
