import type { Room } from '../../../../protocol/records';
import { readRecord } from '../../../../protocol/untrusted';
import type { TextStorage } from '../../platform';
import { type StoredValue, storedValue, type TextForm } from '../../tools/storedValue';

type LastingKind = 'dm' | 'saved' | 'group';
export type LastingKinds = ReturnType<typeof createLastingKinds>;
type TypedRoom = Pick<Room, 'id' | 'type'>;

const NAMES = { dm: 'личным', saved: 'вашим «Избранным»', group: 'беседой' } satisfies Record<LastingKind, string>;

const form: TextForm<Map<string, LastingKind>> = {
  read: (text) =>
    new Map(Object.entries(readRecord(text) ?? {}).flatMap(([roomId, kind]) => (isKind(kind) ? [[roomId, kind]] : []))),
  write: (kinds) => JSON.stringify(Object.fromEntries(kinds)),
};

/**
 * Which rooms are direct chats, which the saved notes and which groups: they stay so for ever. A server that calls one
 * of them something else wants another key for it. Kept for each user beyond signing out, since a server can bring that
 * about.
 */
export function createLastingKinds(storage: TextStorage) {
  let stored: StoredValue<Map<string, LastingKind>> | null = null;
  let kinds = new Map<string, LastingKind>();
  let isSaving = false;

  function load(userId: string | undefined) {
    const key = `qel_room_kinds_${userId}`;
    stored = userId ? storedValue({ storage, key, form, otherwise: new Map() }) : null;
    kinds = stored?.load() ?? new Map();
  }

  function note({ id, type }: TypedRoom) {
    if (kinds.has(id)) return;
    kinds.set(id, kindOf(type));
    if (isSaving) return;
    isSaving = true;
    // A whole list of rooms is written at once.
    queueMicrotask(save);
  }

  /** With what other pages have noted since. */
  function save() {
    isSaving = false;
    stored?.save(new Map([...stored.load(), ...kinds]));
  }

  function isDisguised({ id, type }: TypedRoom): boolean {
    const kind = kinds.get(id);
    return kind !== undefined && kind !== kindOf(type);
  }

  function isGroup(roomId: string): boolean {
    return kinds.get(roomId) === 'group';
  }

  /** Why nothing is sealed for this room, or null. */
  function describeDisguise(room: TypedRoom): string | null {
    const kind = kinds.get(room.id);
    if (!kind || !isDisguised(room)) return null;
    return `Сервер больше не считает этот чат ${NAMES[kind]}: его могли бы читать посторонние. Сообщения сюда не отправляются.`;
  }

  return { load, note, isDisguised, isGroup, describeDisguise };
}

function kindOf(type: Room['type']): LastingKind {
  return type === 'dm' || type === 'saved' ? type : 'group';
}

function isKind(kind: unknown): kind is LastingKind {
  return typeof kind === 'string' && Object.hasOwn(NAMES, kind);
}
