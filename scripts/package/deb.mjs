import { execFileSync } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { root } from '../setup.mjs';
import { copyProgram, manifest } from './program.mjs';

const HOME = 'opt/taleweft';
const DOCUMENTS = ['GUIDE.md', 'INSTALL.md', 'INSTALL-linux.md', 'docs/INGESTING-A-PDF.md'];
/** One of them shows the window. A recommendation, because a browser may also have come as a snap. */
const BROWSERS = ['chromium', 'chromium-browser', 'google-chrome-stable', 'microsoft-edge-stable', 'brave-browser'];

const outputOf = (program, args, cwd) =>
  execFileSync(program, args, { cwd, encoding: 'utf8', stdio: ['ignore', 'pipe', 'pipe'] }).trim();

/** The system's libraries that the native files ask for, each in the oldest version that will do. */
function neededLibraries(tree, scratch) {
  const files = readdirSync(join(tree, HOME), { recursive: true }).map((name) => join(tree, HOME, name));
  const native = files.filter((file) => /\.node$|\.so[.\d]*$|\/node\/node$/.test(file));
  // The tool insists on being started in a package's source.
  mkdirSync(join(scratch, 'debian'));
  writeFileSync(join(scratch, 'debian/control'), '');
  const ownLibraries = native.map((file) => `-l${dirname(file)}`);
  const line = outputOf('dpkg-shlibdeps', ['-O', '--ignore-missing-info', ...ownLibraries, ...native], scratch);
  return line.replace('shlibs:Depends=', '');
}

function maintainer() {
  const addresses = readFileSync(join(root, 'src/shared/support/makerAddresses.ts'), 'utf8');
  return `Taleweft <${/SUPPORT_TO = '(.+)'/.exec(addresses)[1]}>`;
}

function writeControl(tree, scratch, architecture) {
  const fields = {
    Package: manifest.name,
    Version: manifest.version.replace('-', '~'),
    Architecture: architecture,
    Maintainer: maintainer(),
    'Installed-Size': Number.parseInt(outputOf('du', ['-sk', tree]), 10),
    Depends: `${neededLibraries(tree, scratch)}, xdg-utils`,
    Recommends: `${BROWSERS.join(' | ')}, zenity | kdialog`,
    Suggests: 'gnome-keyring',
    Section: 'editors',
    Priority: 'optional',
    Description: `Story bible for novelists\n ${manifest.description}`,
  };
  mkdirSync(join(tree, 'DEBIAN'));
  const lines = Object.entries(fields).map(([name, value]) => `${name}: ${value}\n`);
  writeFileSync(join(tree, 'DEBIAN/control'), lines.join(''));
}

function layOut(tree) {
  const place = (source, target) => cpSync(join(root, source), join(tree, target));
  copyProgram(join(tree, HOME));
  place('scripts/package/taleweft', 'usr/bin/taleweft');
  place('scripts/package/taleweft.desktop', 'usr/share/applications/taleweft.desktop');
  place('src/renderer/icon.svg', 'usr/share/icons/hicolor/scalable/apps/taleweft.svg');
  place('troubleshooter/linux/troubleshoot-taleweft.sh', `${HOME}/troubleshoot-taleweft.sh`);
  for (const document of DOCUMENTS) place(document, `usr/share/doc/taleweft/${document}`);
}

/** Answers where the package lies. It holds nothing of an author's, so removing it leaves her stories alone. */
export function buildDeb(folder) {
  const architecture = outputOf('dpkg', ['--print-architecture']);
  const installer = join(folder, `Taleweft-${manifest.version}-${architecture}.deb`);
  const scratch = mkdtempSync(join(tmpdir(), 'taleweft-package-'));
  const tree = join(scratch, 'tree');
  try {
    layOut(tree);
    writeControl(tree, scratch, architecture);
    // Whatever the builder's own files allow, everybody reads these and only the administrator writes them.
    outputOf('chmod', ['-R', 'u=rwX,go=rX', tree]);
    mkdirSync(dirname(installer), { recursive: true });
    outputOf('dpkg-deb', ['--root-owner-group', '-Zxz', '-z3', '--build', tree, `${installer}.part`]);
    renameSync(`${installer}.part`, installer);
    return installer;
  } finally {
    rmSync(scratch, { recursive: true, force: true });
  }
}
