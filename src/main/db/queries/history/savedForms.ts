import { eq, getTableColumns } from 'drizzle-orm';
import { inNameOrder } from '../../../../shared/common/collator';
import { otherOf } from '../../../../shared/records/variantGroups';
import { type HistoryKind, isPictured, type SavedForm } from '../../../../shared/types/facts/history';
import type { CharacterTie } from '../../../../shared/types/records/character';
import type { SavedImage } from '../../../../shared/types/records/image';
import type { VariantRuling } from '../../../../shared/types/records/variants';
import { getDatabase, getRawDatabase, hasSeries, schema } from '../../database';
import { subjectCanonTable } from '../../subjectCanon';
import { SUBJECT_ROWS } from '../facts/subjectRows';
import { savedImagesOf } from '../pictures/entityImages';
import { listDurableRelationshipsFor } from '../records/characters/characterRelationships';
import { listSkillsFor } from '../records/characters/characterSkills';
import { listVariantLinksFor, listVariantRulings } from '../records/variants/entityVariants';

/**
 * Records as History keeps them: the row as it is stored, with what hangs on it. A link, a tie or a picture is part of
 * each record it touches, so that changing it changes them.
 */

/** The axis on which characters are faces of one person. */
export const PERSONA = 'persona';

/** Whatever hangs on records, by kind or axis and by name. */
export interface RelatedRows {
  skills(name: string): { skillName: string; level: string }[];
  ties(name: string): CharacterTie[];
  images(kind: string, name: string): SavedImage[];
  links(axis: string, name: string): string[];
  rulings(name: string): VariantRuling[];
}

const FOUND_ONE_BY_ONE: RelatedRows = {
  skills: listSkillsFor,
  ties: listDurableRelationshipsFor,
  images: savedImagesOf,
  links: listVariantLinksFor,
  rulings: (name) => listVariantRulings(PERSONA).filter(({ refA, refB }) => refA === name || refB === name),
};

const sortedBy = <Entry>(entries: Entry[], textOf: (entry: Entry) => string): Entry[] =>
  entries.toSorted((one, other) => inNameOrder(textOf(one), textOf(other)));

/** The key of a tie: there is one of a type from one character to another. */
export const tieKey = ({ from, to, type }: Pick<CharacterTie, 'from' | 'to' | 'type'>): string =>
  `${from}|${to}|${type}`;

/** Completes a row with what hangs on it. */
export function savedForm(kind: string, row: SavedForm, relatedRows: RelatedRows): SavedForm {
  if (!isPictured(kind)) return row;
  const name = row.name as string;
  const images = relatedRows.images(kind, name);
  const realities = relatedRows.links(kind, name).toSorted(inNameOrder);
  if (kind !== 'character') return { ...row, images, realities };
  return {
    ...row,
    skills: sortedBy(
      relatedRows.skills(name).map(({ skillName, level }) => ({ name: skillName, level })),
      (skill) => skill.name,
    ),
    relationships: sortedBy(relatedRows.ties(name), tieKey),
    images,
    realities,
    faces: relatedRows.links(PERSONA, name).toSorted(inNameOrder),
    faceRulings: sortedBy(
      relatedRows.rulings(name).map(({ ruling, reason, ...pair }) => ({ with: otherOf(pair, name), ruling, reason })),
      (answer) => answer.with,
    ),
  };
}

/** The records whose saved forms name this one: its ties, its links, and those about whom the author ruled with it. */
export function refsNaming(kind: string, name: string): string[] {
  if (!isPictured(kind)) return [];
  const { ties, links, rulings } = FOUND_ONE_BY_ONE;
  if (kind !== 'character') return links(kind, name);
  return [
    ...ties(name).flatMap(({ from, to }) => [from, to]),
    ...links(kind, name),
    ...links(PERSONA, name),
    ...rulings(name).map((pair) => otherOf(pair, name)),
  ];
}

function rowOf(kind: HistoryKind, ref: string): SavedForm | undefined {
  if (!hasSeries()) return undefined;
  if (kind !== 'draft') return SUBJECT_ROWS[kind]?.(ref);
  const { chapterId: _notTheAuthors, ...columns } = getTableColumns(schema.drafts);
  return getDatabase().select(columns).from(schema.drafts).where(eq(schema.drafts.filename, ref)).get();
}

export const recordExists = (kind: HistoryKind, ref: string): boolean => rowOf(kind, ref) !== undefined;

/** A record as it stands; null when there is none, or no series to look in. */
export function savedRowOf(kind: HistoryKind, ref: string): SavedForm | null {
  const row = rowOf(kind, ref);
  return row ? savedForm(kind, row, FOUND_ONE_BY_ONE) : null;
}

/** What still hangs on a name that no record has, such as a link that the other record keeps. */
export const leftoverForm = (kind: HistoryKind, name: string): SavedForm => savedForm(kind, { name }, FOUND_ONE_BY_ONE);

/** Gives a record back the standing in canon that it was saved with: never more of it, never less. */
export function restoreCanonStanding(
  kind: HistoryKind,
  ref: string,
  { inCanon, canonSetAt, canonSetBy }: SavedForm,
): void {
  const table = subjectCanonTable(kind);
  if (!table || inCanon === undefined) return;
  getRawDatabase()
    .prepare(`UPDATE ${table} SET in_canon = ?, canon_set_at = ?, canon_set_by = ? WHERE name = ?`)
    .run(inCanon ? 1 : 0, canonSetAt || null, canonSetBy || null, ref);
}
