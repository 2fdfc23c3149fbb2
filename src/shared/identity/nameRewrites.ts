import { decodeList } from '../common/storedValues';
import { parseJson } from '../common/unknownValues';
import { readingsOf } from '../facts/joinedRefs';
import { subId } from '../knowledge/graphIds';
import type { MergeSubjectKind } from '../types/identity/identity';
import { listElements, listOfElements, parseJsonArray } from './fieldContest';
import { rewriteFindingIdSegments } from './findingIds';
import { LAYOUT_PREFIX, type MergeSite } from './nameSites';

/** How one name takes the place of another in each shape of cell. Names are compared exactly. */

export interface NameChange {
  kind: MergeSubjectKind;
  losing: string;
  canonical: string;
}

/** Of how many parts a joined reference is made, and how many of them, from the first on, are names. */
export const JOINED_SHAPES = {
  'composite-pipe': { parts: 2, names: 2 },
  'relationship-triple': { parts: 3, names: 2 },
  'skill-pipe': { parts: 2, names: 1 },
};
export type JoinedShape = keyof typeof JOINED_SHAPES;

/** Says how a reference is meant when a name in it holds a bar, which only the series can tell. */
export type PickReading = (shape: JoinedShape, readings: string[][]) => string[] | undefined;

/** The parts of a joined reference under the kept name; null when it can't be taken apart. */
export function rewriteParts(
  shape: JoinedShape,
  ref: string,
  { losing, canonical }: Omit<NameChange, 'kind'>,
  pick?: PickReading,
): string[] | null {
  const { parts, names } = JOINED_SHAPES[shape];
  const readings = readingsOf(ref, parts);
  const unpicked = parts === 2 ? readings[0] : undefined;
  const reading = readings.length > 1 ? (pick?.(shape, readings) ?? unpicked) : readings[0];
  return reading?.map((part, at) => (at < names && part === losing ? canonical : part)) ?? null;
}

const joinedRewrite = (shape: JoinedShape) => (ref: string, losing: string, canonical: string) =>
  rewriteParts(shape, ref, { losing, canonical })?.join('|') ?? ref;

export const rewritePipeRef = joinedRewrite('composite-pipe');
export const rewriteTripleRef = joinedRewrite('relationship-triple');
export const rewriteSkillRef = joinedRewrite('skill-pipe');

/** Null when no entry of the kind names the losing name. */
function rewriteMintedJson(rawJson: string, kindValue: string, losing: string, canonical: string): string | null {
  const entries = decodeList(rawJson) as (Record<string, unknown> | null)[];
  let isChanged = false;
  for (const entry of entries) {
    for (const field of ['ref', 'sourceRef']) {
      if (entry?.kind !== kindValue || entry[field] !== losing) continue;
      entry[field] = canonical;
      isChanged = true;
    }
  }
  return isChanged ? JSON.stringify(entries) : null;
}

function rewriteList(cell: string, { losing, canonical }: NameChange): string {
  const names = parseJsonArray(cell);
  if (!names?.includes(losing)) return cell;
  return JSON.stringify([...new Set(names.map((name) => (name === losing ? canonical : name)))]);
}

function valuesByName(cell: string): Map<string, unknown> | null {
  const values = cell.trimStart().startsWith('{') ? parseJson(cell) : null;
  return values ? new Map(Object.entries(values)) : null;
}

/** Where both names have a value, that of the kept one stays. */
function rewriteKeys(cell: string, { losing, canonical }: Omit<NameChange, 'kind'>): string {
  const values = valuesByName(cell);
  if (!values?.has(losing)) return cell;
  const entries = [...values].filter(([name]) => name !== losing || !values.has(canonical));
  return JSON.stringify(
    Object.fromEntries(entries.map(([name, value]) => [name === losing ? canonical : name, value])),
  );
}

/** Gives the losing name its value back, as it reads now when the kept name had none of its own. */
export function revertKeys(cell: string, oldValue: string, { losing, canonical }: Omit<NameChange, 'kind'>): string {
  const [valuesBefore, valuesNow] = [valuesByName(oldValue), valuesByName(cell)];
  if (!valuesBefore?.has(losing) || !valuesNow?.has(canonical) || valuesNow.has(losing)) return cell;
  if (!valuesBefore.has(canonical)) return rewriteKeys(cell, { losing: canonical, canonical: losing });
  return JSON.stringify(Object.fromEntries([...valuesNow, [losing, valuesBefore.get(losing)]]));
}

function rewriteNodeId(nodeId: string, { kind, losing, canonical }: NameChange): string {
  const prefix = LAYOUT_PREFIX[kind];
  if (nodeId === prefix + losing) return prefix + canonical;
  const inside = subId(losing, '');
  return kind === 'location' && nodeId.startsWith(inside) ? subId(canonical, nodeId.slice(inside.length)) : nodeId;
}

/** A cell of a site under the kept name; the cell itself when it doesn't name the losing one. */
export function rewriteCell(site: MergeSite, cell: string, change: NameChange, pick?: PickReading): string {
  const { kind, losing, canonical } = change;
  switch (site.shape) {
    case 'scalar':
      return cell === losing ? canonical : cell;
    case 'json-array':
      return rewriteList(cell, change);
    case 'json-keys':
      return rewriteKeys(cell, change);
    case 'prefixed':
      return rewriteNodeId(cell, change);
    case 'pipe-segments':
      return rewriteFindingIdSegments(cell, losing, canonical, kind);
    case 'mint-json':
      return rewriteMintedJson(cell, site.kindValue?.[kind] ?? kind, losing, canonical) ?? cell;
    default:
      return rewriteParts(site.shape, cell, change, pick)?.join('|') ?? cell;
  }
}

/**
 * What a cell holds once a change from `oldValue` to `newValue` is taken back. What the author has written since stays:
 * a text as it is, a list with no more undone than that change added and removed.
 */
export function revertCell(cell: string, { oldValue, newValue }: { oldValue: string; newValue: string }): string {
  if (cell === newValue) return oldValue;
  const [listBefore, listAfter, listNow] = [oldValue.trim() || '[]', newValue, cell].map(listElements);
  if (!listBefore || !listAfter || !listNow) return cell;
  const reverted = listNow.filter((element) => listBefore.includes(element) || !listAfter.includes(element));
  for (const [at, element] of listBefore.entries()) {
    if (!listAfter.includes(element) && !reverted.includes(element)) reverted.splice(at, 0, element);
  }
  return listOfElements(reverted);
}
