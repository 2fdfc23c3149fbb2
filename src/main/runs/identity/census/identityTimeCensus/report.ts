/*
 * Turns a finished time census into indented console text. The exported report prints a heading,
 * the anchors, each group, the totals and the citation verdicts, in that order, and the helpers
 * above it format single cells or lines. Nothing here changes the census or returns a judgement;
 * the data flows one way, from the TimeCensus object to say. The same small helpers serve the
 * group lines and the totals, so a change to one of them shows in both places.
 */
import { counted } from '../../../../../shared/common/counted';
import { groupBy } from '../../../../../shared/common/groupBy';
import { sumOf } from '../../../../../shared/common/sums';
import { emptyCitedRange, MIN_DISTINCT_EVENTS } from '../../../../../shared/identity/citedRanges';
import { quoteNames } from '../../../../../shared/identity/names';
import { CONTEST_CLASSES, type ContestClass } from '../../../../../shared/types/identity/identity';
import type { CitedRange } from '../../../../../shared/types/identity/identityActs';
import { classTally, orNone, say, tally } from '../censusKit';
import type { ColumnFill } from './anchors';
import { type GroupTime, NATURES, type TimeCensus } from './census';

/**
 * Zero rows would make the division NaN, so an empty table shows a dash instead of 0%. Otherwise
 * the share is rounded to a whole number: 1 of 3 gives 33%.
 */
const pct = (filled: number, rows: number): string =>
  rows === 0 ? '  —  ' : `${String(Math.round((filled * 100) / rows)).padStart(3)}%`;

const whereOf = ({ table, column }: ColumnFill): string => `${table}.${column}`.padEnd(38);

/**
 * Counts are printed only for a column whose status is ok; for the rest the status text itself
 * takes their place.
 */
const fillOf = ({ status, rows, filled }: ColumnFill): string =>
  status === 'ok' ? `rows=${String(rows).padStart(5)} set=${String(filled).padStart(5)} ${pct(filled, rows)}` : status;

function reportAnchors({ anchors, variantsByKind, inputs, spans }: TimeCensus): void {
  say(2, '— (A) ANCHOR INVENTORY: what "when" already means here —');
  for (const anchor of anchors) {
    // The probe mark explains a column that could not be read: a probed anchor whose status is ok
    // is printed like the others.
    const probe = anchor.probe && anchor.status !== 'ok' ? '  (probe)' : '';
    say(4, `${whereOf(anchor)} ${anchor.shape.padEnd(15)} ${fillOf(anchor)}${probe}`);
  }
  // Each shape is reduced to the number of anchors that have it, so the tally counts columns and
  // not rows.
  const shapes = [...groupBy(anchors, ({ shape }) => shape)];
  say(4, `SHAPE CLASSES IN USE: ${tally(shapes.map(([shape, { length }]) => [shape, length]))}`);
  say(2, `entity_variants BY KIND: ${orNone(tally(Object.entries(variantsByKind)))}`);
  say(2, '— (A2) THE CITATION ANCHOR: its inputs, WHO WRITES EACH, and their fill —');
  for (const input of inputs) say(4, `${whereOf(input)} ${fillOf(input)}  ← ${input.writer}`);
  say(
    4,
    `scene spans joined to an event: ${spans.length}  (a scene whose name matches no event contributes none, and its citations go UNRESOLVED)`,
  );
  say(4, '⚖️ NO NEW COLUMN IS ADDED HERE — an anchor with no named writer becomes the next time_anchor.');
}

/**
 * A range with nothing resolved is left out on purpose, because citationsOf has its own wording
 * for it. A member therefore counts as below support only when at least one citation landed in a
 * scene.
 */
const isBelowSupport = ({ resolved, distinctEvents }: CitedRange): boolean =>
  resolved > 0 && distinctEvents < MIN_DISTINCT_EVENTS;

/**
 * The cases go from least to most evidence. The first two returns keep a range without resolved
 * citations from reaching the last line, which prints firstSeq and lastSeq. With 5 citations, 4 of
 * them resolved, the text reads "4 of 5 citations" and ends its bracket with "1 unresolved".
 */
function citationsOf(range: CitedRange): string {
  const { citations, resolved, unresolved, distinctEvents, firstSeq, lastSeq } = range;
  if (citations === 0) return 'NOT CITED';
  if (resolved === 0) return `CITED ${citations}× BUT ALL UNRESOLVED (no scene contains them)`;
  const loose = unresolved > 0 ? `, ${unresolved} unresolved` : '';
  const support = isBelowSupport(range) ? ' ⚠️ BELOW SUPPORT' : '';
  return `cited [${firstSeq} .. ${lastSeq}] (${resolved} of ${citations} citations, ${counted(distinctEvents, 'event')}${loose})${support}`;
}

type Contested = GroupTime['contested'];

const natureTally = (contested: Contested): string =>
  tally(NATURES.map((nature) => [nature, contested.filter((field) => field.nature === nature).length]));
const countHedged = (contested: Contested): number => contested.filter(({ hedged }) => hedged).length;

