/**
 * Types `buildConstants.mjs` for TypeScript: each value is JSON text.
 */
export function buildConstants(defaultServer?: string): Record<string, string>;
