/*
 * Reads the source tree once into a census and searches its text for habits that would let a
 * self-check pass without proving anything. The census goes through three groups of checks: how
 * gates read and search the source, whether they shield themselves from the machine's provider
 * state, and whether they put the environment back. Each search yields a list of offending files,
 * from which the declared exceptions are taken. The exceptions are checked in turn against the
 * untrimmed list, so that none outlives its cause. Several checks test the searches themselves,
 * since a search that matches nothing would look like success.
 */
import { CLOSINGS, type Closing } from '../../kit/closings';
import { belongsTo } from '../../kit/codeText';
import { stripComments } from '../../kit/gateSource';
import { type Recorder, selfCheck } from '../../kit/selfCheck';
import { findModule, hasSourceTree, listAllSourceFiles, listSourceFiles, readSource } from '../../kit/sourceText';
import { ADJUDICATED, type Excused, H2_ADJUDICATED, H4_ADJUDICATED, PAIRING_ADJUDICATED } from './excused';
import * as searches from './searches';

/** Holds the self-checks ("gates") to the rules without which a green one proves nothing. */

const OWN_MODULE = 'main/runs/app/gateHygieneSmoke';
const SOURCE_READER = 'main/runs/kit/sourceText.ts';
const COMMENT_RULE = 'main/runs/kit/gateSource.ts';
const NEUTRALISER = 'main/runs/kit/gateEnvNeutral.ts';

/**
 * `runs` is the part of `all` below `main/runs/`, and `gates` is worked out from `runs`, so all
 * three describe the same reading of the tree.
 */
interface Census {
  all: searches.Sources;
  runs: searches.Sources;
  gates: searches.Gate[];
}

function takeCensus(): Census {
  const all = new Map(listAllSourceFiles().map((file) => [file, readSource(file)]));
  const runs = new Map([...all].filter(([file]) => file.startsWith('main/runs/')));
  return { all, runs, gates: searches.listGates(runs) };
}

/** The files that a search finds, but for the home of what it looks for and the census, which quotes it. */
const found = (sources: searches.Sources, search: (code: string, file: string) => boolean, home?: string): string[] =>
  [...sources]
    .filter(([file, code]) => file !== home && !belongsTo(file, OWN_MODULE) && search(code, file))
    .map(([file]) => file);

/**
 * An exception counts only under the exact path of the file. `Object.hasOwn` keeps inherited names
 * such as `constructor` from passing as entries.
 */
function forbid({ ok }: Recorder, label: string, offenders: string[], advice: string, excused: Excused = {}): void {
  const left = offenders.filter((file) => !Object.hasOwn(excused, file));
  ok(label, left.length === 0, `${left.join(', ')}: ${advice}`);
}

/**
 * `offenders` has to be the list before exceptions are taken out. If the excused files were
 * already gone from it, every entry would look dead.
 */
function checkExcused(recorder: Recorder, label: string, excused: Excused, offenders: string[]): void {
  // An entry fails if its file no longer offends, or if its trimmed reason has fewer than 40
  // characters. An empty table passes.
  const unsound = Object.entries(excused).filter(([file, why]) => !offenders.includes(file) || why.trim().length < 40);
  const advice = `in ${OWN_MODULE}/excused.ts, remove the entry if the file keeps the rule now, or say why it can't.`;
  forbid(
    recorder,
    label,
    unsound.map(([file]) => file),
    advice,
  );
}

/**
 * Each line sets a trap for a comment stripper. The address holds `//` inside a string, and the
 * regex literal ends in `//g`, so a stripper that cuts at any `//` would lose `const kept = 1`.
 * `String.raw` keeps the backslashes that make this a regex literal.
 */
const PROBE = [
  "const address = 'https://example.org/a'; // trailing comment",
  '/* a block',
  '   spanning */ const after = 2;',
  '{/* JSX comment */}',
  '{',
  '  /** a doc comment */',
  '  survivor: ollamaOptions({ a: 1 }),',
  '}',
  String.raw`path.replace(/a\//g, ''); const kept = 1;`,
].join('\n');

