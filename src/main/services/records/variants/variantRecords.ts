import { BIBLE_FIELDS, fieldNames } from '../../../../shared/facts/bibleFields';
import { closeGroups, orderedPair } from '../../../../shared/records/variantGroups';
import { composeVariantKey, validateVariantLabel } from '../../../../shared/records/variantNames';
import type { BibleActor } from '../../../../shared/types/facts/bible';
import type { BibleFact } from '../../../../shared/types/facts/facts';
import type {
  VariantAxis,
  VariantCreation,
  VariantKind,
  VariantOptions,
} from '../../../../shared/types/records/variants';
import { hasSeries, inTransaction } from '../../../db/database';
import { listFactsForSubject, upsertFact } from '../../../db/queries/facts/bibleFacts';
import {
  deleteCharacterProfile,
  getCharacterProfile,
  upsertCharacterProfile,
} from '../../../db/queries/records/characters/characterProfiles';
import {
  deleteLocationProfile,
  getLocationProfile,
  upsertLocationProfile,
} from '../../../db/queries/records/locationProfiles';
import { deletePropProfile, getPropProfile, upsertPropProfile } from '../../../db/queries/records/propProfiles';
import {
  deleteVariantLink,
  deleteVariantRuling,
  listVariantLinks,
  upsertVariantLink,
  upsertVariantRuling,
} from '../../../db/queries/records/variants/entityVariants';
import { setVariantReason } from '../../../db/queries/records/variants/variantReasons';
import { withoutRefused } from '../../facts/refusedValues';
import { setAsideDeleted } from '../../history/setAside';

/** What is done alike with the rows of every kind that can have versions. */
interface VariantRows {
  get(name: string): object | null;
  upsert(record: { name: string }): void;
  remove(name: string): void;
}

const ROWS: Record<VariantKind, VariantRows> = {
  character: { get: getCharacterProfile, upsert: upsertCharacterProfile, remove: deleteCharacterProfile },
  location: { get: getLocationProfile, upsert: upsertLocationProfile, remove: deleteLocationProfile },
  prop: { get: getPropProfile, upsert: upsertPropProfile, remove: deletePropProfile },
};

export const entityRowExists = (kind: VariantKind, ref: string): boolean => hasSeries() && ROWS[kind].get(ref) !== null;

export function deleteEntityRow(kind: VariantKind, ref: string): void {
  if (hasSeries()) ROWS[kind].remove(ref);
}

/** Names those that have no record: `no character named "Ada" or "Ben"`. Null when all have one. */
function noneNamed(kind: VariantKind, refs: string[]): string | null {
  const missing = refs.filter((ref) => !entityRowExists(kind, ref)).map((ref) => `"${ref}"`);
  return missing.length > 0 ? `no ${kind} named ${missing.join(' or ')}` : null;
}

const axisNoun = (axis: VariantAxis): string => (axis === 'persona' ? 'persona' : 'variant');

/** Links two records, which stay two. Linked again, they keep whoever linked them first. */
export function linkEntityVariantPair(
  kind: VariantKind,
  refA: string,
  refB: string,
  actor: BibleActor,
  axis: VariantAxis = kind,
): [string, string] {
  const noun = axisNoun(axis);
  if (refA === refB) throw new Error(`Cannot link a ${kind} as a ${noun} of itself: "${refA}".`);
  const pair = orderedPair(refA, refB);
  if (!hasSeries()) return pair;
  const missing = noneNamed(kind, [refA, refB]);
  if (missing) throw new Error(`Cannot link ${noun}s: ${missing}. Create the ${noun} first.`);
  upsertVariantLink(axis, ...pair, actor);
  return pair;
}

export function unlinkEntityVariantPair(axis: VariantAxis, refA: string, refB: string): void {
  if (hasSeries()) deleteVariantLink(axis, ...orderedPair(refA, refB));
}

/** Keeps the author's answer about a pair. It links nothing and unlinks nothing. */
export function ruleEntityVariantPair(
  kind: VariantKind,
  refA: string,
  refB: string,
  ruling: string,
  reason: string,
  actor: BibleActor,
  axis: VariantAxis = kind,
): [string, string] {
  if (refA === refB) throw new Error(`Cannot rule on a ${kind} against itself: "${refA}".`);
  const pair = orderedPair(refA, refB);
  if (!hasSeries()) return pair;
  const missing = noneNamed(kind, [refA, refB]);
  if (missing) throw new Error(`Cannot rule on ${axisNoun(axis)}s: ${missing}.`);
  upsertVariantRuling(axis, ...pair, ruling, reason, actor);
  return pair;
}

export function clearEntityVariantRuling(axis: VariantAxis, refA: string, refB: string): void {
  if (hasSeries()) deleteVariantRuling(axis, ...orderedPair(refA, refB));
}

