/*
 * Sets the names of each group against story order along two separate axes: the events they are
 * stamped on, and the scenes in which their facts are cited. Beside these it sorts the fields
 * their profile rows disagree on by whether such a field changes with time. `censusTime` reads the
 * columns and scene spans once and hands them to `censusGroupTime` for each group.
 */
import { type CitedVerdict, citedVerdict, type SceneSpan } from '../../../../../shared/identity/citedRanges';
import { isHedge } from '../../../../../shared/identity/fieldContest';
import { contestsAmong } from '../../../../../shared/identity/filledValues';
import { listStampedPositions } from '../../../../db/queries/identity/censusCounts';
import { readCitedAt, readSceneSpans } from '../../../../db/queries/identity/citedRanges';
import { getProfileRow } from '../../../../db/queries/identity/profileRows';
import { countVariantsByKind, type NameGroups } from '../../../../services/identity/aliasCensus';
import { contentColumns } from '../../../../services/identity/nameTriage';
import { ANCHOR_INVENTORY, measureAnchor, measureInputs } from './anchors';

/** Whether the names of a group are worn over different stretches of the story, or are one name spelled twice. */

export const TEMPORAL_BY_NATURE = [
  'age',
  'role',
  'occupation',
  'current_status',
  'arc_start_state',
  'arc_growth_direction',
  'arc_end_state',
  'running_threads',
  'secrets',
  'wardrobe_tendency',
];
export const ATEMPORAL_BY_NATURE = [
  'build',
  'distinctive_features',
  'movement_style',
  'primary_language',
  'full_name',
  'vocabulary_level',
  'humor_style',
  'psychology',
];

export const NATURES = ['temporal', 'atemporal', 'unclassified'] as const;

/**
 * The temporal list is asked first, so a field entered in both lists would count as temporal. A
 * field in neither is left 'unclassified' and not guessed at.
 */
function classifyField(field: string): (typeof NATURES)[number] {
  if (TEMPORAL_BY_NATURE.includes(field)) return 'temporal';
  return ATEMPORAL_BY_NATURE.includes(field) ? 'atemporal' : 'unclassified';
}

/**
 * One hedged value is enough: '31 years old' against 'likely in his 30s or early 40s' makes the
 * contest hedged.
 */
const isHedged = (values: readonly string[]): boolean => values.some(isHedge);

/** The first and the last place in story order at which a name takes part in an event. */
interface MemberRange {
  name: string;
  stamps: number;
  min: number | null;
  max: number | null;
}

/**
 * Takes the first and last position as they come, so `listStampedPositions` has to return them in
 * ascending order. A name without stamps gets null at both ends.
 */
function memberRange(name: string): MemberRange {
  const positions = listStampedPositions(name);
  return { name, stamps: positions.length, min: positions.at(0) ?? null, max: positions.at(-1) ?? null };
}

const startsByEndOf = ({ min }: MemberRange, { max }: MemberRange): boolean =>
  min !== null && max !== null && min <= max;

/**
 * Two ranges meet when each starts no later than the other ends, and a shared end point counts.
 * 1..5 and 2..2 overlap; 1..2 and 5..6 do not, because 5 is past 2.
 */
const rangesOverlap = (a: MemberRange, b: MemberRange): boolean => startsByEndOf(a, b) && startsByEndOf(b, a);

/**
 * One overlapping pair settles the group, while 'disjoint' needs all pairs apart. Below two ranges
 * there is nothing to compare. `a !== b` keeps a range from being compared with itself, which
 * would overlap every time.
 */
function stampVerdict(ranged: readonly MemberRange[]): CitedVerdict {
  if (ranged.length < 2) return 'indeterminate';
  return ranged.some((a) => ranged.some((b) => a !== b && rangesOverlap(a, b))) ? 'overlap' : 'disjoint';
}

export type GroupTime = ReturnType<typeof censusGroupTime>;

function censusGroupTime(
  label: string,
  names: readonly string[],
  contentCols: readonly string[],
  spans: readonly SceneSpan[],
) {
  const members = names.map(memberRange);
  // `min` and `max` are null together, so testing one is enough.
  const ranged = members.filter(({ min }) => min !== null);
  // A name without a profile row drops out of the contest here, but keeps its place in `members`
  // and `citedRanges`.
  const rows = names.map((name) => getProfileRow('character', name)).filter((row) => row !== null);
  const { contested, classCounts, arrayFields } = contestsAmong(rows, contentCols);
  const citedRanges = names.map((name) => readCitedAt('character', name, spans));
  return {
    label,
    members,
    ranged: ranged.length,
    unstamped: members.filter(({ min }) => min === null).map(({ name }) => name),
    verdict: stampVerdict(ranged),
    contested: contested.map((one) => ({ ...one, nature: classifyField(one.field), hedged: isHedged(one.values) })),
    classCounts,
    arrayFields,
    citedRanges,
    citedSpread: citedVerdict(citedRanges),
  };
}

export type TimeCensus = ReturnType<typeof censusTime>;

/** Reads the series in force and writes nothing. */
export function censusTime(label: string, groups: NameGroups) {
  // Aliases are names: that those of two records differ says nothing about time.
  const columns = contentColumns().filter((column) => column !== 'aliases');
  const spans = readSceneSpans();
  return {
    label,
    anchors: ANCHOR_INVENTORY.map(measureAnchor),
    variantsByKind: countVariantsByKind(),
    groups: [...groups].map(([name, members]) => censusGroupTime(name, members, columns, spans)),
    spans,
    inputs: measureInputs(),
  };
}
