import { mkdirSync, rmSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import { defineConfig } from '@playwright/test'
import { launchOptions } from './e2e/browser'
import { port, runFolder } from './e2e/run-folder'

// Playwright's workers load this file too, but only the main process may delete the folder.
if (!process.env.TEST_WORKER_INDEX) rmSync(runFolder, { recursive: true, force: true })
mkdirSync(runFolder, { recursive: true })

export default defineConfig({
  testDir: 'e2e',
  outputDir: 'test-results/e2e',
  fullyParallel: true,
  // Leaves some cores to the server and its recognition of photos.
  workers: Number(process.env.WORKERS) || Math.min(Math.max(Math.ceil(availableParallelism() * 0.75), 2), 6),
  // `npm test` lists tests that pass only on the retry. They need to be fixed.
  retries: process.env.CI ? 1 : 0,
  // Generous, because the machine may be busy with other work.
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
    // Traces take a fifth of the time. `--trace=on` records them from the first run.
    trace: 'on-first-retry',
    launchOptions: launchOptions(),
  },
  projects: [
    { name: 'e2e', testMatch: '**/*.spec.ts' },
    { name: 'screens', testMatch: '**/*.screens.ts' },
    // Recording a trace takes screenshots all the time, which would distort the measurements.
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
      // How long new photos stay under review: tests have to notice it, even when responses are slow.
      REVIEW_SECONDS: process.env.TEST_DELAY ? '15' : '5',
    },
  },
})
