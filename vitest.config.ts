import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    // Generous, because the machine may be busy with other work.
    testTimeout: 60_000,
    expect: { poll: { timeout: 10_000 } },
    hookTimeout: 60_000,
    // Vitest starts the projects in alphabetical order, so the slower one comes first.
    projects: [
      {
        extends: true,
        // Without isolation, the server's modules are loaded only once, which takes longer than most tests.
        // They keep no state that could affect other tests.
        test: {
          name: 'server',
          include: ['server/**/*.test.ts'],
          isolate: false,
          setupFiles: process.platform === 'win32' ? 'server/testing/open-files.ts' : [],
        },
      },
      {
        extends: true,
        // Threads start faster than processes, but the server's native modules don't support them.
        test: { name: 'src', include: ['{src,tools}/**/*.test.{ts,tsx}'], pool: 'threads' },
      },
    ],
  },
})
