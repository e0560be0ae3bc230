/**
 * Types `browser.mjs` for TypeScript; without a browser, the path is undefined.
 */
export function findBrowser(): string | undefined;
export const FAKE_DEVICES: string[];
export function launchOptions(...flags: string[]): { executablePath: string | undefined; args: string[] };
