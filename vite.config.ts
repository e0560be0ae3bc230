import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { buildConstants } from './scripts/buildConstants.mjs';
import { compressPage } from './scripts/compressPage.mjs';

const serverPort = process.env.QEL_PORT ?? '3000';
const server = `http://localhost:${serverPort}`;

/** The shells (Android, desktop) have no server of their own: a build for them names one here. */
const defaultServer = process.env.QEL_DEFAULT_SERVER;

/** On a slow machine `npm start` would greet its user with a profile of the bundler. */
const checks = { bundlerTimings: false };

export default defineConfig({
  // A shell reads its files from the device: compressed copies would only double its size.
  plugins: [react(), !defaultServer && compressPage()],
  define: buildConstants(defaultServer),
  // The relay that calls fall back on: QEL_RELAY_HOST, QEL_RELAY_USER and QEL_RELAY_CREDENTIAL.
  envPrefix: ['VITE_', 'QEL_RELAY_'],
  // The noise suppression is one large file that loads by itself, after everything else.
  build: {
    target: 'es2022',
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 5000,
    rolldownOptions: {
      checks,
      // What the first screen needs comes as one file: thirty small ones cost more than their bytes.
      output: {
        codeSplitting: { groups: [{ name: 'start', tags: ['$initial'], includeDependenciesRecursively: false }] },
      },
    },
  },
  worker: { rolldownOptions: { checks } },
  // Found late and bundled then, the model's runtime would reload the page at the first cut of a sticker.
  optimizeDeps: { exclude: ['onnxruntime-web'] },
  server: {
    port: 5173,
    proxy: {
      '/api': server,
      '/uploads': server,
      '^/[^/]+\\.(apk|exe|zip)$': server,
      '/socket.io': { target: server, ws: true },
    },
  },
});
