const FEW = 500;
const MANY = 50_000;

/**
 * Passwords are stretched so that guessing them is hard. Nobody guesses here, and thousands of sign-ins would take
 * hours: so this process stretches them less, but each still takes its time, in which much may happen.
 */
export function stretchPasswordsLess(): void {
  const { subtle } = globalThis.crypto;
  const deriveKey = subtle.deriveKey.bind(subtle) as (...parts: unknown[]) => Promise<CryptoKey>;
  const derive = async (scheme: Pbkdf2Params, ...parts: unknown[]) => {
    if (scheme.iterations < MANY) return deriveKey(scheme, ...parts);
    await new Promise((resolve) => setTimeout(resolve, 10 * Math.random()));
    return deriveKey({ ...scheme, iterations: FEW }, ...parts);
  };
  Object.defineProperty(subtle, 'deriveKey', { value: derive });
}
