import { hasBeenThere, isOfPresentStay } from './entitlement';
import { Problem } from './problem';
import { isMember, type Seat, type Town } from './town';

/** Throws unless this device holds the same secrets as everybody else, and only those that are due to its owner. */
export async function requireSoundSecrets(town: Town, seat: Seat): Promise<void> {
  const userId = town.citizens.get(seat.name)?.id ?? '';
  const stored = await readSecrets(seat);
  for (const [label, secret] of Object.entries(stored)) {
    const { roomId, keyEpoch } = readLabel(label);
    if (!hasBeenThere(town, roomId, userId, keyEpoch)) {
      throw new Problem(`holds the key of epoch ${keyEpoch}, when its owner was not there`);
    }
    compareWithOthers(town, seat, label, secret);
  }
  if (!seat.isLatecomer) return;

  // Also for epochs in which nobody wrote: reading messages would not show that their keys are lost.
  for (const [label, { holders }] of town.secrets) {
    const { roomId, keyEpoch } = readLabel(label);
    const isDue = isMember(town, roomId, userId) && isOfPresentStay(town, roomId, userId, keyEpoch);
    if (isDue && holders.has(seat.name) && !stored[label])
      throw new Problem(`lacks the key of epoch ${keyEpoch}, which its owner once had`);
  }
}

function compareWithOthers({ secrets }: Town, { name }: Seat, label: string, secret: string): void {
  const { keyEpoch } = readLabel(label);
  const first = secrets.get(label) ?? { secret, holders: new Set() };
  if (first.secret !== secret) throw new Problem(`holds another key for epoch ${keyEpoch} than ${[...first.holders]}`);
  if ([...secrets].some(([other, known]) => other !== label && known.secret === secret)) {
    throw new Problem(`holds a key for epoch ${keyEpoch} that also belongs to another epoch or room`);
  }
  first.holders.add(name);
  secrets.set(label, first);
}

/** The secrets of rooms that this device has stored, by room and key epoch. */
async function readSecrets({ device }: Seat): Promise<Record<string, string>> {
  const { vault } = device.environment;
  const content = await vault.loadMasterKeyFromVault();
  return vault.loadRoomCodes(content.state === 'found' ? content.key : null);
}

function readLabel(label: string) {
  const [roomId = '', keyEpoch] = label.split(':');
  return { roomId, keyEpoch: Number(keyEpoch) };
}
