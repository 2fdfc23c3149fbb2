/*
 * Decides whether an audit's finding is explained by variants of one thing, and words that
 * explanation. `axesOf` turns the groups of each axis into lookups, which the three classifiers
 * question; each answers with a cause, the refs concerned and a note, or with null when variants
 * explain nothing. `withCounts` tallies findings by kind and counts those that carry a cause.
 */
import { countEach } from '../common/countEach';
import { groupTitle } from '../records/variantNames';
import type { AuditFinding, AuditResult, CrossVariantCause } from '../types/audits/audit';

/** Tells a difference between two realities from a contradiction inside one. A tag never hides a finding. */

export type AuditAxis = 'event' | 'location' | 'character' | 'persona';

export interface VariantAxes {
  groups(axis: AuditAxis): readonly string[][];
  /** By code units, the ref itself among them. */
  groupOf(axis: AuditAxis, ref: string): readonly string[] | undefined;
  /** At least two refs, and all of them variants of one thing. */
  allOneGroup(axis: AuditAxis, refs: readonly string[]): boolean;
}

export function axesOf(groupsByAxis: readonly [AuditAxis, string[][]][]): VariantAxes {
  // Each ref points to the very array it came in, and `allOneGroup` relies on that identity. A ref
  // listed in two groups of one axis would keep the later.
  const byRef = (groups: string[][]) => new Map(groups.flatMap((group) => group.map((ref) => [ref, group] as const)));
  const tables = new Map(groupsByAxis.map(([axis, groups]) => [axis, byRef(groups)]));
  const groupOf: VariantAxes['groupOf'] = (axis, ref) => tables.get(axis)?.get(ref);
  return {
    groups: (axis) => groupsByAxis.find(([each]) => each === axis)?.[1] ?? [],
    groupOf,
    allOneGroup(axis, refs) {
      const [first] = refs;
      const group = first === undefined ? undefined : groupOf(axis, first);
      // Groups are compared as objects, not by content. For a group of a and b, the refs a, b
      // pass; a, a fail for want of a second ref, and a, c fail because c has another group or
      // none.
      return !!group && refs.some((ref) => ref !== first) && refs.every((ref) => groupOf(axis, ref) === group);
    },
  };
}

const quotedRefs = (refs: readonly string[]): string => `"${refs.join('", "')}"`;

function variantsOfOne(cause: 'variant-events' | 'variant-locations', allRefs: readonly string[]): CrossVariantCause {
  // A set first, so that a ref given twice is named once: b, a, b becomes a, b. Sorting the copy
  // leaves the caller's array in its own order.
  const refs = [...new Set(allRefs)].sort();
  const thing = cause === 'variant-events' ? 'scene' : 'place';
  const note = `These are variants of ONE ${thing} (${quotedRefs(refs)}), so this is a difference between two realities rather than a contradiction inside one. The originals are untouched.`;
  return { cause, refs, note };
}

/** The events decide first. */
export function classifyCrossVariant(
  axes: VariantAxes,
  eventRefs: readonly string[],
  locationRefs: readonly string[],
): CrossVariantCause | null {
  if (axes.allOneGroup('event', eventRefs)) return variantsOfOne('variant-events', eventRefs);
  return axes.allOneGroup('location', locationRefs) ? variantsOfOne('variant-locations', locationRefs) : null;
}

export function classifyMissingSibling(
  axes: VariantAxes,
  axis: AuditAxis,
  missingRef: string,
  isPresent: (ref: string) => boolean,
): CrossVariantCause | null {
  // A ref without a group has no siblings, so it ends in null like one whose siblings are all
  // absent.
  const siblings = axes.groupOf(axis, missingRef)?.filter((ref) => ref !== missingRef && isPresent(ref)) ?? [];
  if (siblings.length === 0) return null;
  const [word, verb] = siblings.length === 1 ? ['sibling', 'is'] : ['siblings', 'are'];
  return {
    cause: 'variant-sibling',
    refs: [missingRef, ...siblings].sort(),
    note: `"${missingRef}" is not in the bible, but its variant ${word} ${quotedRefs(siblings)} ${verb} — this reference resolves in another variant rather than pointing at nothing.`,
  };
}

export function classifyVariantMember(axes: VariantAxes, axis: AuditAxis, ref: string): CrossVariantCause | null {
  const group = axes.groupOf(axis, ref) ?? [];
  if (group.length < 2) return null;
  const otherRefs = quotedRefs(group.filter((member) => member !== ref));
  return {
    cause: 'variant-member',
    refs: [...group],
    note: `"${ref}" has no story relationships of its own, but it is one of ${group.length} variants of "${groupTitle(group)}" (also ${otherRefs}) — a variant, not a stray row.`,
  };
}

const countCrossVariant = (findings: readonly AuditFinding[]): number =>
  findings.filter(({ crossVariant }) => crossVariant !== null).length;

/** What every audit answers. `counted` are the findings that count under their kinds. */
export function withCounts<Finding extends AuditFinding>(
  kinds: readonly Finding['kind'][],
  findings: Finding[],
  counted: readonly Finding[] = findings,
): AuditResult<Finding> {
  // Findings left out of `counted` are missing from the counts by kind, yet still listed and still
  // part of `crossVariantCount`, which runs over the full list.
  const countedKinds = counted.map(({ kind }) => kind);
  return { findings, counts: countEach(kinds, countedKinds), crossVariantCount: countCrossVariant(findings) };
}
