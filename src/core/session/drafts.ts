import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Message } from '../../../protocol/records';
import { readRecord, readText, type UntrustedRecord } from '../../../protocol/untrusted';
import type { TextStorage } from '../platform';
import { createReturnedTexts, type ReturnedTexts } from '../tools/returnedTexts';
import { type StoredValue, storedValue, type TextForm } from '../tools/storedValue';

/** The quoted message as a draft keeps it. */
export type DraftReply = Pick<
  Message,
  | 'id'
  | 'roomId'
  | 'senderId'
  | 'senderUsername'
  | 'senderDisplayName'
  | 'text'
  | 'type'
  | 'fileUrl'
  | 'fileName'
  | 'fileSize'
  | 'fileMime'
  | 'duration'
  | 'createdAt'
>;

export interface MessageDraft {
  text: string;
  replyTo: DraftReply | null;
}

/** Unsent texts by room. Composers show what stands here, so a text that comes back appears by itself. */
export interface DraftStore {
  readonly store: StoreApi<Record<string, MessageDraft>>;
  /** Also of those that another tab has written. */
  hasDrafts(): boolean;
  /** Takes up what this person left unsent; null lays everything aside without erasing it. */
  loadDrafts(userId: string | null): void;
  /** Another page has changed one: both show the same text, and what one of them sends leaves the other. */
  followPage(change: unknown): void;
  setDraft(roomId: string, text: string, replyTo: Message | DraftReply | null): void;
  /** A text that could not be sent goes before anything typed meanwhile, but after returned ones that are older. */
  giveBack(roomId: string, text: string, replyTo?: Message | DraftReply | null, writtenAt?: number): void;
  /** Logout: nothing of the person stays on the device. */
  eraseDrafts(): void;
}

/** By room: a plain text, or text and reply. Both forms lie in people's browsers, and both are read everywhere. */
type DraftMap = UntrustedRecord;

export interface DraftStoreOptions {
  storage: TextStorage;
  /** Whether a reply is stored with its text, now. */
  draftKeepsReply(): boolean;
  /**
   * For the other pages' `followPage`. The storage can't tell them: while two pages write, each may put the other's text
   * back to what it was a moment ago.
   */
  tellPages?(change: DraftChange): void;
}

interface DraftChange {
  userId: string;
  roomId: string;
  entry: MessageDraft | string;
}

export function createDraftStore({ storage, draftKeepsReply, tellPages }: DraftStoreOptions): DraftStore {
  const store = createStore<Record<string, MessageDraft>>(() => ({}));
  const returned = new Map<string, ReturnedTexts>();
  /** Of the signed-in person. */
  let stored: StoredValue<DraftMap> | null = null;
  let ownId: string | null = null;

  function loadDrafts(userId: string | null): void {
    ownId = userId;
    stored = userId ? storedValue({ storage, key: `qel_drafts_${userId}`, form: draftMap, otherwise: {} }) : null;
    returned.clear();
    const drafts: Record<string, MessageDraft> = {};
    for (const [roomId, entry] of Object.entries(stored?.load() ?? {})) {
      const draft = readDraft(entry);
      if (isWorthKeeping(draft)) drafts[roomId] = draft;
    }
    store.setState(drafts, true);
  }

  function setDraft(roomId: string, text: string, replyTo: Message | DraftReply | null): void {
    if (!stored || !ownId) return;
    const draft: MessageDraft = { text, replyTo: replyTo && slimReply(replyTo) };
    const entry = draftKeepsReply() ? draft : text;
    show(roomId, draft);
    saveDraft(stored, roomId, entry);
    tellPages?.({ userId: ownId, roomId, entry });
  }

  function followPage(change: unknown): void {
    const { userId, roomId, entry } = (change ?? {}) as Partial<DraftChange>;
    if (!stored || userId !== ownId || !roomId || entry === undefined) return;
    const draft = readDraft(entry);
    // A layout that keeps no replies tells of the text alone, and leaves those of others to them.
    const own = store.getState()[roomId];
    const isTextAlone = typeof entry === 'string' || !draftKeepsReply();
    const isSent = !isWorthKeeping(draft) && draft.text !== (own?.text ?? '');
    const shown = isTextAlone && !isSent ? { ...draft, replyTo: own?.replyTo ?? null } : draft;
    show(roomId, shown);
    // It may have got lost there, when this page has just written as well. Only this one may know the reply.
    saveDraft(stored, roomId, draftKeepsReply() ? shown : entry);
  }

  function show(roomId: string, draft: MessageDraft): void {
    const { [roomId]: _, ...others } = store.getState();
    store.setState(isWorthKeeping(draft) ? { ...others, [roomId]: draft } : others, true);
  }

  function giveBack(
    roomId: string,
    text: string,
    replyTo: Message | DraftReply | null = null,
    writtenAt?: number,
  ): void {
    const draft = store.getState()[roomId];
    const texts = returned.get(roomId) ?? createReturnedTexts();
    returned.set(roomId, texts);
    setDraft(roomId, texts.putBack(text, draft?.text ?? '', writtenAt), draft?.replyTo ?? replyTo);
  }

  function hasDrafts(): boolean {
    const drafts = [...Object.values(store.getState()), ...Object.values(stored?.load() ?? {}).map(readDraft)];
    return drafts.some(isWorthKeeping);
  }

  function eraseDrafts(): void {
    stored?.remove();
    loadDrafts(null);
  }

  return { store, hasDrafts, loadDrafts, followPage, setDraft, giveBack, eraseDrafts };
}

const draftMap: TextForm<DraftMap> = {
  read: (text) => readRecord(text) ?? {},
  write: (map) => (Object.keys(map).length > 0 ? JSON.stringify(map) : null),
};

/** Changes one room only: another tab may have written the others since. */
function saveDraft(drafts: StoredValue<DraftMap>, roomId: string, entry: MessageDraft | string): void {
  const { [roomId]: _, ...others } = drafts.load();
  drafts.save(isWorthKeeping(readDraft(entry)) ? { ...others, [roomId]: entry } : others);
}

function readDraft(entry: unknown): MessageDraft {
  if (typeof entry === 'string') return { text: entry, replyTo: null };
  const draft = readRecord(entry);
  return { text: readText(draft?.text), replyTo: readRecord(draft?.replyTo) as DraftReply | null };
}

function isWorthKeeping({ text, replyTo }: MessageDraft): boolean {
  return text.trim() !== '' || replyTo !== null;
}

/** Enough to show the quotation; files are found again through the message itself. */
function slimReply(message: Message | DraftReply): DraftReply {
  return {
    id: message.id,
    roomId: message.roomId,
    senderId: message.senderId,
    senderUsername: message.senderUsername,
    senderDisplayName: message.senderDisplayName,
    text: message.text,
    type: message.type,
    fileUrl: '',
    fileName: message.fileName || '',
    fileSize: message.fileSize || 0,
    fileMime: message.fileMime || '',
    duration: message.duration || 0,
    createdAt: message.createdAt,
  };
}
