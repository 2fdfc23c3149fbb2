import { belongsTo, blankTexts, importedPath } from '../../kit/codeText';

/** Source files by their path, comments blanked. */
export type Sources = ReadonlyMap<string, string>;

/** A self-check of the run table, with every file of the runs that it imports, however indirectly. */
export interface Gate {
  path: string;
  files: string[];
}

export function listGates(runs: Sources): Gate[] {
  const table = 'main/runs/runTable.ts';
  const filesAt = (path: string) => [...runs.keys()].filter((file) => belongsTo(file, path));
  const rows = (runs.get(table) ?? '').matchAll(/\bcheck\(\s*'\w+',\s*\(\) =>\s*import\('([^']+)'\)/g);
  return [...rows].map(([, specifier = '']) => {
    const path = importedPath(table, specifier);
    const files = new Set(filesAt(path));
    for (const file of files) {
      for (const [, imported = ''] of (runs.get(file) ?? '').matchAll(/from '(\.[^']*)'/g)) {
        for (const helper of filesAt(importedPath(file, imported))) files.add(helper);
      }
    }
    return { path, files: [...files] };
  });
}

const calls =
  (...names: string[]) =>
  (code: string): boolean =>
    new RegExp(`(?<!function )\\b(${names.join('|')})\\(`).test(blankTexts(code));

const readsFiles = calls('readFile(Sync)?', 'readdir(Sync)?', 'glob(Sync)?', 'createReadStream');
const SOURCE_PATH = /['"`](\S*\/)?src(\/[^\s'"`]*)?['"`]/;

/** Logs, exports and other files may be read freely: only the way into `src` is the kit's. */
export const readsSourceItself = (code: string): boolean =>
  (readsFiles(code) && SOURCE_PATH.test(code)) || /\.tsx?\?raw'/.test(code);

export const stripsCommentsItself = (code: string): boolean =>
  /\b(function|const) stripComments\b|\.replace(All)?\(\s*\/\\\/\\\*|\.startsWith\(\s*['"`]\/\*/.test(code);

/** The first leaves a comment behind code in place; the second eats an address, and the code after it. */
const DEFECTIVE_STRIPPERS = [String.raw`/^\s*\/\/.*$/gm`, String.raw`/\/\/.*$/gm`];

export const holdsDefectiveStripper = (code: string): boolean =>
  DEFECTIVE_STRIPPERS.some((spelling) => code.includes(spelling));

export const walksEveryFile = calls('listAllSourceFiles');
export const walksProgramFiles = calls('listSourceFiles');
export const readsProviderState = calls('usableIngestProviders', 'isProviderConfigured', 'resolveApiKey');
export const neutralises = calls('neutraliseProviderEnv', 'withNeutralProviderEnv');

const OPENER = /(?:\b(?:const|let) (\w+) =\s*)?\b(?:neutraliseProviderEnv|establishGateModelTiers|setVariables)\(/g;

/** The lines that change the environment and drop the step that puts it back, or never call it. */
export function unrestoredLines(source: string): number[] {
  const code = blankTexts(source);
  const openers = [...code.matchAll(OPENER)];
  return openers
    .filter(({ 1: restore, index }, place) => {
      if (!restore) return true;
      // A later step of the same name is another one: its call restores nothing of this.
      const namesake = openers.slice(place + 1).find((later) => later[1] === restore);
      return !new RegExp(`\\b${restore}\\(|\\.finally\\(${restore}\\)`).test(code.slice(index, namesake?.index));
    })
    .map(({ index }) => code.slice(0, index).split('\n').length);
}
