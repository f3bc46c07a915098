import { mkdirSync, rmSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { defineConfig } from '@playwright/test'
import { launchOptions } from './e2e/browser'
import { port, runFolder } from './e2e/run-folder'

// Each worker reads this as well.
if (!process.env.TEST_WORKER_INDEX) rmSync(runFolder, { recursive: true, force: true })
mkdirSync(runFolder, { recursive: true })

export default defineConfig({
  testDir: 'e2e',
  outputDir: 'test-results/e2e',
  fullyParallel: true,
  // The server and the recognition of photos need room beside the browsers.
  workers: Number(process.env.WORKERS) || Math.min(Math.max(Math.ceil(availableParallelism() * 0.75), 2), 6),
  // A road that passes only then is named at the end of `npm test`, and wants mending.
  retries: process.env.CI ? 1 : 0,
  // Enough for a machine that has other things to do.
  timeout: 120_000,
  expect: { timeout: 20_000 },
  use: {
    baseURL: `http://127.0.0.1:${port}`,
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 2,
    hasTouch: true,
    isMobile: true,
    locale: 'en-US',
    actionTimeout: 20_000,
    // It costs a fifth of the time. `--trace=on` records one at once.
    trace: 'on-first-retry',
    launchOptions: launchOptions(),
  },
  projects: [
    { name: 'e2e', testMatch: '**/*.spec.ts' },
    { name: 'screens', testMatch: '**/*.screens.ts' },
    // A trace takes pictures all the time, which is work that the figures would count.
    { name: 'bench', testMatch: '**/*.bench.ts', use: { trace: 'off' } },
  ],
  webServer: {
    command: 'node --import tsx server/main.ts',
    url: `http://127.0.0.1:${port}/`,
    reuseExistingServer: false,
    stdout: 'ignore',
    env: {
      PORT: String(port),
      DATA_DIR: join(runFolder, 'data'),
      TEST_SWITCHES: '1',
      // So that somebody sees it also when answers come late.
      REVIEW_SECONDS: process.env.TEST_DELAY ? '15' : '5',
    },
  },
})
