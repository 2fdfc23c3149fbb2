// Checks types, style, promises and what nobody uses, all at once.
import { npm, npmOptions, runTogether } from './setup.mjs';

const CHECKS = {
  'lint:types': 'Checking types',
  'lint:style': 'Biome',
  'lint:promises': 'oxlint',
  'lint:unused': 'knip',
};

await runTogether(
  Object.entries(CHECKS).map(([script, why]) => {
    return { program: npm, args: ['run', '--silent', script], why, options: npmOptions };
  }),
);
