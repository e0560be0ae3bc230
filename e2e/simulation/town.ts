import { startTestServer, type TestServer } from '../../server/testing';
import { systemClock } from '../../src/core/native/clock';
import { createSession } from '../../src/core/session/createSession';
import { compact } from '../../src/core/session/policy';
import type { Session } from '../../src/core/session/session';
import type { Clock } from '../../src/core/session/surroundings';
import { createDevice, type Device } from '../session/device';
import type { DeviceName, Name, Place } from './history';

/** Nobody here waits three seconds for anything. */
const HASTE = 20;
const hurriedClock: Clock = {
  now: systemClock.now,
  after: (ms, run) => systemClock.after(ms / HASTE, run),
};

export interface Citizen {
  id: string;
  /** The one in force; more of them when the answer to a change was lost. */
  passwords: string[];
  /** Counts changes of the password, since each signs the other devices out. */
  changes: number;
}

/** One device of one person, with a page that may be closed. */
export interface Seat {
  name: Name;
  device: Device;
  deviceName: DeviceName;
  session: Session;
  isOpen: boolean;
  isOffline: boolean;
  notices: string[];
  /** How many changes of the password there had been when it signed in. */
  changes: number;
  /** Files that have been opened here, by message. */
  openedFiles: Set<string>;
}

export interface Town {
  server: TestServer;
  citizens: Map<Name, Citizen>;
  seats: Seat[];
  restarting: Promise<void> | null;
}

/**
 * Keeps who was a member in which key epochs. The database writes it down itself, so that it is right whatever
 * happens at once.
 */
const STAYS = [
  `CREATE TABLE stays (roomId TEXT, userId TEXT, joinedEpoch INTEGER, leftEpoch INTEGER)`,
  `CREATE TRIGGER joins AFTER INSERT ON members BEGIN
     INSERT INTO stays SELECT id, NEW.userId, keyEpoch, NULL FROM rooms WHERE id = NEW.roomId;
   END`,
  `CREATE TRIGGER leaves AFTER DELETE ON members BEGIN
     UPDATE stays SET leftEpoch = (SELECT keyEpoch FROM rooms WHERE id = OLD.roomId)
       WHERE roomId = OLD.roomId AND userId = OLD.userId AND leftEpoch IS NULL;
   END`,
];

export async function foundTown(): Promise<Town> {
  const server = await startTestServer();
  for (const statement of STAYS) server.rows(statement);
  return { server, citizens: new Map(), seats: [], restarting: null };
}

export async function leaveTown({ server, seats }: Town): Promise<void> {
  for (const seat of seats) seat.session.dispose();
  await server.close();
}

/** Sits down at a new device. Nobody has signed in there yet. */
export async function takeSeat(town: Town, name: Name, deviceName: DeviceName): Promise<Seat> {
  const device = createDevice(town.server.url, { clock: hurriedClock, travel });
  const session = createSession(device.surroundings, compact);
  const changes = town.citizens.get(name)?.changes ?? 0;
  const seat: Seat = {
    name,
    device,
    deviceName,
    session,
    isOpen: true,
    isOffline: false,
    notices: [],
    changes,
    openedFiles: new Set(),
  };
  session.onNotice((text) => seat.notices.push(text));
  trace(seat); // TRACE
  await session.start();
  return seat;
}
/* TRACE */ function trace(seat: Seat) {
  const all = (globalThis as any).simTrace as Map<string, string[]> | undefined; if (!all) return;
  const name = `${seat.name}/${seat.deviceName}`; const log: string[] = all.get(name) ?? []; all.set(name, log);
  const note = (text: string) => log.push(`${(performance.now()).toFixed(0)} ${text}`);
  (seat as any).note = note;
  const rooms = (s: any) => s.rooms.map((r: any) => `${r.displayName}:${r.keyEpoch ?? '-'}:u${r.unreadCount}:m${r.memberCount}:${r.lastMessage ? r.lastMessage.id.slice(0, 4) + JSON.stringify(r.lastMessage.text.slice(0, 12)) + (r.lastMessage.isRead ? '✓✓' : '✓') : '-'}`).join(' | ');
  seat.session.store.subscribe((now: any, before: any) => {
    if (rooms(now) !== rooms(before)) note('rooms ' + rooms(now));
    if (now.connected !== before.connected) note('connected ' + now.connected);
    if (now.open !== before.open) note('open ' + (now.open ? `${now.open.phase} ${now.open.messages.length} ${now.open.messages.map((m: any) => m.text.slice(0, 9)+ (m.isRead ? '✓✓' : '✓')).join(',')}` : '-'));
  });
  const fetchBefore = seat.device.surroundings.server.apiFetch;
  (seat.device.surroundings.server as any).apiFetch = async (path: string, body: any, method: any) => {
    const id = Math.random().toString(36).slice(2, 5);
    note(`→ ${id} ${method ?? ''} ${path.replace(/[0-9a-f]{8}-[0-9a-f-]{27}/g, (x) => x.slice(0, 4))} ${JSON.stringify(body ?? '').slice(0, 100)}`);
    try { const r = await fetchBefore(path, body, method); note(`← ${id}`); return r; } catch (e) { note(`✗ ${id} ${e}`); throw e; }
  };
  const connectBefore = seat.device.surroundings.connect;
  (seat.device.surroundings as any).connect = (u: string, t: string) => { const c = connectBefore(u, t); c.onAny((e: string, p: any) => note(`event ${e} ${JSON.stringify(p ?? '').replace(/[0-9a-f]{8}-[0-9a-f-]{27}/g, (x) => x.slice(0, 4)).slice(0, 160)}`)); c.onAnyOutgoing((e: string) => note(`emit ${e}`)); return c; };
}

/** No two requests take equally long, so that later ones may overtake. */
function travel(): Promise<void> {
  return new Promise((arrive) => setTimeout(arrive, Math.random() * 4));
}

export async function openPage(seat: Seat): Promise<void> {
  seat.session = createSession(seat.device.surroundings, seat.session.getPolicy());
  seat.session.onNotice((text) => seat.notices.push(text));
  seat.openedFiles.clear();
  seat.isOpen = true;
  await seat.session.start();
}

export function closePage(seat: Seat): void {
  seat.isOpen = false;
  seat.session.dispose();
}

export interface RoomTruth {
  id: string;
  type: string;
  keyEpoch: number;
  createdBy: string;
}

export function findPlace(town: Town, place: Place, who: Name, whom: Name): RoomTruth | undefined {
  const idOf = (name: Name) => town.citizens.get(name)?.id ?? '';
  const [column, value] = {
    Поход: ['name', 'Поход'],
    Дача: ['name', 'Дача'],
    'the two': ['onlyOne', [idOf(who), idOf(whom)].sort().join(' ')],
    notes: ['onlyOne', idOf(who)],
  }[place] as [string, string];
  return town.server.rows<RoomTruth>(`SELECT * FROM rooms WHERE ${column} = ?`, value)[0];
}

export function isMember(town: Town, roomId: string, userId: string): boolean {
  return town.server.rows('SELECT 1 FROM members WHERE roomId = ? AND userId = ?', roomId, userId).length > 0;
}
