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
        if (bytes) end += handle.write(bytes, { at: end });
        else handle.close();
      });
  });
};
