import { isPersonalSecret, isUsableSecret, markPersonal } from '../../../../protocol/crypto/secrets';
import type { KeyVault } from '../../crypto/vault';
import { createLatest } from '../../tools/latest';
import { createMutex } from '../../tools/mutex';
import type { RoomKeyHistory } from '../keyring';
import { isEpoch } from './history';
import type { MasterKey } from './masterKey';

/** Of each room: no server, however broken, makes this device forget the secrets of a usual group. */
const ALWAYS_KEPT = 100;

export type KnownSecrets = ReturnType<typeof createKnownSecrets>;

/**
 * The secrets of groups that this device has seen, each good for its own epoch only: whoever was left out of a
 * change of the key must not go on writing with the one that the removed person knows.
 */
export function createKnownSecrets(vault: KeyVault, masterKey: MasterKey) {
  let rooms = new Map<string, Map<number, string>>();
  /** Stored by older clients without an epoch. */
  let withoutEpoch: Record<string, string> = {};
  /** By room. */
  const doubtful = new Map<string, { epoch: number; secret: string }>();
  let loaded: Promise<void> | null = null;
  const inOrder = createMutex();
  const saves = createLatest();

  function load(): Promise<void> {
    loaded ??= readVault(rooms);
    return loaded;
  }

  async function readVault(target: typeof rooms) {
    const key = await masterKey.get();
    if (target !== rooms) return;
    if (!key) {
      loaded = null;
      return;
    }
    const codes = await vault.loadRoomCodes(key);
    if (target !== rooms) return;
    for (const [name, secret] of Object.entries(codes)) {
      const [, roomId = '', epoch] = /^(.+):(\d+)$/.exec(name) ?? [];
      if (!isUsableSecret(secret)) continue;
      if (!epoch) withoutEpoch[name] = secret;
      else if (!get(roomId, Number(epoch))) put(roomId, Number(epoch), secret);
    }
  }

  function get(roomId: string, epoch: number): string | undefined {
    return rooms.get(roomId)?.get(epoch);
  }

  /** For messages: also a doubtful one, while there is no better. */
  function getUsable(roomId: string, epoch: number): string | undefined {
    const other = doubtful.get(roomId);
    return get(roomId, epoch) ?? (other?.epoch === epoch ? other.secret : undefined);
  }

  /**
   * A secret without an epoch passes for the first one. It is certain only where the key never changed: elsewhere it may
   * open any old message, but it never seals a new one.
   */
  function placeUndated(roomId: string) {
    const secret = withoutEpoch[roomId];
    if (secret && !get(roomId, 1)) remember(roomId, 1, secret);
  }

  function put(roomId: string, epoch: number, secret: string) {
    const secrets = rooms.get(roomId) ?? new Map<number, string>();
    rooms.set(roomId, secrets.set(epoch, secret));
  }

  function remember(roomId: string, epoch: number, secret: string) {
    if (!isEpoch(epoch) || !isUsableSecret(secret) || rooms.get(roomId)?.get(epoch) === secret) return;
    put(roomId, epoch, secret);
    void save();
  }

  /**
   * Nobody could read what is written with a wrong secret. A doubtful one serves until another comes, but is neither
   * stored nor handed on.
   */
  function withdraw(roomId: string, epoch: number, secret: string, isDoubtful: boolean) {
    if (get(roomId, epoch) !== secret) return;
    rooms.get(roomId)?.delete(epoch);
    doubtful.delete(roomId);
    if (isDoubtful) doubtful.set(roomId, { epoch, secret });
    void save();
  }

  /** Whatever is newer than this list of the server's stays, and so do the newest secrets whatever it says. */
  function keepNeeded(roomId: string, neededEpochs: readonly number[]) {
    const needed = new Set(neededEpochs);
    const newest = neededEpochs.at(-1) ?? 0;
    const earlier = epochs(roomId)
      .sort((a, b) => b - a)
      .slice(ALWAYS_KEPT);
    const unneeded = earlier.filter((epoch) => epoch < newest && !needed.has(epoch));
    for (const epoch of unneeded) rooms.get(roomId)?.delete(epoch);
    if (unneeded.length > 0) void save();
  }

  function before(roomId: string, epoch: number): RoomKeyHistory {
    return new Map([...(rooms.get(roomId) ?? [])].filter(([known]) => known < epoch).sort(([a], [b]) => a - b));
  }

  /** A copy from before the mark may still lie on the server, which can offer it for any room. */
  function isPersonal(secret: string): boolean {
    const marked = markPersonal(secret);
    return secret === marked || [...rooms.values()].some((secrets) => [...secrets.values()].includes(marked));
  }

  function roomsWith(secret: string): string[] {
    return [...rooms].flatMap(([roomId, secrets]) => ([...secrets.values()].includes(secret) ? [roomId] : []));
  }

  function hasPersonal(roomId: string): boolean {
    return [...(rooms.get(roomId)?.values() ?? [])].some(isPersonalSecret);
  }

  /** A long list of rooms brings many secrets at once: the last of the waiting writes holds them all. */
  function save(): Promise<void> {
    const write = saves.begin();
    return inOrder(async () => {
      if (!write.isLatest()) return;
      await load();
      const key = await masterKey.get();
      await vault.saveRoomCodes(key, { ...withoutEpoch, ...toCodes(rooms) });
    });
  }

  function forget(roomId: string) {
    const hadOne = roomId in withoutEpoch;
    delete withoutEpoch[roomId];
    doubtful.delete(roomId);
    if (rooms.delete(roomId) || hadOne) void save();
  }

  function reset() {
    rooms = new Map();
    withoutEpoch = {};
    doubtful.clear();
    loaded = null;
    saves.cancel();
  }

  function epochs(roomId: string): number[] {
    return [...(rooms.get(roomId)?.keys() ?? [])];
  }

  return {
    load,
    get,
    getUsable,
    placeUndated,
    remember,
    withdraw,
    keepNeeded,
    before,
    isPersonal,
    roomsWith,
    hasPersonal,
    epochs,
    save,
    forget,
    reset,
  };
}

function toCodes(rooms: Map<string, Map<number, string>>): Record<string, string> {
  const codes = [...rooms].flatMap(([roomId, secrets]) =>
    [...secrets].map(([epoch, secret]) => [`${roomId}:${epoch}`, secret]),
  );
  return Object.fromEntries(codes);
}
