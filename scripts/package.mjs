// Builds the installer for this system into dist/.
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { buildDeb } from './package/deb.mjs';
import { build, installPackages, root } from './setup.mjs';

const hasProgram = (name) => !spawnSync(name, ['--version']).error;

if (process.platform !== 'linux' || !hasProgram('dpkg-shlibdeps')) {
  console.error(
    'An installer can be built only on Debian, Ubuntu and their kin, with the package dpkg-dev. Elsewhere, start Taleweft from the source with "npm start".',
  );
  process.exit(1);
}
installPackages();
await build();
console.log(`Built ${buildDeb(join(root, 'dist'))}`);
