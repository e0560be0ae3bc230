/** What arrives for each file; every later message on its port is bytes to append, or null for the end. */
export interface DiskFileOrder {
  file: FileSystemFileHandle;
  port: MessagePort;
}

interface SyncAccessHandle {
  write(bytes: ArrayBuffer, options: { at: number }): number;
  close(): void;
}

/** Each message is answered with whether it was carried out. */
self.onmessage = async ({ data }: MessageEvent<DiskFileOrder>) => {
  const { file, port } = data;
  const attempt = async (work: () => unknown) => {
    try {
      await work();
      port.postMessage(true);
    } catch {
      port.postMessage(false);
    }
  };

  await attempt(async () => {
    const opened = file as FileSystemFileHandle & { createSyncAccessHandle(): Promise<SyncAccessHandle> };
    const handle = await opened.createSyncAccessHandle();
    let end = 0;
    port.onmessage = ({ data: bytes }: MessageEvent<ArrayBuffer | null>) =>
      attempt(() => {
        if (!bytes) return handle.close();
        try {
          // A full storage may throw, or just write less than it was given.
          if (handle.write(bytes, { at: end }) !== bytes.byteLength) throw new Error('The storage is full');
          end += bytes.byteLength;
        } catch (error) {
          // No end follows a failure, and an open file can't be removed.
          handle.close();
          throw error;
        }
      });
  });
};
