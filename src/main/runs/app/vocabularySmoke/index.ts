/*
 * Takes a census of the words used in the source and compares it with written ledgers in both
 * directions: a use without an entry fails, and so does an entry without a use. `classifyIdentity`
 * first sorts the identity tokens by sense, because only some senses have to change. The census is
 * taken once and shared by the first three groups of checks. The last group instead looks for
 * fixed wordings in four modules. All results go to one recorder, and `closing` words the end of
 * the run.
 */
import { messageOf } from '../../../../shared/common/unknownValues';
import { CHANNELS } from '../../../../shared/types/ipc';
import type { Closing } from '../../kit/closings';
import { pairs, type Recorder, selfCheck } from '../../kit/selfCheck';
import { findModule, hasSourceTree } from '../../kit/sourceText';
import { BARE_LEDGER, HOLD_MIGRATION, KEPT, MIGRATION_FILE, SOFTWARE_AND_REVISION_TOKENS } from './ledgers';
import { type Census, describe, isSpelledVersion, type Occurrence, renameTarget, takeCensus } from './tokens';

/**
 * Two words were given up: a scene isn't called a beat, and a record's copy in another reality is a variant and not a
 * version. Each use that remains has a reason in `ledgers`, and each reason there still has its use.
 */

const listed = (lines: string[]): string => lines.slice(0, 25).join('\n     ↳ ');

function checkBeats({ ok }: Recorder, { code, beatTokens }: Census): void {
  // An empty census would have no offence to report, so the floor of 200 files keeps check 2 from
  // passing on nothing.
  ok(`1. the census reached the tree (${code.size} files)`, code.size > 200, `${code.size} files`);
  // A token is excused only in the file of its row. The same token in another file is an offence.
  const offences = beatTokens.filter(
    ({ file, token }) => !KEPT.some((row) => row.file === file && row.tokens.includes(token)),
  );
  ok(
    '2. ★★ no unclassified occurrence of the word survives in compiled source (S1 is empty)',
    offences.length === 0,
    listed([`${offences.length} unclassified`, ...offences.map(describe)]),
  );
  // A row is dead as soon as one of its tokens has no use left in its file, even if the others are
  // still found.
  const dead = KEPT.filter((row) =>
    row.tokens.some((kept) => !beatTokens.some(({ file, token }) => file === row.file && token === kept)),
  );
  ok(
    '6. every allow-list entry is still live (no dead exemption)',
    dead.length === 0,
    dead.map(({ file }) => file).join(', '),
  );

  const bothSides = findModule('ipc-handlers').text + findModule('types/ipc').text;
  // Splitting at the name gives one piece more than there are occurrences, so two uses give three
  // pieces and a count of 2. The texts of both modules are joined first, which makes this their
  // sum.
  const [scenesFor, beatsFor] = ['gather:scenesFor', 'gather:beatsFor'].map((name) => bothSides.split(name).length - 1);
  ok(
    `7. the IPC channel is \`gather:scenesFor\` on both sides and \`gather:beatsFor\` is gone (${scenesFor} / ${beatsFor})`,
    scenesFor === 2 && beatsFor === 0,
    pairs({ scenesFor, beatsFor }),
  );
  // The lookahead leaves the extension out of the match. A second file that matches makes the
  // joined text longer than `ScenesPanel` and fails the check.
  const panels = [...code.keys()].flatMap((file) => /(Beats|Scenes)Panel(?=\.tsx$)/.exec(file)?.[0] ?? []);
  ok(
    '8. `ScenesPanel` exists and `BeatsPanel` is gone',
    panels.join() === 'ScenesPanel',
    panels.join(', ') || 'neither present',
  );
}

/**
 * The order of the tests decides. `conversion` contains `version` only by chance and is emptied
 * first, while `conversionVersion` still has a match left. A listed token is settled before the
 * test for bare words, so a listed `version` would not count as bare. Then `versions` is BARE, and
 * an unlisted `versionId` is V1-reality.
 */
function classifyIdentity(token: string) {
  if (!/version|variant/i.test(token.replace(/invariant|inversion|conversion/gi, ''))) return 'V6-coincidence';
  if (SOFTWARE_AND_REVISION_TOKENS.includes(token)) return 'V2-software';
  return /^(version|variant)s?$/i.test(token) ? 'BARE' : 'V1-reality';
}

const ofSense = (occurrences: Occurrence[], sense: ReturnType<typeof classifyIdentity>): Occurrence[] =>
  occurrences.filter(({ token }) => classifyIdentity(token) === sense);

