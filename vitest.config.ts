import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    // Enough for a machine that has other things to do.
    testTimeout: 60_000,
    expect: { poll: { timeout: 10_000 } },
    hookTimeout: 60_000,
    // They begin in the order of their names, so that what takes longest doesn't come last.
    projects: [
      {
        extends: true,
        // To load it takes longer than most of its tests, and it keeps nothing that would disturb the next ones.
        test: {
          name: 'server',
          include: ['server/**/*.test.ts'],
          isolate: false,
          setupFiles: process.platform === 'win32' ? 'server/testing/open-files.ts' : [],
        },
      },
      {
        extends: true,
        // Quicker than processes, which the server's native modules want.
        test: { name: 'src', include: ['{src,tools}/**/*.test.{ts,tsx}'], pool: 'threads' },
      },
    ],
  },
})
