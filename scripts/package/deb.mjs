import { execFileSync } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { root } from '../setup.mjs';
import { copyProgram, loadedPackages, manifest } from './program.mjs';

const HOME = 'opt/taleweft';
const DOCUMENTS = [
  'GUIDE.md',
  'INSTALL.md',
  'INSTALL-linux.md',
  'INSTALL-macos.md',
  'INSTALL-windows.md',
  'docs/INGESTING-A-PDF.md',
];
const DOCUMENTS_HOME = 'usr/share/doc/taleweft';
/** Where a Debian system keeps the texts of the licenses that some packages only name. */
const SYSTEM_LICENSES = { 'Apache-2.0': 'Apache-2.0', 'LGPL-3.0-or-later': 'LGPL-3' };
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

/** The license of a package that the program loads: its own file, or the system's copy. */
function licenseOf({ path, license }) {
  const own = readdirSync(join(root, path)).filter((name) => /^(licen[cs]e|copying|notice)/i.test(name));
  if (own.length > 0) return own.map((name) => `/${HOME}/${path}/${name}`);
  if (SYSTEM_LICENSES[license]) return [`/usr/share/common-licenses/${SYSTEM_LICENSES[license]}`];
  throw new Error(`${path} comes without the text of its license, ${license}, and that has to go with it.`);
}

function writeCopyright(tree) {
  const parts = [
    ['Node.js', `/${HOME}/node/LICENSE`],
    ["The window's scripts", `/${HOME}/out/renderer/LICENSES.md`],
    ["The window's styles and typefaces", `/${HOME}/licenses/`],
    ...loadedPackages().map((each) => [
      `${each.path.replace(/^.*node_modules\//, '')} ${each.version} (${each.license})`,
      ...licenseOf(each),
    ]),
  ];
  const lines = parts.map(([name, ...places]) => [name, ...places.map((place) => `  ${place}`), ''].join('\n'));
  const about = 'Taleweft itself comes without a license. What it brings along has these:\n';
  writeFileSync(join(tree, DOCUMENTS_HOME, 'copyright'), [about, ...lines].join('\n'));
}

function writeChangelog(tree) {
  const text = readFileSync(join(root, 'release/changelog'), 'utf8');
  if (!text.startsWith(`${manifest.name} (${manifest.version.replace('-', '~')}) `)) {
    throw new Error(`release/changelog has to begin with what is new in ${manifest.version}.`);
  }
  writeFileSync(join(tree, DOCUMENTS_HOME, 'changelog.gz'), gzipSync(text, { level: 9 }));
}

function layOut(tree) {
  const place = (source, target) => cpSync(join(root, source), join(tree, target));
  copyProgram(join(tree, HOME));
  place('scripts/package/taleweft', 'usr/bin/taleweft');
  place('scripts/package/taleweft.desktop', 'usr/share/applications/taleweft.desktop');
  place('src/renderer/icon.svg', 'usr/share/icons/hicolor/scalable/apps/taleweft.svg');
  place('troubleshooter/linux/troubleshoot-taleweft.sh', `${HOME}/troubleshoot-taleweft.sh`);
  for (const document of DOCUMENTS) place(document, `${DOCUMENTS_HOME}/${document}`);
  writeCopyright(tree);
  writeChangelog(tree);
}

/** Answers where the package lies. It holds nothing of an author's, so removing it leaves her stories alone. */
export function buildDeb(folder, compression = ['-Zxz', '-z3']) {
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
    outputOf('dpkg-deb', ['--root-owner-group', ...compression, '--build', tree, `${installer}.part`]);
    renameSync(`${installer}.part`, installer);
    return installer;
  } finally {
    rmSync(scratch, { recursive: true, force: true });
  }
}
