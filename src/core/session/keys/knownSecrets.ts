import { isUsableSecret } from '../../../../protocol/crypto/secrets';
import type { KeyVault } from '../../crypto/vault';
import { isEpoch, type RoomKeyHistory } from './history';
import type { MasterKey } from './masterKey';

/**
 * The secrets of groups that this device has seen, each good for its own epoch only: whoever was left out of a
 * change of the key must not go on writing with the one that the removed person knows.
 */
export function createKnownSecrets(vault: KeyVault, masterKey: MasterKey) {
  let rooms = new Map<string, Map<number, string>>();
  /** Stored by older clients without an epoch: certain only where the key never changed. */
  let undated: Record<string, string> = {};
  let loaded: Promise<void> | null = null;
  let saving = false;
  let changed = false;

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
      if (!epoch) undated[name] = secret;
      else if (!get(roomId, Number(epoch))) put(roomId, Number(epoch), secret);
    }
  }

  function get(roomId: string, epoch: number): string | undefined {
    return rooms.get(roomId)?.get(epoch);
  }

  /** For the epoch that the room has now. */
  function getCurrent(roomId: string, epoch: number): string | undefined {
    return get(roomId, epoch) ?? (epoch === 1 ? undated[roomId] : undefined);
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

  function before(roomId: string, epoch: number): RoomKeyHistory {
    return new Map([...(rooms.get(roomId) ?? [])].filter(([known]) => known < epoch).sort(([a], [b]) => a - b));
  }

  /** One write at a time: a long list of rooms brings many secrets at once. */
  async function save() {
    changed = true;
    if (saving) return;
    saving = true;
    while (changed) {
      changed = false;
      await load();
      const key = await masterKey.get();
      await vault.saveRoomCodes(key, { ...undated, ...toCodes(rooms) });
    }
    saving = false;
  }

  function forget(roomId: string) {
    const wasUndated = roomId in undated;
    delete undated[roomId];
    if (rooms.delete(roomId) || wasUndated) void save();
  }

  function reset() {
    rooms = new Map();
    undated = {};
    loaded = null;
    changed = false;
  }

  function epochs(roomId: string): number[] {
    return [...(rooms.get(roomId)?.keys() ?? [])];
  }

  return { load, get, getCurrent, remember, before, epochs, save, forget, reset };
}

function toCodes(rooms: Map<string, Map<number, string>>): Record<string, string> {
  const codes = [...rooms].flatMap(([roomId, secrets]) =>
    [...secrets].map(([epoch, secret]) => [`${roomId}:${epoch}`, secret]),
  );
  return Object.fromEntries(codes);
}