function checkVersionNames({ ok }: Recorder, { identifiers, identityTokens }: Census): void {
  // A held token is excused in the migration file alone. Elsewhere the same name is reported.
  const unheld = ofSense(identityTokens.filter(isSpelledVersion), 'V1-reality').filter(
    ({ file, token }) => file !== MIGRATION_FILE || !HOLD_MIGRATION.includes(token),
  );
  ok(
    '11. ★★ the reality axis is spelled `version` only where the upgrade names what it was called',
    unheld.length === 0,
    listed(unheld.map(describe)),
  );
  const dead = [...HOLD_MIGRATION, ...SOFTWARE_AND_REVISION_TOKENS].filter((token) => !identifiers.has(token));
  ok('14. every declared HOLD token is still live', dead.length === 0, `dead exemptions: ${dead.join(', ')}`);
  // These names fail check 11 already. They are listed again because renaming them would collide
  // with an identifier that exists.
  const halfRenamed = unheld.filter(({ token }) => identifiers.has(renameTarget(token)));
  ok(
    "16. ★★ no RENAME-NOW token's target already exists",
    halfRenamed.length === 0,
    halfRenamed
      .map(
        ({ token, file }) =>
          `${token} is queued RENAME-NOW but \`${renameTarget(token)}\` already exists (src/${file})`,
      )
      .join(' · '),
  );
  const channels = Object.keys(CHANNELS).filter((name) => /version/i.test(name));
  ok('17. ★ the wire: no channel is spelled `Version`', channels.length === 0, channels.join(', '));
}

function checkBareVersions({ ok }: Recorder, { identityTokens }: Census): void {
  const bare = ofSense(identityTokens, 'BARE');
  // Prints each bare word as a line of tab-separated fields for sorting by hand. It changes no
  // result.
  if (process.env.KELMO_VOCAB_BARE_DUMP === '1') {
    for (const found of bare) {
      const spelled = isSpelledVersion(found) ? 'version' : 'variant';
      const fields = [`src/${found.file}`, found.line, found.token, spelled, found.text.trim().slice(0, 140)];
      console.log(['BAREDUMP', ...fields].join('\t'));
    }
  }
  // `bare` holds both spellings, but only `version` needs a reason. One ledger entry covers every
  // bare `version` in its file.
  const versions = bare.filter(isSpelledVersion);
  const declared = Object.values(BARE_LEDGER).flat();
  const dead = declared.filter((file) => !versions.some((found) => found.file === file));
  ok('18. every BARE_LEDGER row is still live', dead.length === 0, dead.join(', '));
  const uncovered = versions.filter(({ file }) => !declared.includes(file));
  ok(
    '19. ★★ every surviving bare `version` has a written reason — 0 uncovered',
    uncovered.length === 0,
    listed([`expected 0, found ${uncovered.length}`, ...uncovered.map(describe)]),
  );
}

function checkUnplacedWording({ ok }: Recorder): void {
  // The names in the list below must stand in the same order as these variables.
  const [tabs = '', rail = '', box = '', panel = ''] = [
    'mapRightTabs',
    'navChrome',
    'UnplacedBox',
    'FrameSidePanel',
  ].map((name) => findModule(name).text);
  // Every clause asks for at least one wording that must be present, so an empty module text can't
  // pass by merely lacking the old words.
  const findings = {
    tab: /unplaced: 'Movers'/.test(tabs) && !/unplaced: 'Unplaced'/.test(tabs),
    rail: rail.includes("'Frames'") && !rail.includes("'Local Maps'"),
    box: box.includes('Not on the globe') && !/the unplaced box|Search the dots/.test(box),
    membership: panel.includes('Not on this frame') && !panel.includes('Places not on this map'),
    tabIdKept: tabs.includes("'unplaced'"),
    collapseKeyKept: box.includes('taleweft.map.unplacedBox.collapsed'),
    dragTypeKept: box.includes('application/x-taleweft-unplaced-place'),
  };
  ok(
    '28. ★★★ 53-03 — "unplaced" names ONE subject: the tab is `Movers`, the rail is `Frames`, the two place-lists name their own axes, and the tab id / collapse key / drag type are kept on purpose',
    Object.values(findings).every(Boolean),
    pairs(findings),
  );
}

const closing: Partial<Closing> = {
  passed: ({ count }) => `\nVOCABULARY_OK ${count}`,
  // The joint goes in front of each label, so the headline stands alone and every failed check
  // gets a marked line of its own.
  failed: ({ failed, count, labels }) =>
    [`\nVOCABULARY FAILED — ${failed} of ${count} assertions red`, ...labels].join('\n  ✗ '),
  escaped: {
    // The source tree is looked for only once something has been thrown, to tell a missing `src/`
    // from any other failure.
    line: (failure) =>
      hasSourceTree()
        ? `VOCABULARY FAILED — threw: ${messageOf(failure)}`
        : 'VOCABULARY FAILED: src/ not found — the census could not run at all',
  },
};

export function runVocabularySmoke(): Promise<number> {
  const banner = 'VOCABULARY smoke — four senses of one word, and only one of them changed (31-06)\n';
  return selfCheck({ name: 'VOCABULARY', banner, closing, numbered: true }, (recorder) => {
    // One census serves three groups, so their counts and ledgers refer to the same reading of the
    // source.
    const census = takeCensus();
    checkBeats(recorder, census);
    checkVersionNames(recorder, census);
    checkBareVersions(recorder, census);
    checkUnplacedWording(recorder);
  });
}
