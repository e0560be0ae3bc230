import { availableParallelism } from 'node:os';
import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { FAKE_DEVICES, launchOptions } from './scripts/browser.mjs';
import { buildConstants } from './scripts/buildConstants.mjs';

/** The defaults are too short for a busy machine. Only a failing test waits this long. */
const patience = { testTimeout: 120_000, hookTimeout: 120_000, expect: { poll: { timeout: 15_000 } } };

/** Clients with a real session, but no screen. */
const clients = ['e2e/session/!(page).test.ts', 'e2e/simulation/*.test.ts'];

/** Some of these files only wait for a line or a server, and leave their processor to the others. */
const maxWorkers = availableParallelism() + 2;

export default defineConfig({
  test: {
    // What has a screen comes later, and one kind after the other: it measures time as people feel it.
    projects: [
      {
        define: buildConstants(),
        // Vitest takes the projects of a group by their names: these long files come before the many short ones.
        test: { ...patience, name: 'clients', environment: 'node', maxWorkers, include: clients },
      },
      {
        define: buildConstants(),
        test: {
          ...patience,
          name: 'logic',
          environment: 'node',
          maxWorkers,
          include: ['{protocol,src,server}/**/*.test.{ts,tsx}'],
          exclude: ['**/*.browser.test.*', '**/node_modules/**'],
        },
      },
      {
        define: buildConstants(),
        plugins: [react()],
        optimizeDeps: { include: ['lottie-web/build/player/lottie_light'], exclude: ['onnxruntime-web'] },
        test: {
          ...patience,
          name: 'browser',
          sequence: { groupOrder: 1 },
          include: ['{protocol,src}/**/*.browser.test.{ts,tsx}'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            instances: [{ browser: 'chromium' }],
            provider: playwright({ launchOptions: launchOptions(...FAKE_DEVICES) }),
          },
        },
      },
      {
        define: buildConstants(),
        test: {
          ...patience,
          name: 'journeys',
          sequence: { groupOrder: 2 },
          environment: 'node',
          include: ['e2e/**/*.test.ts'],
          setupFiles: 'e2e/testing/afterFailure.ts',
          exclude: clients,
          maxWorkers: 4,
        },
      },
    ],
  },
});
