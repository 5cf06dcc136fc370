import { availableParallelism } from 'node:os';
import { defineConfig } from '@playwright/test';
import { chromiumArguments, chromiumPath } from './scripts/chromium.ts';

const executablePath = chromiumPath();

export default defineConfig({
  testDir: 'journeys',
  globalSetup: './journeys/built-shop.ts',
  fullyParallel: true,
  // A journey waits as much as it works, so a small computer has room for four. Each worker has ports of its own, which
  // do for ten.
  workers: Math.min(10, Math.max(4, availableParallelism() - 1)),
  // Each journey waits for what it expects to see, on a busy machine too: only what never comes ends it.
  timeout: 300_000,
  expect: { timeout: 60_000 },
  reporter: [['list']],
  use: {
    browserName: 'chromium',
    locale: 'zh-CN',
    timezoneId: 'America/Argentina/Buenos_Aires',
    serviceWorkers: 'block',
    launchOptions: { args: chromiumArguments, ...(executablePath ? { executablePath } : {}) },
  },
});
