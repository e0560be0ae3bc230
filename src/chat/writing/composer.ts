import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Message } from '../../../protocol/records';
import type { DraftReply } from '../../core/session/drafts';
import type { ChatContext } from '../context';
import { quoteMessage } from '../quote';
import type { RoomDraft } from './drafts';
import type { Transfers } from './transfers';
import { createTypingNotice } from './typingNotice';

export interface ComposerState {
  /** What the field shows: the draft, or the text of the message that is being edited. */
  text: string;
  replyTo: DraftReply | null;
  edited: Message | null;
  isSaving: boolean;
  /** The send button shows, or works. */
  canSubmit: boolean;
  /** Grows whenever the field should take the focus. */
  focusWishes: number;
}

/** What is being written in this room. Texts survive leaving it, an edit doesn't. */
export interface Composer {
  readonly store: StoreApi<ComposerState>;
  setText(text: string): void;
  insertEmoji(emoji: string): void;
  /** Ends an edit, unless it `keepsEdit`: a swipe is too easily made to cost somebody his text. */
  reply(message: Message, options?: { keepsEdit?: boolean }): void;
  cancelReply(): void;
  startEdit(message: Message): void;
  cancelEdit(): void;
  /** Sends the edit, the text or the staged files, whichever is due. */
  submit(): void;
}

export interface OwnedComposer extends Composer {
  leave(): void;
  messageDeleted(messageId: string): void;
  end(): void;
}

interface Edit {
  message: Message;
  text: string;
  /** The text on its way to the server. The record tells this request from later ones, whatever is typed meanwhile. */
  saving: { text: string } | null;
  /** A reply from before the edit is put aside with the draft; one chosen during it shows. */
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
  let focusWishes = 0;

  const read = (): ComposerState => {
    const { text, replyTo } = draft.get();
    if (edit) {
      const { message: edited, text: newText, showsReply } = edit;
      const isSaving = edit.saving !== null;
      const canSubmit = !isSaving && (newText.trim() !== '' || edited.type === 'file');
      return { text: newText, replyTo: showsReply ? replyTo : null, edited, isSaving, canSubmit, focusWishes };
    }
    const sendsFiles = getPolicy().textWithFiles === 'as caption' && transfers.store.getState().staged.length > 0;
    return { text, replyTo, edited: null, isSaving: false, canSubmit: text.trim() !== '' || sendsFiles, focusWishes };
  };
  const store = createStore<ComposerState>(read);
  const show = () => store.setState(read());
  const setEdit = (next: Edit | null) => {
    edit = next;
    show();
  };
  const takeFocus = () => {
    focusWishes += 1;
    show();
  };
  const stopListening = draft.subscribe(show);
  transfers.store.subscribe(({ staged }, before) => staged.length !== before.staged.length && show());

  const sendText = async (text: string, replyTo: DraftReply | null) => {
    draft.set({ text: '', replyTo: null });
    takeFocus();
    try {
      await session.sendText(roomId, text, replyTo ? { replyTo: quoteMessage(replyTo, getPolicy().quotes) } : {});
    } catch (error) {
      draft.giveBack(text, replyTo);
      context.tellFailure(error, getPolicy().texts.textNotSent);
    }
  };

  const saveEdit = async (current: Edit) => {
    const { message } = current;
    const { texts } = getPolicy();
    const text = current.text.trim();
    const isFile = message.type === 'file';
    if (current.saving) return;
    if (!text && !isFile) return context.tell(texts.emptyEdit, 'error');
    if (text === message.text.trim()) return setEdit(null);

    const saving = { text };
    setEdit({ ...current, saving });
    try {
      await session.editMessage(roomId, message.id, text, isFile);
      if (edit?.saving === saving) {
        // What was typed meanwhile isn't saved yet: the edit goes on with it.
        setEdit(edit.text.trim() === saving.text ? null : { ...edit, message: { ...message, text }, saving: null });
      }
      context.tell(isFile ? texts.captionEdited : texts.edited, 'success');
    } catch (error) {
      if (edit?.saving === saving) setEdit({ ...edit, saving: null });
      context.tellFailure(error, texts.notEdited);
    }
  };

  const writeText = (text: string) => {
    if (edit) setEdit({ ...edit, text });
    else draft.set({ text });
  };

  return {
    store,
    setText: (text) => {
      writeText(text);
      if (!edit) typing.changed(text);
    },
    insertEmoji: (emoji) => {
      writeText(store.getState().text + emoji);
      takeFocus();
    },
    reply: (message, { keepsEdit = false } = {}) => {
      edit = edit && keepsEdit ? { ...edit, showsReply: true } : null;
      draft.set({ replyTo: message });
      takeFocus();
    },
    cancelReply: () => draft.set({ replyTo: null }),
    startEdit: (message) => {
      if (!session.getPolicy().draftKeepsReply) draft.set({ replyTo: null });
      edit = { message, text: message.text, saving: null, showsReply: false };
      takeFocus();
    },
    cancelEdit: () => setEdit(null),
    submit: () => {
      typing.stop();
      if (edit) return void saveEdit(edit);
      const { text, replyTo } = draft.get();
      const hasFiles = transfers.store.getState().staged.length > 0;
      if (hasFiles && (getPolicy().textWithFiles === 'as caption' || !text.trim())) return transfers.sendStaged();
      if (text.trim()) void sendText(text.trim(), replyTo);
    },

    leave: () => {
      typing.stop();
      if (!session.getPolicy().draftKeepsReply) draft.set({ replyTo: null });
      setEdit(null);
    },
    messageDeleted: (messageId) => {
      if (edit?.message.id === messageId) setEdit(null);
    },
    end: stopListening,
  };
}