/** Everybody else in the record's group, also those that are linked to it through others. */
export function listEntityVariants(axis: VariantAxis, ref: string): string[] {
  const groups = hasSeries() ? closeGroups(listVariantLinks(axis)) : [];
  return groups.find((group) => group.includes(ref))?.filter((other) => other !== ref) ?? [];
}

/** Those of them that exist. The links of a deleted record wait for it to be brought back. */
export const listVariantRecords = (kind: VariantKind, ref: string, axis: VariantAxis = kind): string[] =>
  listEntityVariants(axis, ref).filter((other) => entityRowExists(kind, other));

function problemWithVariant(kind: VariantKind, sourceRef: string, label: string): string | null {
  if (!hasSeries()) return 'no series database is open.';
  const { ok, problem } = validateVariantLabel(label);
  if (!ok) return problem;
  const missing = noneNamed(kind, [sourceRef]);
  if (missing) return `${missing}. Create the ${kind} first.`;
  const key = composeVariantKey(sourceRef, label);
  if (key === sourceRef) {
    return `"${label}" composes back onto "${sourceRef}" itself. Choose a label that distinguishes this variant.`;
  }
  if (entityRowExists(kind, key)) {
    return `a ${kind} named "${key}" already exists. Choose a different label, or open that ${kind} directly.`;
  }
  return null;
}

/** Why a record can have no new version of that label; null when it can. */
export function variantRefusal(kind: VariantKind, sourceRef: string, label: string): string | null {
  const problem = problemWithVariant(kind, sourceRef, label);
  return problem && `Cannot create a variant: ${problem}`;
}

type Fields = Record<string, unknown>;

/** What a record says of itself and the author hasn't refused; not its pictures, its place on the map, or its quotations. */
function describedBy(kind: VariantKind, ref: string): Fields {
  const [record = {}] = withoutRefused<Fields>(kind, [ROWS[kind].get(ref) as Fields]);
  return Object.fromEntries(fieldNames(BIBLE_FIELDS[kind]).map((field) => [field, record[field]]));
}

/** Stored facts begin so: taking a meeting back tells by these words which versions nobody has worked on since. */
const COPIED_FROM = 'Copied from "';

export const isCopiedFact = ({ reasoning }: BibleFact): boolean => reasoning?.startsWith(COPIED_FROM) === true;

/**
 * States what was copied as the author's word, but for what somebody else proposed and she hasn't accepted. No quotation
 * comes along: it speaks of the other version.
 */
function assertCopied(kind: VariantKind, key: string, sourceRef: string, inCanon?: boolean): string[] {
  const record = ROWS[kind].get(key) as Fields;
  const proposals = listFactsForSubject(kind, sourceRef).filter((fact) => !fact.inCanon && !fact.ratified);
  return fieldNames(BIBLE_FIELDS[kind], 'scalar')
    .map((field) => ({ field, assertedValue: record[field] as string }))
    .filter(({ assertedValue }) => assertedValue.trim() !== '')
    .filter(
      (claim) => !proposals.some((fact) => fact.field === claim.field && fact.assertedValue === claim.assertedValue),
    )
    .map(({ field, assertedValue }) => {
      const reasoning = `${COPIED_FROM}${sourceRef}" when this variant was created.`;
      const claim = { subjectKind: kind, subjectRef: key, field, assertedValue, reasoning, inCanon };
      return upsertFact({ ...claim, origin: 'authored', confidence: 'high' }).id;
    });
}

/** Makes a record that is another version of a given one, linked to it. The graph learns of it from the caller. */
export function createEntityVariantCore(
  kind: VariantKind,
  sourceRef: string,
  label: string,
  { copyFields, reason = '', inCanon }: VariantOptions,
  actor: BibleActor,
): VariantCreation {
  const refusal = variantRefusal(kind, sourceRef, label);
  if (refusal) throw new Error(refusal);
  const key = composeVariantKey(sourceRef, label);
  const trimmedReason = reason.trim();
  const fields = copyFields ? describedBy(kind, sourceRef) : {};
  return inTransaction(() => {
    setAsideDeleted(kind, key);
    ROWS[kind].upsert({ ...fields, name: key });
    linkEntityVariantPair(kind, sourceRef, key, actor);
    const writtenFactIds = copyFields ? assertCopied(kind, key, sourceRef, inCanon) : [];
    if (trimmedReason) setVariantReason(kind, key, trimmedReason, actor);
    return {
      key,
      copiedFields: writtenFactIds.length,
      skippedArrayFields: Object.values(fields).filter((value) => Array.isArray(value) && value.length > 0).length,
      reasonRecorded: trimmedReason !== '',
      writtenFactIds,
    };
  });
}