function reportGroup(group: GroupTime): void {
  const { label, ranged, contested, arrayFields } = group;
  // Both verdicts are put in capitals here, once, so that the printed columns and the comparison
  // further down use the same form.
  const [stamped, cited] = [group.verdict.toUpperCase(), group.citedSpread.toUpperCase()];
  say(
    4,
    `${label.padEnd(12)} STAMPS=${stamped.padEnd(13)} CITED=${cited.padEnd(13)} ranged=${ranged} contested=${contested.length} [${natureTally(contested)}] hedged=${countHedged(contested)}`,
  );
  for (const { name, stamps, min, max } of group.members) {
    say(
      6,
      `${name.padEnd(24)} stamps=${String(stamps).padStart(4)}  ${min === null ? 'UNSTAMPED' : `seq [${min} .. ${max}]`}`,
    );
    // The indent of 31 puts the citation text under the stamps column: 6 for the member line, 24
    // for the padded name and one space. A member without a range gets an empty one, so that it is
    // reported as not cited and does not drop out.
    say(31, citationsOf(group.citedRanges.find(({ ref }) => ref === name) ?? emptyCitedRange(name)));
  }
  // Stamps and citations are two separate measures of time, so a difference is printed as
  // information and counts as no failure.
  if (stamped !== cited)
    say(6, `⚖️ THE TWO AXES DISAGREE — stamps say ${stamped}, citations say ${cited}. Neither is the other's error.`);
  for (const { field, nature, hedged, klass, values } of contested) {
    say(6, `contested ${field} (${nature}${hedged ? ', HEDGED' : ''}) [${klass}]: ${quoteNames(values, ' vs ')}`);
  }
  const classes = classTally(group.classCounts);
  if (classes) say(6, `by class: ${classes}`);
  if (arrayFields.length > 0) say(6, `EXCLUDED as arrays (35-01b): ${arrayFields.join(' ')}`);
}

/**
 * Natures and hedges are counted from the flattened contested fields, while the classes are summed
 * from each group's own classCounts. Both cover the same list of groups.
 */
function reportTotals(groups: GroupTime[]): void {
  const contested = groups.flatMap((group) => group.contested);
  const total = (klass: ContestClass): number => sumOf(groups, ({ classCounts }) => classCounts[klass]);
  // Two classes count as settleable without the author. With 2 fields null-in-prose, 3 subsumption
  // and 10 contested in all, the line below gives 5 settleable and 5 left for the author.
  const settleable = total('null-in-prose') + total('subsumption');
  say(4, `⚖️ TOTALS — contested by nature: ${natureTally(contested)} · hedged=${countHedged(contested)}`);
  say(4, `⚖️ TOTALS — by class: ${tally(CONTEST_CLASSES.map((klass) => [klass, total(klass)]))}`);
  say(
    7,
    `arrays out (35-01b) = ${contested.length} · mechanically settleable = ${settleable} · left for the author = ${contested.length - settleable}`,
  );
  say(4, "⚖️ READ THIS AS THE PHASE'S PREMISE TEST: a surface that is mostly atemporal or hedged is an");
  say(7, 'EXTRACTION problem, and no span fixes it.');
  say(4, "⚖️ AND READ THE CLASS ROW AS 35-02's: a surface that is mostly `genuine` is an AUTHOR problem,");
  say(7, 'and no classifier fixes it either.');
}

function reportCitationAxis(groups: GroupTime[]): void {
  // The three verdicts are listed by hand so that one with no groups still appears with a zero. A
  // verdict that is added to the census has to be added here as well, or its groups go uncounted
  // in this line.
  const spreads = ['overlap', 'disjoint', 'indeterminate'].map(
    (spread) => [spread, groups.filter(({ citedSpread }) => citedSpread === spread).length] as const,
  );
  const ranges = groups.flatMap(({ citedRanges }) => citedRanges);
  const citations = sumOf(ranges, (range) => range.citations);
  const resolved = sumOf(ranges, (range) => range.resolved);
  say(2, `— (E) THE CITATION AXIS — verdicts: ${tally(spreads)}`);
  // Unresolved is derived as citations minus resolved. When nothing was cited, pct returns its
  // dash, which trim strips of its padding. Support is judged for each member's range, not for a
  // group as a whole.
  say(
    4,
    `citations=${citations} resolved=${resolved} unresolved=${citations - resolved} (${pct(resolved, citations).trim()} land inside a scene) · members below support (<${MIN_DISTINCT_EVENTS} events)=${ranges.filter(isBelowSupport).length}`,
  );
  say(4, '⚖️ AND READ THIS AXIS AS A POINT, NOT A SPAN — measured 2026-09-03, 88% / 65% / 97% of subjects');
  say(7, 'resolve to exactly ONE event. It says where a name is SPOKEN, never how long it was worn.');
}

export function report(census: TimeCensus): void {
  say(0, `\n### ${census.label}`);
  reportAnchors(census);
  say(2, '— (B) CONTESTED SURFACE + (C) TIME SPREAD, per group —');
  for (const group of census.groups) reportGroup(group);
  reportTotals(census.groups);
  reportCitationAxis(census.groups);
}
