import { BIBLE_FIELDS, factFields, isCatalogued } from '../../../shared/facts/bibleFields';
import { isNothingThere, serializeFieldValue } from '../../../shared/facts/fieldValues';
import type { BibleActor, BibleSubjectKind, Provenance } from '../../../shared/types/facts/bible';
import type { BibleFact } from '../../../shared/types/facts/facts';
import { inTransaction } from '../../db/database';
import { resolveAuthorship } from '../../db/queries/facts/authorship';
import {
  deleteFactsForSubject,
  listAssertedValues,
  listFactsByIds,
  listFactsForSubject,
  ratifyFactsByIds,
  setFactsCanonicalByIds,
  upsertFact,
} from '../../db/queries/facts/bibleFacts';
import { archiveRecord } from '../../db/queries/facts/supersededQueries';
import { archiveFact } from './replacedValues';

/**
 * What a person saves is the author's word, and the facts must say so. Records are compared as they were stored before
 * and after the save, since it may bring fields that nobody touched.
 */
type StoredRecord = object;

const fieldOf = (record: StoredRecord, field: string): unknown =>
  Object.hasOwn(record, field) ? (record as Record<string, unknown>)[field] : undefined;

const textOf = (record: StoredRecord, field: string): string => serializeFieldValue(fieldOf(record, field));

const factEligibleFields = (kind: BibleSubjectKind): string[] =>
  isCatalogued(kind) ? factFields(BIBLE_FIELDS[kind]) : [];

const assertByAuthor = (subjectKind: BibleSubjectKind, subjectRef: string, field: string, assertedValue: string) =>
  upsertFact({ subjectKind, subjectRef, field, assertedValue, origin: 'authored', confidence: 'high' });

const fieldsWithFact = (kind: BibleSubjectKind, ref: string): Set<string> =>
  new Set(listAssertedValues(kind, ref).map((fact) => fact.field));

export interface AuthoredWriteResult {
  overridden: number;
  archived: number;
  minted: number;
}

/** Of a field that is as it was the author said nothing: what the story tells of it, or proposes for it, stands. */
const saidIn = (recordBefore: StoredRecord, record: StoredRecord): StoredRecord =>
  Object.fromEntries(Object.entries(record).filter(([field]) => textOf(recordBefore, field) !== textOf(record, field)));

/** Tells the facts of a save, all in one transaction. A tool can't speak for the author: its saves change no fact. */
export function recordAuthoredWrite(
  kind: BibleSubjectKind,
  ref: string,
  recordBefore: StoredRecord | null,
  recordAfter: StoredRecord,
  actor: BibleActor,
): AuthoredWriteResult {
  if (actor !== 'human') return { overridden: 0, archived: 0, minted: 0 };
  // In this order: an override changes which values the facts hold, and what it has dealt with is known to have a fact.
  return inTransaction(() => ({
    archived: recordBefore ? archiveNonFactDrift(kind, ref, recordBefore, recordAfter, actor) : 0,
    overridden: recordAuthoredOverrides(kind, ref, saidIn(recordBefore ?? {}, recordAfter), actor),
    minted: mintAuthoredFirstWrite(kind, ref, recordBefore ?? {}, recordAfter),
  }));
}

/**
 * Her word is canon in her own work, also where the old one was a proposal or was taken out of canon: a refusal is of the
 * value that it was given for.
 */
function liftRefusal({ id, inCanon, canonSetBy, origin, assertedValue }: BibleFact, value: string, actor: BibleActor) {
  const isProposal = !canonSetBy && origin !== 'authored';
  if (!inCanon && (isProposal || value !== assertedValue)) setFactsCanonicalByIds([id], true, actor);
}

/**
 * Puts the author's values in the place of those that facts held, which go to the archive with all that spoke for them.
 * In somebody else's work the new value is a proposal.
 */
