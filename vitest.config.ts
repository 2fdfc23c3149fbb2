import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

// The limit is for tests that hang; a busy machine may take its time.
const patience = 180_000;

/** Those that start browsers or the whole program take minutes: begun last, they would keep one core busy at the end. */
const LONG = /\/test\/(renderer|window|scripts|main\/runs)\//;

class LongOnesFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files);
    const isLong = ({ moduleId }: TestSpecification) => LONG.test(moduleId);
    return [...sorted.filter(isLong), ...sorted.filter((file) => !isLong(file))];
  }
}

export default defineConfig({
  test: {
    silent: 'passed-only',
    testTimeout: patience,
    hookTimeout: patience,
    expect: { poll: { timeout: patience } },
    sequence: { sequencer: LongOnesFirst },
    projects: [
      // Rules are pure: their tests can't disturb each other, and a process for each would cost more than they do.
      { extends: true, test: { name: 'shared', include: ['test/shared/**/*.test.ts'], isolate: false } },
      { extends: true, test: { name: 'all else', include: ['test/!(shared)/**/*.test.{ts,tsx}'] } },
    ],
  },
});
