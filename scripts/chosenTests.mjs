// Finds what `npm test -- <word> …` means: test files by their paths, self-checks by their variables and modules.
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { root } from './setup.mjs';

export const SELF_CHECKS = 'test/main/runs/selfChecks.test.ts';

const listTestFiles = () =>
  readdirSync(join(root, 'test'), { recursive: true })
    .filter((file) => /\.test\.tsx?$/.test(file))
    .map((file) => `test/${file.replaceAll('\\', '/')}`);

/** Each as the table of runs has it: `check('KELMO_LOC_SMOKE', () => import('./records/locationSmoke'))`. */
function listSelfChecks() {
  const table = readFileSync(join(root, 'src/main/runs/runTable.ts'), 'utf8');
  const rows = table.matchAll(/\bcheck\(\s*'(KELMO_\w+)',\s*\(\) => import\('\.\/([^']+)'\)/g);
  return Array.from(rows, ([, variable, module]) => ({ variable, module }));
}

function namesFile(word, file) {
  const path = word.replace(/:\d+$/, '');
  return file.toLowerCase().includes(path.toLowerCase()) || join(root, file).startsWith(resolve(root, path));
}

/** `readySignal` finds KELMO_READY_SIGNAL_SMOKE, and `location` finds KELMO_LOC_SMOKE in `records/locationSmoke`. */
function namesSelfCheck(word, { variable, module }) {
  const plain = (name) => name.toLowerCase().replaceAll('_', '');
  return [variable, module].some((name) => plain(name).includes(plain(word)));
}

/** All of them without a word. `unknown` are the words that name nothing. */
export function chooseTests(words) {
  const [testFiles, selfChecks] = [listTestFiles(), listSelfChecks()];
  const isNamed = (names) => (one) => words.length === 0 || words.some((word) => names(word, one));
  const files = testFiles.filter(isNamed(namesFile));
  const chosen = files.includes(SELF_CHECKS) ? selfChecks : selfChecks.filter(isNamed(namesSelfCheck));
  return {
    files: chosen.length > 0 ? [...new Set([...files, SELF_CHECKS])] : files,
    selfChecks: chosen.map(({ variable }) => variable),
    unknown: words.filter(
      (word) =>
        !testFiles.some((file) => namesFile(word, file)) && !selfChecks.some((check) => namesSelfCheck(word, check)),
    ),
  };
}

const IMPORTED = /^(?:import|export|\}) [^;]*?'(\.[^']+)';$|^import '(\.[^']+)';$/gm;
const FORMS = ['', '.ts', '.tsx', '/index.ts', '/index.tsx'];

/** Whether one of the files, or a module that it imports, names a part of the build. */
export function needBuild(files) {
  const modules = new Set(files.map((file) => join(root, file)));
  // A set hands out what is added to it meanwhile.
  for (const path of modules) {
    const text = readFileSync(path, 'utf8');
    if (/\bout\/(main|preload|renderer|probe)\b/.test(text)) return true;
    for (const [, from, bare] of text.matchAll(IMPORTED)) {
      const imported = resolve(dirname(path), from ?? bare);
      const found = FORMS.map((form) => imported + form).find((one) => existsSync(one) && statSync(one).isFile());
      if (found) modules.add(found);
    }
  }
  return false;
}
