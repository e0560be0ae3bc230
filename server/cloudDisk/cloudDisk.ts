import type { Server } from '../base/context';
import { findLocalFile, findMovedFile, migrateCloudFiles } from './cloudFiles';
import { Disk } from './Disk';
import { developerRoutes } from './developerRoutes';
import { LocalCopies } from './LocalCopies';
import { Mover } from './Mover';
import { OAuth } from './OAuth';
import { Provider } from './provider';
import { sendMovedFile } from './reading';
import { signIn } from './signIn';

const RETRY_CHECK_MS = 60_000;
const RENEWAL_CHECK_MS = 60 * 60_000;

/** Keeps ordinary attachments on a cloud disk. They arrive encrypted, so the provider sees no more than we do. */
export function cloudDisk(server: Server): void {
  const { http } = server;
  migrateCloudFiles(server);
  const provider = new Provider();
  const disk = new Disk(server, provider);
  const oauth = new OAuth(server, provider);
  const localCopies = new LocalCopies(server);
  const mover = new Mover(server, disk, localCopies);

  developerRoutes(server, { disk, mover });
  signIn(server, { disk, oauth, mover });

  server.coldStorage = {
    offer(name) {
      const { enabled, token, minSizeBytes } = disk.settings;
      const file = enabled && token && !findMovedFile(server, name) && findLocalFile(server, name);
      if (file && file.size >= minSizeBytes) mover.enqueue([file]);
    },
    fileRemoved: () => mover.wake(),
    send(name, request, reply) {
      const moved = findMovedFile(server, name);
      if (!moved) localCopies.keepFor(reply.raw, name);
      return moved && sendMovedFile(disk, moved, request, reply);
    },
  };

  const timers = [
    setInterval(() => mover.wake(), RETRY_CHECK_MS).unref(),
    setInterval(() => oauth.renewWhenDue(), RENEWAL_CHECK_MS).unref(),
  ];
  http.addHook('onReady', async () => {
    localCopies.removeLeftovers();
    oauth.renewWhenDue();
    mover.wake();
  });
  http.addHook('onClose', async () => {
    for (const timer of timers) clearInterval(timer);
    await Promise.all([mover.close(), oauth.close().then(() => provider.close())]);
  });
}
