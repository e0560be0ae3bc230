/*
 * Types `compressPage.mjs` for TypeScript, as a plugin for Vite.
 */
import type { Plugin } from 'vite';

export function compressPage(): Plugin;
