import type { Size } from './crop';

/** A picture names its size at its start, behind the small copy that cameras put there. */
const HEADER_BYTES = 256 * 1024;

/** The size of a picture, upright. Nothing is unpacked for it, and of most files only the start is read. */
export async function measurePicture(file: Blob): Promise<Size | null> {
  return (await measure(file.slice(0, HEADER_BYTES, file.type))) ?? measure(file);
}

async function measure(file: Blob): Promise<Size | null> {
  const address = URL.createObjectURL(file);
  const size = await measureAddress(address);
  URL.revokeObjectURL(address);
  return size;
}

/** The same for a picture with an address. It stays loaded for a moment, and shows at once. */
export async function measureAddress(address: string): Promise<Size | null> {
  try {
    const picture = new Image();
    await new Promise((resolve, reject) => {
      picture.onload = resolve;
      picture.onerror = reject;
      picture.src = address;
    });
    return { width: picture.naturalWidth, height: picture.naturalHeight };
  } catch {
    return null;
  }
}
