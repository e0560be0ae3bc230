import type { TextStorage } from '../platform';
import type { ServerAccess } from '../server/serverAccess';
import { flag, storedValue } from '../tools/storedValue';

/** What the device keeps by the ids of people and chats. */
const BY_ID = /^qel_(home|drafts|unsent|room_kinds|owed_rotations|tofu_peer_keys)_/;

/**
 * Ids mean something only to the server that gave them: another one could name the same, and would get what was written
 * for the first. So the plain names belong to the server in effect, and those of others lie aside until somebody returns.
 */
export function createServerRecords(device: TextStorage, server: ServerAccess) {
  const currentHost = () => hostOf(server.getServerUrl());
  /** That of this page's session. Another page may have gone to another server since. */
  let ownHost = currentHost();
  const placeOf = (name: string) => (BY_ID.test(name) && ownHost !== currentHost() ? nameAside(ownHost, name) : name);

  const storage: TextStorage = {
    getItem: (name) => device.getItem(placeOf(name)),
    setItem: (name, text) => device.setItem(placeOf(name), text),
    removeItem: (name) => device.removeItem(placeOf(name)),
    names: device.names,
  };

  const move = (from: string, to: string) => {
    const text = device.getItem(from);
    // First: a full storage has no place for both.
    device.removeItem(from);
    if (text !== null) device.setItem(to, text);
  };

  const homeMark = (userId: string) => storedValue({ storage, key: homeOf(userId), form: flag, otherwise: false });

  return {
    storage,
    sessionBegins(userId: string) {
      ownHost = currentHost();
      homeMark(userId).save(true);
    },
    /** For somebody who leaves nothing on this device. */
    forget(userId: string) {
      homeMark(userId).remove();
    },
    /**
     * What lies aside under the names of servers where this person never signed in. Earlier versions put it there: they
     * took whatever was stored for that of the server in effect.
     */
    strayRecords(userId: string): TextStorage[] {
      const names = device.names();
      const hosts = new Set(names.flatMap((name) => /^qel_of_([^/]*)\//.exec(name)?.[1] ?? []));
      return [...hosts]
        .filter((host) => !names.includes(nameAside(host, homeOf(userId))))
        .map((host) => ({
          getItem: (name) => device.getItem(nameAside(host, name)),
          setItem: (name, text) => device.setItem(nameAside(host, name), text),
          removeItem: (name) => device.removeItem(nameAside(host, name)),
          names: device.names,
        }));
    },
    /** Runs the change of the address, and exchanges the records. */
    changeServer(change: () => void) {
      const before = currentHost();
      change();
      const now = currentHost();
      if (now === before) return;
      const names = device.names();
      for (const name of names) if (BY_ID.test(name)) move(name, nameAside(before, name));
      const aside = nameAside(now, '');
      for (const name of names) if (name.startsWith(aside)) move(name, name.slice(aside.length));
    },
  };
}

export type ServerRecords = ReturnType<typeof createServerRecords>;

/** Without the scheme: a server that goes over to https stays the same. */
export function hostOf(address: string): string {
  try {
    return new URL(address).host;
  } catch {
    return '';
  }
}

/** Stands among the records of each server where this person has signed in. */
function homeOf(userId: string): string {
  return `qel_home_${userId}`;
}

/** No id can imitate it: what is kept by an id begins otherwise. */
function nameAside(host: string, name: string): string {
  return `qel_of_${host}/${name}`;
}
