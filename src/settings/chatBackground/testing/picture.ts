const ONE_PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==';

/** A real PNG, padded to a size that tells it apart from others. */
export function picture(size: number): File {
  const bytes = new Uint8Array(size);
  bytes.set(Uint8Array.from(atob(ONE_PIXEL), (sign) => sign.charCodeAt(0)));
  return new File([bytes], 'wall.png', { type: 'image/png' });
}
