import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { chromiumArguments, chromiumPath, withoutInternet } from './scripts/chromium.ts';
import { drawLabelOnServer, servePrintFonts } from './scripts/labels-in-tests.ts';
import { keepModules } from './scripts/modules-in-tests.ts';
import { startCompiledThreads } from './scripts/threads-in-tests.ts';

const executablePath = chromiumPath();

export default defineConfig({
  test: {
    // Several tests start a real server, which takes its time on a busy machine.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    // As long as scripts/patient-waits.ts lets the other waits last.
    expect: { poll: { timeout: 30_000 } },
    // Read from here alone. A busy machine takes its time to start a browser, too.
    browser: { connectTimeout: 180_000 },
    projects: [
      {
        extends: true,
        plugins: [startCompiledThreads],
        test: {
          name: 'rules',
          globalSetup: './scripts/threads-in-tests.ts',
          setupFiles: ['./scripts/test-values.ts', './scripts/patient-waits.ts'],
          include: ['{client,server,contract,hosts,scripts}/**/*.test.ts'],
          exclude: ['**/*.page.test.ts', 'node_modules/**'],
          environment: 'node',
        },
      },
      {
        extends: true,
        plugins: [servePrintFonts, keepModules],
        // what a page sees of the environment
        envPrefix: 'SEED',
        // found while a test runs, a package would reload its page
        optimizeDeps: {
          include: [
            '@maskito/core',
            '@maskito/kit',
            '@noble/curves/ed25519.js',
            '@zxing/library/es2015/index.js',
            'jsbarcode',
            'zxing-wasm/reader',
          ],
        },
        test: {
          name: 'page',
          setupFiles: [
            './client/core/fresh-device-under-test.ts',
            './scripts/test-values.ts',
            './scripts/patient-waits.ts',
          ],
          include: ['client/**/*.page.test.ts', 'hosts/**/*.page.test.ts'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: {
                args: [...chromiumArguments, withoutInternet],
                ...(executablePath ? { executablePath } : {}),
              },
            }),
            commands: { drawLabelOnServer },
            instances: [{ browser: 'chromium' }],
          },
        },
      },
    ],
  },
});
