/** The bare platform's time for the derivation that a sign-in cannot do without. */
export async function deriving(password: string, salt: string, rounds: number): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < rounds; round += 1) {
    const started = performance.now();
    const base = await crypto.subtle.importKey('raw', new TextEncoder().encode(password), 'PBKDF2', false, [
      'deriveKey',
    ]);
    // The key is thrown away; its 600,000 iterations are what is being timed.
    await crypto.subtle.deriveKey(
      { name: 'PBKDF2', hash: 'SHA-256', salt: new TextEncoder().encode(salt), iterations: 600_000 },
      base,
      { name: 'AES-GCM', length: 256 },
      false,
      ['encrypt'],
    );
    times.push(performance.now() - started);
  }
  // The best round, since it is added to another best time and compared with the best sign-in.
  return Math.min(...times);
}
