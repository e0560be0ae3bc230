import { deriveLegacyV1AuthHash, deriveMasterKey } from '../../protocol/crypto/derive';
import { generateUserEcdhKeyPair } from '../../protocol/crypto/keyPair';
import { startTestServer, type TestServer } from '../../server/testing/testServer';
import { systemClock } from '../../src/core/native/clock';
import type { Clock } from '../../src/core/platform';
import { createSession } from '../../src/core/session/assembly/createSession';
import { compact } from '../../src/core/session/layoutPolicy';
import type { Session } from '../../src/core/session/session';
import type { Line } from '../testing/line/line';
import { createDevice, type Device } from '../testing/session/device';
import type { DeviceName, Name, Place } from './history';
import { SECRET_WORD } from './ledger';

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
  /** Whom this device has removed, and in which key epoch: another one must follow. */
  removals: { roomId: string; userId: string; keyEpoch: number }[];
  /** Signed in when everything was over: it knows only what the server has kept. */
  isLatecomer?: boolean;
}

export interface Town {
  server: TestServer;
  citizens: Map<Name, Citizen>;
  seats: Seat[];
  /** Of all devices, also those that nobody sits at any more. */
  lines: Line[];
  restarting: Promise<void> | null;
  /** Every room secret that a device has held, by room and key epoch. */
  secrets: Map<string, { secret: string; holders: Set<Name> }>;
}

/**
 * Keeps who was a member in which key epochs. The database writes it down itself, so that it is right whatever
 * happens at once.
 */
const STAYS = [
  `CREATE TABLE stays (roomId TEXT, userId TEXT, joinedEpoch INTEGER, leftEpoch INTEGER, joinedAt INTEGER)`,
  `CREATE TRIGGER joins AFTER INSERT ON members BEGIN
     INSERT INTO stays SELECT id, NEW.userId, keyEpoch, NULL, activeAt FROM rooms WHERE id = NEW.roomId;
   END`,
  `CREATE TRIGGER leaves AFTER DELETE ON members BEGIN
     UPDATE stays SET leftEpoch = (SELECT keyEpoch FROM rooms WHERE id = OLD.roomId)
       WHERE roomId = OLD.roomId AND userId = OLD.userId AND leftEpoch IS NULL;
   END`,
];

/** One of them has an account of long ago. Others may write to its owner meanwhile. */
const OLD_CITIZEN: Name = 'gleb';

export async function foundTown(): Promise<Town> {
  const password = `${SECRET_WORD} былых времён`;
  const server = await startTestServer({
    accounts: [
      {
        username: OLD_CITIZEN,
        kdfVersion: 3,
        legacyV1Hash: await deriveLegacyV1AuthHash(password),
        ...(await generateUserEcdhKeyPair(await deriveMasterKey(password))),
      },
    ],
  });
  for (const statement of STAYS) server.rows(statement);
  const oldCitizen: Citizen = { id: server.ids.get(OLD_CITIZEN) ?? '', passwords: [password], changes: 0 };
  return {
    server,
    citizens: new Map([[OLD_CITIZEN, oldCitizen]]),
    seats: [],
    lines: [],
    restarting: null,
    secrets: new Map(),
  };
}

export async function leaveTown({ server, seats, lines }: Town): Promise<void> {
  for (const seat of seats) seat.session.dispose();
  for (const line of lines) line.close();
  await server.close();
}

/** Sits down at a new device. Nobody has signed in there yet. */
export async function takeSeat(town: Town, name: Name, deviceName: DeviceName): Promise<Seat> {
  // No two requests take equally long, so that later ones may overtake.
  const device = await createDevice(town.server, { clock: hurriedClock, line: { delayMs: 0, jitterMs: 4 } });
  town.lines.push(device.line);
  const session = createSession(device.environment, compact);
  const changes = town.citizens.get(name)?.changes ?? 0;
  const seat: Seat = {
    name,
    device,
    deviceName,
    session,
    isOpen: true,
    isOffline: false,
    notices: device.notices,
    changes,
    openedFiles: new Set(),
    removals: [],
  };
  await session.start();
  return seat;
}

export async function openPage(seat: Seat): Promise<void> {
  seat.session = createSession(seat.device.environment, seat.session.getPolicy());
  seat.openedFiles.clear();
  seat.isOpen = true;
  await seat.session.start();
}

export function closePage(seat: Seat): void {
  seat.isOpen = false;
  seat.session.dispose();
}

export function returnOnline(seat: Seat): void {
  const { line } = seat.device;
  seat.isOffline = false;
  // Also where the connection only seems to live.
  line.cut();
  Object.assign(line, { delayMs: 0, bandwidth: Number.POSITIVE_INFINITY });
  line.mend();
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

/** Their renewal, at a sign-in, will end the account's other sessions as a new password does. */
export function hasOldKeys(town: Town, { id }: Citizen): boolean {
  return town.server.rows('SELECT 1 FROM users WHERE id = ? AND kdfVersion < 4', id).length > 0;
}

export function isMember(town: Town, roomId: string, userId: string): boolean {
  return town.server.rows('SELECT 1 FROM members WHERE roomId = ? AND userId = ?', roomId, userId).length > 0;
}
