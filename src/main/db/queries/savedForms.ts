import { eq } from 'drizzle-orm';
import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import { inNameOrder } from '../../../shared/collator';
import { subjectQueueId } from '../../../shared/subjectQueueId';
import type { CharacterTie } from '../../../shared/types/character';
import { type HistoryKind, isPictured, PICTURED_KINDS, type SavedForm } from '../../../shared/types/history';
import type { SavedImage } from '../../../shared/types/image';
import type { VariantRuling } from '../../../shared/types/variants';
import { getDatabase, isDatabaseInForce, schema } from '../database';
import { listAllDurableRelationships, listDurableRelationshipsFor } from './characterRelationships';
import { listCharacterSkills, listSkillsFor } from './characterSkills';
import { listImagesOfKind, savedImageOf, savedImagesOf } from './entityImages';
import { listVariantLinks, listVariantLinksFor, listVariantRulings } from './entityVariants';
import { SUBJECT_ROWS } from './subjectRows';

/**
 * Records as History keeps them: the row as it is stored, with what hangs on it. A link, a tie or a picture is part of
 * each record it touches, so that changing it changes them.
 */

/** The axis on which characters are faces of one person. */
const PERSONA = 'persona';

/** Whatever hangs on records, by kind or axis and by name. */
interface Belongings {
  skills(name: string): { skillName: string; level: string }[];
  ties(name: string): CharacterTie[];
  images(kind: string, name: string): SavedImage[];
  links(axis: string, name: string): string[];
  rulings(name: string): VariantRuling[];
}

const FOUND_ONE_BY_ONE: Belongings = {
  skills: listSkillsFor,
  ties: listDurableRelationshipsFor,
  images: savedImagesOf,
  links: listVariantLinksFor,
  rulings: (name) => listVariantRulings(PERSONA).filter(({ refA, refB }) => refA === name || refB === name),
};

/** Groups entries under each of their names, and answers what stands under one. */
function byName<Entry>(entries: Entry[], namesOf: (entry: Entry) => string[]): (name: string) => Entry[] {
  const groups = new Map<string, Entry[]>();
  for (const entry of entries) {
    for (const name of new Set(namesOf(entry))) {
      const group = groups.get(name);
      if (group) group.push(entry);
      else groups.set(name, [entry]);
    }
  }
  return (name) => groups.get(name) ?? [];
}

const bothEnds = ({ refA, refB }: { refA: string; refB: string }): string[] => [refA, refB];

/** Reads every table once, for whoever goes through all records. */
function readAllBelongings(): Belongings {
  const images = new Map(
    PICTURED_KINDS.map((kind) => [kind as string, byName(listImagesOfKind(kind), ({ ref }) => [ref])]),
  );
  const links = new Map(
    [...PICTURED_KINDS, PERSONA].map((axis) => [axis as string, byName(listVariantLinks(axis), bothEnds)]),
  );
  return {
    skills: byName(listCharacterSkills(), ({ charRef }) => [charRef]),
    ties: byName(listAllDurableRelationships(), ({ from, to }) => [from, to]),
    images: (kind, name) => (images.get(kind)?.(name) ?? []).map(savedImageOf),
    links: (axis, name) => (links.get(axis)?.(name) ?? []).map(({ refA, refB }) => (refA === name ? refB : refA)),
    rulings: byName(listVariantRulings(PERSONA), bothEnds),
  };
}

const sortedBy = <Entry>(entries: Entry[], textOf: (entry: Entry) => string): Entry[] =>
  entries.toSorted((one, other) => inNameOrder(textOf(one), textOf(other)));

/** The key of a tie: there is one of a type from one character to another. */
export const tieKey = ({ from, to, type }: Pick<CharacterTie, 'from' | 'to' | 'type'>): string =>
  `${from}|${to}|${type}`;

/** Completes a row with what hangs on it. Copying thousands of rows would take longer than reading them. */
function savedForm(kind: string, row: SavedForm, belongings: Belongings): SavedForm {
  if (!isPictured(kind)) return row;
  const name = row.name as string;
  const images = belongings.images(kind, name);
  const realities = belongings.links(kind, name).toSorted(inNameOrder);
  if (kind !== 'character') return Object.assign(row, { images, realities });
  return Object.assign(row, {
    skills: sortedBy(
      belongings.skills(name).map(({ skillName, level }) => ({ name: skillName, level })),
      (skill) => skill.name,
    ),
    relationships: sortedBy(belongings.ties(name), tieKey),
    images,
    realities,
    faces: belongings.links(PERSONA, name).toSorted(inNameOrder),
    faceRulings: sortedBy(
      belongings
        .rulings(name)
        .map(({ refA, refB, ruling, reason }) => ({ with: refA === name ? refB : refA, ruling, reason })),
      (answer) => answer.with,
    ),
  });
}

function rowOf(kind: HistoryKind, ref: string): SavedForm | undefined {
  if (!isDatabaseInForce()) return undefined;
  if (kind !== 'draft') return SUBJECT_ROWS[kind]?.(ref);
  return getDatabase().select().from(schema.drafts).where(eq(schema.drafts.filename, ref)).get();
}

export const recordExists = (kind: HistoryKind, ref: string): boolean => rowOf(kind, ref) !== undefined;

/** A record as it stands; null when there is none, or no series to look in. */
export function savedRowOf(kind: HistoryKind, ref: string): SavedForm | null {
  const row = rowOf(kind, ref);
  return row ? savedForm(kind, row, FOUND_ONE_BY_ONE) : null;
}

const TABLES = {
  character: schema.characterProfiles,
  location: schema.locationProfiles,
  prop: schema.propProfiles,
  secret: schema.secretProfiles,
  story_arc: schema.storyArcs,
  role: schema.roles,
  reference: schema.referenceNotes,
  lexicon: schema.lexiconTerms,
} satisfies Partial<Record<HistoryKind, SQLiteTable>>;
export type ListedKind = keyof typeof TABLES;

export interface SavedRecord {
  kind: ListedKind;
  ref: string;
  form: SavedForm;
}

/** Every record of the kinds, one kind after the other, under the kind and the name. */
export function listSavedRecords(kinds: readonly ListedKind[]): Map<string, SavedRecord> {
  if (!isDatabaseInForce()) return new Map();
  const belongings = readAllBelongings();
  return new Map(
    kinds.flatMap((kind) =>
      getDatabase()
        .select()
        .from(TABLES[kind])
        .all()
        .map((row) => [
          subjectQueueId(kind, row.name),
          { kind, ref: row.name, form: savedForm(kind, row, belongings) },
        ]),
    ),
  );
}

export const namesIn = (kind: ListedKind): Set<string> =>
  new Set(
    isDatabaseInForce()
      ? getDatabase()
          .select({ name: TABLES[kind].name })
          .from(TABLES[kind])
          .all()
          .map(({ name }) => name)
      : [],
  );