export function recordAuthoredOverrides(
  kind: BibleSubjectKind,
  ref: string,
  persisted: StoredRecord,
  actor: BibleActor,
): number {
  return inTransaction(() => {
    const { isOriginalAuthor } = resolveAuthorship();
    const spokenOf = listAssertedValues(kind, ref).flatMap(({ id, field }) =>
      typeof fieldOf(persisted, field) === 'string' ? id : [],
    );
    let overridden = 0;
    for (const fact of listFactsByIds(spokenOf)) {
      const { id, field, assertedValue } = fact;
      const value = String(fieldOf(persisted, field));
      if (isOriginalAuthor) liftRefusal(fact, value, actor);
      if (value === assertedValue) continue;
      archiveFact(fact, actor);
      assertByAuthor(kind, ref, field, value);
      if (!isOriginalAuthor) {
        setFactsCanonicalByIds([id], false, actor);
        ratifyFactsByIds([id], false, actor);
      }
      overridden += 1;
    }
    return overridden;
  });
}

/** The record's key and stamps are never values that somebody replaced. */
const NEVER_DRIFTS = ['name', 'createdAt', 'updatedAt'];

/**
 * Archives replaced values that no fact held: there was none, or it spoke of another value, as a proposal does. Where
 * they came from isn't known, and isn't made up.
 */
export function archiveNonFactDrift(
  kind: BibleSubjectKind,
  ref: string,
  recordBefore: StoredRecord,
  recordAfter: StoredRecord,
  actor: BibleActor,
): number {
  return inTransaction(() => {
    const asserted = new Map(listAssertedValues(kind, ref).map((fact) => [fact.field, fact.assertedValue]));
    const changedFields = Object.keys(recordAfter).filter((field) => {
      const oldText = textOf(recordBefore, field);
      if (NEVER_DRIFTS.includes(field) || asserted.get(field) === oldText) return false;
      return !isNothingThere(oldText) && oldText !== textOf(recordAfter, field);
    });
    for (const field of changedFields) {
      const supersededValue = textOf(recordBefore, field);
      archiveRecord({ subjectKind: kind, subjectRef: ref, field, supersededValue, supersededBy: actor });
    }
    return changedFields.length;
  });
}

const isFilled = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

/** Gives a fact to each field that the save filled and that had none. */
function mintAuthoredFirstWrite(
  kind: BibleSubjectKind,
  ref: string,
  recordBefore: StoredRecord,
  recordAfter: StoredRecord,
): number {
  return inTransaction(() => {
    const withFact = fieldsWithFact(kind, ref);
    let minted = 0;
    for (const field of factEligibleFields(kind)) {
      const value = fieldOf(recordAfter, field);
      if (withFact.has(field) || !isFilled(value) || value === textOf(recordBefore, field)) continue;
      assertByAuthor(kind, ref, field, value);
      minted += 1;
    }
    return minted;
  });
}

// Names are joined as they are: a reference is compared whole and never taken apart.
export const relationshipSubjectRef = (from: string, to: string, type: string): string => `${from}|${to}|${type}`;
export const skillSubjectRef = (character: string, skill: string): string => `${character}|${skill}`;

/** Asserts every detail that is given, without comparing: whoever hands it over means it. */
function assertDetails(kind: 'relationship' | 'skill', ref: string, details: StoredRecord): number {
  return inTransaction(() => {
    const { isOriginalAuthor } = resolveAuthorship();
    const facts = listFactsForSubject(kind, ref);
    let factCount = 0;
    for (const field of factEligibleFields(kind)) {
      const value = fieldOf(details, field);
      if (!isFilled(value)) continue;
      const factBefore = facts.find((fact) => fact.field === field);
      if (factBefore && isOriginalAuthor) liftRefusal(factBefore, value, 'human');
      assertByAuthor(kind, ref, field, value);
      factCount += 1;
    }
    return factCount;
  });
}

export const recordAuthoredRelationship = (from: string, to: string, type: string, details?: StoredRecord): number =>
  assertDetails('relationship', relationshipSubjectRef(from, to, type), details ?? {});

export const recordAuthoredSkill = (character: string, skill: string, level: string): number =>
  assertDetails('skill', skillSubjectRef(character, skill), { level });

export const clearRelationshipFacts = (from: string, to: string, type: string, by: Provenance): number =>
  deleteFactsForSubject('relationship', relationshipSubjectRef(from, to, type), by);

export const clearSkillFacts = (character: string, skill: string, by: Provenance): number =>
  deleteFactsForSubject('skill', skillSubjectRef(character, skill), by);
