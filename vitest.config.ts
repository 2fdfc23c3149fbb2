import { readdirSync, readFileSync } from 'node:fs';
import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

// The limit is for tests that hang; a busy machine may take its time.
const patience = 180_000;

/** Those that start browsers or the whole program take minutes: begun last, they would keep one core busy at the end. */
const isLong = ({ moduleId, project }: TestSpecification): boolean =>
  project.config.isolate || moduleId.includes('/test/main/runs/');

class LongOnesFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files);
    return [...sorted.filter(isLong), ...sorted.filter((file) => !isLong(file))];
  }
}

/** A module can only be replaced in a process that hasn't loaded it. */
const REPLACING = readdirSync('test/main', { recursive: true, encoding: 'utf8' })
  .map((file) => `test/main/${file.replaceAll('\\', '/')}`)
  .filter((file) => file.endsWith('.test.ts') && readFileSync(file, 'utf8').includes('vi.mock('));

export default defineConfig({
  test: {
    silent: 'passed-only',
    testTimeout: patience,
    hookTimeout: patience,
    expect: { poll: { timeout: patience } },
    sequence: { sequencer: LongOnesFirst },
    projects: [
      { extends: true, test: { name: 'alone', include: ['test/!(main|shared)/**/*.test.{ts,tsx}', ...REPLACING] } },
      // Loading the program's modules takes longer than most tests, so these files share processes.
      {
        extends: true,
        test: {
          name: 'main',
          include: ['test/main/**/*.test.ts'],
          exclude: REPLACING,
          isolate: false,
          setupFiles: 'test/main/sharedProcess.ts',
        },
      },
      { extends: true, test: { name: 'shared', include: ['test/shared/**/*.test.ts'], isolate: false } },
    ],
  },
});
