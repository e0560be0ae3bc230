import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { FAKE_DEVICES, launchOptions } from './scripts/browser.mjs';
import { buildConstants } from './scripts/buildConstants.mjs';

/** The default of one second is too short for a busy machine. Only a failing test waits this long. */
const expect = { poll: { timeout: 15_000 } };

export default defineConfig({
  test: {
    // One kind after the other: journeys measure time as people feel it and want the machine for themselves.
    projects: [
      {
        define: buildConstants(),
        test: {
          name: 'logic',
          sequence: { groupOrder: 0 },
          environment: 'node',
          include: ['{protocol,src,server}/**/*.test.{ts,tsx}'],
          exclude: ['**/*.browser.test.*', '**/node_modules/**'],
          // Files of many megabytes and slow passwords, on a machine that has other work too.
          testTimeout: 20_000,
          expect,
        },
      },
      {
        define: buildConstants(),
        plugins: [react()],
        optimizeDeps: { include: ['lottie-web/build/player/lottie_light'], exclude: ['onnxruntime-web'] },
        test: {
          name: 'browser',
          sequence: { groupOrder: 1 },
          include: ['{protocol,src}/**/*.browser.test.{ts,tsx}'],
          testTimeout: 60_000,
          expect,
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
          name: 'journeys',
          sequence: { groupOrder: 2 },
          environment: 'node',
          include: ['e2e/**/*.test.ts'],
          testTimeout: 120_000,
          hookTimeout: 60_000,
          expect,
          maxWorkers: 4,
        },
      },
    ],
  },
});