/**
 * Besides what is removed and kept, the text must keep its length and its number of lines. Line
 * numbers that a search counts in stripped text would otherwise not fit the file.
 */
function checkSharedRule({ ok }: Recorder): void {
  const code = stripComments(PROBE);
  const clauses = Object.entries({
    urlKept: code.includes('https://example.org/a'),
    trailingRemoved: !code.includes('trailing comment'),
    blockRemoved: !code.includes('spanning'),
    jsxRemoved: !code.includes('JSX comment'),
    docRemoved: !code.includes('a doc comment'),
    codeSurvived: code.includes('survivor: ollamaOptions({ a: 1 })'),
    regexLiteralSurvived: code.includes('const kept = 1;'),
    linesPreserved: code.split('\n').length === PROBE.split('\n').length,
    lengthPreserved: code.length === PROBE.length,
  });
  ok(
    '5. ★★ the shared rule is the UNION and removes NO code: URL kept · trailing removed · block/JSX/doc removed · positions preserved',
    clauses.every(([, holds]) => holds),
    clauses.map(([name, holds]) => `${name}=${holds}`).join(' '),
  );
}

function checkSourceScans(recorder: Recorder, { all, runs, gates }: Census): void {
  const ownReaders = found(runs, searches.readsSourceItself, SOURCE_READER);
  forbid(
    recorder,
    '1. ★ every gate reads the source through the kit',
    ownReaders,
    'read it with readSource or findModule of runs/kit/sourceText, which blank the comments.',
    ADJUDICATED,
  );
  // This pattern is looser than the one in `listGates`. A row written in another form is counted
  // here but yields no gate, and the two numbers differ. With an empty run table both are 0, and
  // the clause that looks for this module fails.
  const rows = runs.get('main/runs/runTable.ts')?.match(/\bcheck\(/g) ?? [];
  recorder.ok(
    '2. the census actually walked the tree: it found every gate of the run table, and itself',
    gates.length === rows.length &&
      gates.every(({ files }) => files.length > 0) &&
      gates.some(({ path }) => path === OWN_MODULE),
    `gates=${gates.length} rows=${rows.length}: write each row as check('KELMO_…', () => import('./…')).`,
  );
  // Stripping a text that is already stripped must change nothing. Asking for `readSource` in it
  // as well keeps an empty answer from passing.
  const answers = [readSource(SOURCE_READER), findModule('sourceText').text];
  recorder.ok(
    '3. ★ no scan is RAW: the kit hands out the source with its comments blanked',
    answers.every((code) => code.includes('readSource') && code === stripComments(code)),
    'readSource and findModule have to pass every file through stripComments.',
  );
  const useShared =
    'readSource has blanked the comments already; for another text use stripComments of runs/kit/gateSource.';
  forbid(
    recorder,
    '3b. ★ no gate strips comments by an UNSHARED SPELLING',
    found(runs, searches.stripsCommentsItself, COMMENT_RULE),
    useShared,
  );
  forbid(
    recorder,
    '4. ★★ no DEFECTIVE comment-stripper spelling survives in the tree',
    found(all, searches.holdsDefectiveStripper),
    useShared,
  );
  checkSharedRule(recorder);

  const walked = new Set(listSourceFiles());
  // A file that calls `listAllSourceFiles` always meets its own text. One that calls
  // `listSourceFiles` does so only if that list contains it, which is why `walked` is asked.
  const seesItself = (code: string, file: string) =>
    searches.walksEveryFile(code) || (searches.walksProgramFiles(code) && walked.has(file));
  const selfCounting = found(runs, seesItself, SOURCE_READER);
  forbid(
    recorder,
    '6. ★ no gate under this plan counts a symbol whose definition it can see',
    selfCounting,
    'the search meets its own text. Call listSourceFiles, from a file or folder whose name ends in Smoke.',
    H2_ADJUDICATED,
  );
  checkExcused(
    recorder,
    '9. ★ no adjudicated entry is DEAD — every one still matches a read that exists',
    ADJUDICATED,
    ownReaders,
  );
  checkExcused(
    recorder,
    '10. ★ every H2 exemption names a gate that still exists and states why seeing itself is deliberate',
    H2_ADJUDICATED,
    selfCounting,
  );
}

/** A gate opens its scope once, around functions that stand elsewhere: so it is judged whole, with its helpers. */
function checkProviderState(recorder: Recorder, { runs, gates }: Census): void {
  const readers = found(runs, searches.readsProviderState);
  const neutralisers = found(runs, searches.neutralises, NEUTRALISER);
  // One reading file among a gate's helpers is enough to make the gate count, and one neutralising
  // file among them is enough to clear it in the next step.
  const reaching = gates.filter(({ files }) => files.some((file) => readers.includes(file)));
  const exposed = reaching
    .filter(({ files }) => !files.some((file) => neutralisers.includes(file)))
    .map(({ path }) => path);
  forbid(
    recorder,
    '11. ★★ every gate that READS the ambient provider state opens a neutralised scope, or is adjudicated',
    exposed,
    "a key in the developer's environment would decide the result. Run its checks inside withNeutralProviderEnv.",
    H4_ADJUDICATED,
  );
  // The difference is the number of gates that both read the state and neutralise it. If the
  // searched names went out of use, both lists would be empty and check 11 would pass with nothing
  // examined; 0 > 0 fails here.
  recorder.ok(
    '11b. ★★ the search finds gates that read provider state in a neutralised scope',
    reaching.length > exposed.length,
    `none found: bring the names in ${OWN_MODULE}/searches.ts up to date.`,
  );
  checkExcused(
    recorder,
    '12. ★ 30-24 — every H4 adjudication names a live gate that STILL reads ambient state, and says why',
    H4_ADJUDICATED,
    exposed,
  );
}

function checkPairing(recorder: Recorder, { runs }: Census): void {
  const unpaired = found(runs, (code) => searches.unrestoredLines(code).length > 0, NEUTRALISER);
  // Exceptions are taken out before the call, because the offenders then carry line numbers, as in
  // `file:12,40`, and `forbid` would no longer find them by path.
  forbid(
    recorder,
    '13. ★★ 30-30 — every neutralisation opener in every gate pairs with its own restore, or is declared',
    unpaired
      .filter((file) => !Object.hasOwn(PAIRING_ADJUDICATED, file))
      .map((file) => `${file}:${searches.unrestoredLines(runs.get(file) ?? '')}`),
    'keep the step that the call answers and call it in a finally, or use withNeutralProviderEnv or withVariables.',
  );
  const opener = 'const restore = neutraliseProviderEnv();';
  const lines = searches.unrestoredLines([opener, opener, 'restore();', 'neutraliseProviderEnv();'].join('\n'));
  recorder.ok(
    '13b. ★★ the pairing scan tells a restored opener from a forgotten and a dropped one',
    lines.join() === '1,4',
    lines,
  );
  checkExcused(
    recorder,
    '13c. ★ 30-30 — every pairing exemption names an opener that is STILL unpaired, and says why',
    PAIRING_ADJUDICATED,
    unpaired,
  );
}

const closing: Partial<Closing> = {
  failed: ({ name, failed, count, labels }) => `${name} FAILED (${failed}/${count}): ${labels.join(' | ')}`,
  escaped: CLOSINGS.ownLine.escaped,
};

export async function runGateHygieneSmoke(): Promise<number> {
  // Without `src/` there is nothing to search, so the run ends with 1 before a census is tried.
  if (!hasSourceTree()) {
    console.log('GATE_HYGIENE FAILED: src/ not found — the census could not run at all');
    return 1;
  }
  return selfCheck({ name: 'GATE_HYGIENE', banner: 'GATE CENSUS', closing }, (recorder) => {
    const census = takeCensus();
    checkSourceScans(recorder, census);
    checkProviderState(recorder, census);
    checkPairing(recorder, census);
  });
}
