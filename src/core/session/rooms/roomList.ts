import { normalizeMessage } from '../../../../protocol/message';
import type { Message, Room, WireRoom } from '../../../../protocol/records';
import { normalizeRoom, normalizeRooms } from '../../../../protocol/room';
import { Failure } from '../../failure';
import { createLatest } from '../../tools/latest';
import { replayOnMessage, replayOnRooms } from '../events/replay';
import type { JournalEntry } from '../journal';
import { type MessagePlace, mayFollow } from '../messageOrder';
import { onReconnect } from '../onReconnect';
import type { SessionCore } from '../sessionContext';
import { findRoom } from '../sessionState';
import { isShownWhole } from './previews';

/** Previews that become readable within this time reach the screen together. */
const PREVIEWS_EVERY_MS = 50;

export interface RoomList {
  fetchRooms(): Promise<WireRoom[]>;
  loadRooms(): Promise<void>;
  /** A single record from the server, ready for the list. What it omits stays as it is listed. */
  readRoom(wire: WireRoom): Promise<Room>;
  /** Whether the room's newest record came later than this message, and so has counted it already. */
  isCounted(message: Message): boolean;
}

export interface RoomListEvents {
  /** The list was asked for since the last connect, so nothing that happened during the outage is missing in it. */
  onUpToDate(): void;
  /** Names, badges and previews are there. */
  onLoaded(): void;
}

export function createRoomList(core: SessionCore, events: RoomListEvents): RoomList {
  const { environment, store, keyring, journal } = core;
  /** The newest message that the server knew when it made a room's record. */
  const recordedUpTo = new Map<string, MessagePlace>();
  const requests = createLatest();
  let connects = 0;
  onReconnect(core, () => {
    connects += 1;
  });

  const importRecord = (wire: WireRoom) => {
    keyring.importRoom(wire);
    if (wire.lastMessage) recordedUpTo.set(wire.id, wire.lastMessage);
    else recordedUpTo.delete(wire.id);
  };

  const fetchRooms = async () => {
    const userId = store.getState().user?.id ?? '';
    const { rooms } = await environment.server.apiFetch(`/api/rooms?userId=${encodeURIComponent(userId)}`);
    if (!Array.isArray(rooms)) throw new Failure('Сервер не вернул список чатов');
    return normalizeRooms(rooms, store.getState().rooms);
  };

  /** What happened since the list was asked for is repeated on its last messages too. */
  const readPreviews = async (wires: WireRoom[], since: readonly JournalEntry[], isOutdated: () => boolean) => {
    let ready: Message[] = [];
    let cancelTimer: (() => void) | null = null;
    const show = () => {
      cancelTimer?.();
      cancelTimer = null;
      const userId = store.getState().user?.id ?? '';
      const messages = isOutdated() ? [] : ready.flatMap((message) => replayOnMessage(message, since, userId) ?? []);
      if (messages.length > 0) void core.apply({ kind: 'rooms:previews', messages });
      ready = [];
    };
    await Promise.all(
      wires.map(async (wire) => {
        const shown = findRoom(store.getState(), wire.id)?.lastMessage ?? null;
        if (!wire.lastMessage || isShownWhole(wire.lastMessage, shown)) return;
        const message = await keyring.decryptMessage(wire.lastMessage, wire);
        ready.push(message);
        cancelTimer ??= environment.clock.after(PREVIEWS_EVERY_MS, show);
      }),
    );
    show();
  };

  /** `onListed` doesn't wait for the previews. */
  const load = async (onListed: () => void) => {
    const userId = store.getState().user?.id;
    if (!userId) return;
    const request = requests.begin();
    const connectsBefore = connects;
    await journal.during(async (since) => {
      const loaded = await fetchRooms();
      // A newer request may have been answered first, or somebody else may have signed in.
      if (store.getState().user?.id !== userId || !request.accept()) return;
      for (const wire of loaded) importRecord(wire);
      const state = store.getState();
      const rooms = loaded.map((wire) => toRoom(wire, previewUntilRead(wire, findRoom(state, wire.id))));
      void core.apply({ kind: 'rooms:loaded', rooms: replayOnRooms(state, rooms, since, core.getPolicy()) });
      if (connects === connectsBefore) events.onUpToDate();
      onListed();
      await readPreviews(loaded, since, () => !request.accept());
      events.onLoaded();
    });
  };

  return {
    fetchRooms,
    loadRooms: () =>
      core.retries.run('rooms', async () => {
        try {
          await new Promise<void>((resolve, reject) => load(resolve).then(resolve, reject));
        } catch (error) {
          if (store.getState().roomsPhase !== 'ready') store.setState({ roomsPhase: 'failed' });
          throw error;
        }
      }),
    readRoom: async (received) => {
      const listed = () => findRoom(store.getState(), received.id);
      const wire = normalizeRoom(received, listed());
      importRecord(wire);
      const lastMessage = wire.lastMessage && (await keyring.decryptMessage(wire.lastMessage, wire));
      return toRoom(wire, received.lastMessage === undefined ? (listed()?.lastMessage ?? null) : lastMessage);
    },
    isCounted: (message) => {
      const place = recordedUpTo.get(message.roomId);
      return place !== undefined && !mayFollow(message, place);
    },
  };
}

function toRoom({ code: _, ...wire }: WireRoom, lastMessage: Message | null): Room {
  return { ...wire, lastMessage };
}

/** Names and badges don't wait for keys: what is known already stays, what is new has no texts yet. */
function previewUntilRead({ lastMessage }: WireRoom, listed: Room | undefined): Message | null {
  if (!lastMessage) return null;
  const sealed = normalizeMessage(lastMessage);
  const known = listed?.lastMessage?.id === sealed.id ? listed.lastMessage : null;
  const lacksText = sealed.lacksText && !isShownWhole(sealed, known);
  const {
    text = '',
    fileName = '',
    fileMime = '',
    forwardedFrom = null,
    replyTo = null,
    pollData = null,
  } = known ?? {};
  return { ...sealed, text, fileName, fileMime, forwardedFrom, replyTo, pollData, lacksText };
}
