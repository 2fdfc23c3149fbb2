import { readdirSync, readFileSync } from 'node:fs';
import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

// The limit is for tests that hang; a busy machine may take its time.
const patience = 180_000;

/** Those that start browsers or the whole program take minutes: begun last, they would keep one core busy at the end. */
const isLong = ({ moduleId, project }: TestSpecification): boolean =>
  project.config.isolate || /\/test\/(renderer|main\/runs)\//.test(moduleId);

class LongOnesFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files);
    return [...sorted.filter(isLong), ...sorted.filter((file) => !isLong(file))];
  }
}

/** A module can only be replaced in a process that hasn't loaded it. */
const REPLACING = readdirSync('test', { recursive: true, encoding: 'utf8' })
  .map((file) => `test/${file.replaceAll('\\', '/')}`)
  .filter((file) => file.endsWith('.test.ts') && readFileSync(file, 'utf8').includes('vi.mock('));

/** Loading the program's modules and starting a browser take longer than most tests, so these files share processes. */
const sharing = (name: string, setupFiles: string[] = []) => ({
  extends: true as const,
  test: { name, include: [`test/${name}/**/*.test.ts`], exclude: REPLACING, isolate: false, setupFiles },
});

export default defineConfig({
  test: {
    silent: 'passed-only',
    testTimeout: patience,
    hookTimeout: patience,
    expect: { poll: { timeout: patience } },
    sequence: { sequencer: LongOnesFirst },
    projects: [
      {
        extends: true,
        test: { name: 'alone', include: ['test/!(main|renderer|shared)/**/*.test.{ts,tsx}', ...REPLACING] },
      },
      sharing('main', ['test/main/sharedProcess.ts']),
      sharing('renderer', ['test/main/sharedProcess.ts']),
      sharing('shared'),
    ],
  },
});
