/** An error whose message is a sentence for the person at the screen. */
export class Failure extends Error {
  override name = 'Failure';
}

/** Bytes that the platform's cryptography accepts: never a view of shared memory. */
export type Bytes = Uint8Array<ArrayBuffer>;

/** Browsers offer cryptography only to pages that came over https or from this very device. */
const offered = globalThis.crypto?.subtle as SubtleCrypto | undefined;

/** The platform's cryptography, or a `Failure` that says how to get it. */
export function subtle(): SubtleCrypto {
  if (!offered) throw new Failure('Откройте QEL по https: иначе браузер не разрешает шифрование.');
  return offered;
}

export function randomBytes(length: number): Bytes {
  return crypto.getRandomValues(new Uint8Array(length));
}
