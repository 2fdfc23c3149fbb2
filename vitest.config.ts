import { defineConfig } from 'vitest/config';

// The limit is for tests that hang; a busy machine may take its time.
const patience = 180_000;

export default defineConfig({
  test: {
    include: ['test/**/*.test.{ts,tsx}'],
    silent: 'passed-only',
    testTimeout: patience,
    hookTimeout: patience,
    expect: { poll: { timeout: patience } },
  },
});
