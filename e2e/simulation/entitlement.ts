import type { Town } from './town';

interface Stay {
  joinedEpoch: number;
  leftEpoch: number | null;
  /** Time of the newest message then. */
  joinedAt: number;
}

export interface SealedMessage {
  roomId: string;
  /** Direct chats have none. */
  keyEpoch: number | null;
  createdAt: number;
}

/**
 * Everything of each epoch of this stay, and everything written since it began. Whoever waits for a key needs somebody
 * who is there to give it.
 */
export function isEntitled(town: Town, userId: string, { roomId, keyEpoch, createdAt }: SealedMessage): boolean {
  if (keyEpoch === null) return true;
  const isOfThisStay = staysOf(town, roomId, userId).some(
    ({ joinedEpoch, joinedAt, leftEpoch }) => leftEpoch === null && (joinedEpoch <= keyEpoch || joinedAt < createdAt),
  );
  return isOfThisStay && !waitsForKey(town, roomId, userId);
}

export function hasBeenThere(town: Town, roomId: string, userId: string, keyEpoch: number): boolean {
  return staysOf(town, roomId, userId).some(
    ({ joinedEpoch, leftEpoch }) => joinedEpoch <= keyEpoch && keyEpoch <= (leftEpoch ?? keyEpoch),
  );
}

/** Whoever leaves gives up their secrets, also when they come back. */
export function isOfPresentStay(town: Town, roomId: string, userId: string, keyEpoch: number): boolean {
  return staysOf(town, roomId, userId).some(
    ({ joinedEpoch, leftEpoch }) => leftEpoch === null && joinedEpoch <= keyEpoch,
  );
}

function staysOf({ server }: Town, roomId: string, userId: string): Stay[] {
  return server.rows<Stay>('SELECT * FROM stays WHERE roomId = ? AND userId = ?', roomId, userId);
}

function waitsForKey({ server, seats, citizens }: Town, roomId: string, userId: string): boolean {
  const isAsking = server.rows('SELECT 1 FROM openKeyRequests WHERE roomId = ? AND userId = ?', roomId, userId);
  if (isAsking.length === 0) return false;
  const holders = server.rows<{ userId: string }>(
    `SELECT userId FROM members WHERE roomId = ? AND (encryptedCode <> '' OR invitedEncryptedCode <> '')`,
    roomId,
  );
  const present = seats.filter(({ isOpen, isOffline }) => isOpen && !isOffline);
  return !holders.some((holder) => present.some(({ name }) => citizens.get(name)?.id === holder.userId));
}
