import { createDiskFile, createNoSpaceError, type DiskFile } from './diskFile';

const onDisk = new WeakMap<Blob, DiskFile>();

/** Otherwise its space is free when the page ends. */
export function releaseDecryptedFile(file: Blob): void {
  onDisk.get(file)?.remove();
  onDisk.delete(file);
}

/** Collects the readable bytes of a file of any size without holding them in the page. */
export class OpenedFile {
  size = 0;
  /** The beginning: most files end with it, and for those a Blob is the quickest. */
  private readonly pieces: Blob[] = [];
  private disk: DiskFile | null | undefined;

  /** Takes over the buffer. Each call must wait for the one before. */
  async append(bytes: ArrayBuffer): Promise<void> {
    this.size += bytes.byteLength;
    if (this.pieces.length > 0 && this.disk === undefined) this.disk = await createDiskFile();
    if (this.disk) await this.disk.write(bytes);
    else this.pieces.push(new Blob([bytes]));
  }

  async finish(type: string): Promise<Blob> {
    const rest = this.disk ? [await this.disk.close()] : [];
    const file = new Blob([...this.pieces, ...rest], { type });
    if (file.size !== this.size) throw createNoSpaceError();
    if (this.disk) onDisk.set(file, this.disk);
    else if (this.pieces.length > 1) await requireReadable(file);
    return file;
  }

  discard(): void {
    this.disk?.remove();
  }
}

/** A browser that runs out of room for Blobs says so only when they are read. */
async function requireReadable(file: Blob): Promise<void> {
  await file
    .slice(-1)
    .arrayBuffer()
    .catch(() => {
      throw createNoSpaceError();
    });
}
