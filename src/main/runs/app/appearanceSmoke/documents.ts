/*
 * Holds the shipped Markdown pages to the constants and the package version that the application
 * uses. checkDocuments is the way in: it checks the guide and the Windows page itself, then hands
 * the recorder to the checks of the version and of the retest sheet. Paths are relative, so the
 * run has to start in the folder that holds the pages. A page that isn't there reads as empty
 * text, which fails the conditions that ask for words or a length instead of throwing.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { TEXT_SCALES, THEMES } from '../../../../shared/app/appearance';
import { APP_VERSION } from '../../../../shared/app/appVersion';
import { capitalise } from '../../../../shared/common/capitalise';
import { pairs, type Recorder } from '../../kit/selfCheck';
import { allHold } from './conditions';

/** The documents that go out with the application are held to what it does. */

const read = (name: string): string => (existsSync(name) ? readFileSync(name, 'utf8') : '');

/**
 * The installers are the endings of the file names that each page must contain; the profile is the
 * folder that its backup step has to name. The dots in the Windows pattern match any one
 * character, so either kind of slash fits.
 */
const INSTALL_PAGES = [
  { page: 'INSTALL-windows.md', installers: ['x64.exe'], profile: /AppData.Roaming.taleweft/i },
  { page: 'INSTALL-macos.md', installers: ['arm64.dmg', 'x64.dmg'], profile: /Library\/Application Support\/taleweft/ },
  { page: 'INSTALL-linux.md', installers: ['amd64.deb', 'x86_64.AppImage'], profile: /\.config\/taleweft/ },
];

/** The text from one heading up to a later one; empty when one is missing or they stand the other way round. */
function between(text: string, first: string, second: string): string {
  const [from, to] = [text.indexOf(first), text.indexOf(second)];
  // indexOf gives -1 for a missing heading: a missing first fails the first test, and a missing
  // second can't be greater than from.
  return from >= 0 && to > from ? text.slice(from, to) : '';
}

/** A backup that is asked for after the installation comes too late. */
function backupStepOk(page: string, folder: RegExp): boolean {
  // The step ends at the first heading that starts with '## 3.', while the last condition also
  // wants '## 3. Installing' to follow, so the copy is asked for before the installation.
  const step = between(page, '## 2b.', '## 3.');
  return (
    /back up your work first/i.test(step) && folder.test(step) && between(page, '## 2b.', '## 3. Installing') !== ''
  );
}

function checkVersion({ ok }: Recorder): void {
  const version = /"version":\s*"([^"]+)"/.exec(read('package.json'))?.[1] ?? '';
  const fileName = (ending: string): string => `Taleweft-${version}-${ending}`;
  const unnamed = INSTALL_PAGES.flatMap(({ page, installers }) =>
    installers.map(fileName).flatMap((name) => (read(page).includes(name) ? [] : [`${page}:${name}`])),
  );
  // A fresh checkout has built no installer. Where one was built, it has to be this version's.
  const deb = fileName(`${process.arch === 'x64' ? 'amd64' : process.arch}.deb`);
  // On x64 the package is looked for as amd64, on other machines under the name Node gives, such
  // as arm64. Without a dist folder nothing counts as stale.
  const isStale = existsSync('dist') && !existsSync(join('dist', deb));
  const neverBuilt = ` — INSTALL-linux.md names "${deb}" but it was never built. Bumping the text without building makes a true document false.`;
  ok(
    `67. the install pages name the installers of the shipped version (${version || 'unread'})`,
    version !== '' && unnamed.length === 0 && !isStale,
    pairs({ version, unnamed, isStale }) + (isStale && unnamed.length === 0 ? neverBuilt : ''),
  );
  ok(
    `130. the version that the application reports (${APP_VERSION}) is the shipped one (${version || 'unread'})`,
    version === APP_VERSION,
    'bump src/shared/app/appVersion to match. Every support report, bundle manifest and the status bar quote this number.',
  );
}

function checkRetestSheet(recorder: Recorder): void {
  const sheet = read('RETEST.md');
  const first = between(sheet, '## Check 1', '## Check 2');
  allHold(recorder, '69. the retest sheet begins with the icon-only controls at the largest text size', {
    'it is a whole sheet': sheet.length > 1500,
    'the first check is about icons': /icon|glyph/i.test(first),
    'it names the largest step': first.includes(String(Math.max(...TEXT_SCALES))),
  });
  // Without the heading indexOf gives -1, which Math.max turns into an empty opener, not into the
  // sheet less its last character.
  const opener = sheet.slice(0, Math.max(0, sheet.indexOf('## What changed')));
  // The claim is the leftmost number word within 40 characters of 'have been built', with no full
  // stop between: 'three of the four have been built' yields 'three' and fails.
  const claim = /\b(all four|one|two|three|four)\b[^.]{0,40}have been built/i.exec(opener)?.[1];
  allHold(recorder, '109. the opener of the retest sheet agrees with its checks of the 4 things that were asked for', {
    'it has an opener': opener.length > 200,
    'that claims all four': claim?.toLowerCase() === 'all four',
    'it has a check for each, and two more': sheet.match(/^## Check \d/gm)?.length === 6,
  });
}

export function checkDocuments(recorder: Recorder): void {
  const guide = read('GUIDE.md');
  const named = [...TEXT_SCALES.map((step) => `${step}%`), ...THEMES.map(capitalise), 'Text size', 'Appearance'];
  allHold(recorder, `65. the guide names all ${TEXT_SCALES.length} text sizes and both themes, as Settings does`, {
    'it is a whole guide': guide.length > 4000,
    ...Object.fromEntries(named.map((words) => [`it says "${words}"`, guide.includes(words)])),
  });
  const windows = read('INSTALL-windows.md');
  allHold(recorder, '66. the Windows page has an old build removed first', {
    'it is a whole page': windows.length > 2000,
    'it says so, and where': /uninstall it first/i.test(windows) && /Installed apps/i.test(windows),
    'it gives no other advice': !/over the top/i.test(windows),
  });
  checkVersion(recorder);
  allHold(
    recorder,
    '68. each install page asks for a copy of its system’s profile folder before the installation',
    Object.fromEntries(INSTALL_PAGES.map(({ page, profile }) => [page, backupStepOk(read(page), profile)])),
  );
  checkRetestSheet(recorder);
  const claiming = ['GUIDE.md', 'INSTALL.md', ...INSTALL_PAGES.map(({ page }) => page), 'RETEST.md'].filter((page) =>
    /the tester (has )?(re-?)?tested|verified by the tester/i.test(read(page)),
  );
  recorder.ok('70. no page claims that the retest has taken place', claiming.length === 0, claiming);
}
