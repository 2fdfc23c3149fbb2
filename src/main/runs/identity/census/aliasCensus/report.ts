/*
 * Prints a finished census as indented lines on the console, from the totals down to single
 * groups, rulings and storage. Most numbers come from the `CorpusCensus` passed in. The name lists
 * are the exception: they are queried again while printing, and are left out unless the caller
 * asks for them. Long lists are cut to a fixed length, with their full count printed beside them.
 */
import { quoteNames } from '../../../../../shared/identity/names';
import { NAME_SHAPES, type UnrowedRef } from '../../../../../shared/types/identity/nameTriage';
import type { CorpusCensus, GroupCensus } from '../../../../services/identity/aliasCensus';
import { listSuspectRows, listTriage, listUnrowedRefs } from '../../../../services/identity/nameTriage';
import { classTally, orNone, say, tally } from '../censusKit';
import { reportBodyFill, reportBodyKind, reportUnlinkedBodies } from './bodyReport';
import { reportContestedScalars } from './contestReport';

const NAMES_SHOWN = 20;
const SHAPES_SHOWN = 12;

/**
 * The first line is printed for each group, the others only when they have something to say.
 * `classTally` gives an empty string when no class occurs, which drops the class line.
 */
function reportGroup(group: GroupCensus): void {
  const { label, present, absent, deepest, combined, gain, conflicts, conflictFields, arrayFields } = group;
  const classes = classTally(group.classCounts);
  say(
    4,
    `${label.padEnd(10)} present=${present.length} absent=${absent.length} deepest=${deepest} combined=${combined} GAIN=+${gain} CONFLICT=${conflicts}`,
  );
  if (absent.length > 0) say(6, `⚠ no profile row: ${quoteNames(absent, ' · ')}`);
  if (conflicts > 0) say(6, `contested: ${conflictFields.join(' ')}`);
  if (classes) say(6, `by class: ${classes}`);
  if (arrayFields.length > 0) say(6, `EXCLUDED as arrays: ${arrayFields.join(' ')}`);
}

/**
 * A shape that no name has is still printed, as `=0`. Names without a shape are counted under none
 * of them.
 */
const shapeTally = (names: readonly UnrowedRef[]): string =>
  tally(NAME_SHAPES.map((shape) => [shape, names.filter((name) => name.shape === shape).length]));

/**
 * Serves unrowed names and suspect rows alike. `more` lets the suspects add their filled count
 * after the stamps.
 */
function reportShaped({ shape, ref, stamps, inner, innerIsKnown }: UnrowedRef, more = ''): void {
  const inside = inner && `  inner="${inner}"${innerIsKnown ? ' ← IS a live row' : ''}`;
  say(6, `${shape?.padEnd(14)} "${ref}"  stamps=${stamps}${more}${inside}`);
}

/**
 * Does not sort: the heading's "most-stamped first" holds only while `listUnrowedRefs` returns
 * that order. With 25 names it shows 20 and then "…and 5 more".
 */
function reportUnrowed(unrowed: readonly UnrowedRef[]): void {
  // Picked from the whole list and not from the twenty shown, so a rarely stamped name with a
  // shape can still be printed below.
  const shaped = unrowed.filter(({ shape }) => shape);
  const mostStamped = unrowed.slice(0, NAMES_SHOWN).map(({ ref, stamps }) => `${ref}(${stamps})`);
  say(2, `stamped refs with NO profile row (${unrowed.length}), most-stamped first:`);
  say(4, mostStamped.join(' · '));
  if (unrowed.length > NAMES_SHOWN) say(4, `…and ${unrowed.length - NAMES_SHOWN} more`);
  say(
    4,
    `of those, ${shaped.length} carry a SHAPE (${shapeTally(shaped)}) and ${unrowed.length - shaped.length} carry none — a rank, never a verdict`,
  );
  for (const name of shaped.slice(0, SHAPES_SHOWN)) reportShaped(name);
}

/**
 * Reads the series in force, for characters alone. An empty list of unrowed names prints nothing,
 * while the line on suspect rows appears even at 0.
 */
function reportNameLists(): void {
  const [unrowed, suspects] = [listUnrowedRefs('character'), listSuspectRows('character')];
  if (unrowed.length > 0) reportUnrowed(unrowed);
  const naming = suspects.filter(({ innerIsKnown }) => innerIsKnown).length;
  say(
    2,
    `profile rows whose NAME may not be one person (${suspects.length}): ${shapeTally(suspects)}  — of the parentheticals, ${naming} name a row that EXISTS`,
  );
  say(
    4,
    '⚠ SHAPE IS A RANK, NEVER A VERDICT: a name with a comma or a parenthesis may well be one person. Only the author rules.',
  );
  for (const name of suspects.slice(0, NAMES_SHOWN)) reportShaped(name, ` filled=${name.filled}`);
  if (suspects.length > NAMES_SHOWN) say(6, `…and ${suspects.length - NAMES_SHOWN} more`);
  // The total comes from its own query and the two addends from the lists above, so a worklist
  // that no longer matches them shows at once. On the fixture it reads 5, from 1 unrowed and 4
  // rows.
  say(
    2,
    `TRIAGE WORKLIST = ${listTriage('character').length}  (${unrowed.length} unrowed + ${suspects.length} rows; disjoint by construction)`,
  );
}

const yesOrNo = (answer: boolean): string => (answer ? 'YES' : 'no');

/** `withNameLists` reads the lists afresh, so the series in force has to be the one that was counted. */
export function report(census: CorpusCensus, { withNameLists = false } = {}): void {
  const { missingTables, storage, disownedRefs } = census;
  // The line break leads the text and the indent is 0, which puts a blank line between one series
  // and the next.
  say(0, `\n### ${census.label}   [read ${census.readOn}]`);
  if (missingTables.length > 0) say(2, `(absent tables: ${missingTables.join(', ')})`);
  say(
    2,
    `character_profiles=${census.profiles}  stampedCharacterRefs=${census.stampedRefs}  refsWithNoProfileRow=${census.refsWithNoProfile}  suspectRows=${census.suspectRows}`,
  );
  // A tally of no kinds is an empty string, which `orNone` turns into "(none)" so that the line
  // does not look cut off.
  say(2, `entity_variants BY KIND: ${orNone(tally(Object.entries(census.variantsByKind)))}`);
  say(2, `identity_merges BY VERDICT: ${orNone(tally(Object.entries(census.mergesByVerdict)))}`);
  reportBodyFill(census);
  reportBodyKind(census);
  reportUnlinkedBodies(census);
  reportContestedScalars(census.contested, console.log);
  for (const group of census.groups) reportGroup(group);
  if (withNameLists) reportNameLists();
  say(
    2,
    `STORAGE AUDIT — superseded_records=${storage.supersededRecords} · CHECK on identity_merges.verdict=${yesOrNo(storage.verdictHasCheck)} · CHECK on superseded_records.field=${yesOrNo(storage.fieldHasCheck)}`,
  );
  // Added only at zero, to say that a 0 here means no ruling yet.
  const unruled = disownedRefs === 0 ? '  (nothing on this corpus has been ruled false yet)' : '';
  say(2, `RULINGS — disowned refs=${disownedRefs} · orphaned character bible_facts=${census.orphanFacts}${unruled}`);
}
