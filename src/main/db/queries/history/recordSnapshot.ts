/*
 * Copies the tables of some kinds of record, and those whose rows hang on them, so that records
 * can be compared after a write. The snapshot has to be taken before that write. `listChanged`
 * then finds the names touched in any copied table and yields a record for each, whose form can be
 * built for either moment. `forget` drops the copies that these reads rest on, so it comes last.
 */
import { inGroupsOf } from '../../../../shared/common/inGroupsOf';
import { otherOf } from '../../../../shared/records/variantGroups';
import type { SavedForm } from '../../../../shared/types/facts/history';
import { getDatabase, schema } from '../../database';
import { type ListedKind, RECORD_TABLES } from '../common/recordTables';
import { IMAGE_ORDER, savedImageOf } from '../pictures/entityImages';
import { tieOf } from '../records/characters/characterRelationships';
import { PERSONA, type RelatedRows, savedForm } from './savedForms';
import { changedOwners, copyTable, forgetCopy, type Moment, recordsByOwner } from './tableSnapshots';

/** All records of some kinds as they stood at one moment, to see later which of them changed and how. */

export const namesIn = (kind: ListedKind): Set<string> =>
  new Set(
    getDatabase()
      .select({ name: RECORD_TABLES[kind].name })
      .from(RECORD_TABLES[kind])
      .all()
      .map(({ name }) => name),
  );

/** What hangs on records beside their own rows. */
const copyRelatedTables = () => ({
  skills: copyTable(schema.characterSkills, ['charRef']),
  ties: copyTable(schema.characterRelationships, ['fromRef', 'toRef']),
  images: copyTable(schema.entityImages, ['ref'], IMAGE_ORDER),
  links: copyTable(schema.entityVariants, ['refA', 'refB']),
  rulings: copyTable(schema.entityVariantRulings, ['refA', 'refB']),
});
type RelatedTables = ReturnType<typeof copyRelatedTables>;

/**
 * Reads each related table once for the whole group; the functions returned only look names up in
 * the results.
 */
function relatedRowsAt(when: Moment, related: RelatedTables, names: readonly string[]): RelatedRows {
  const skills = recordsByOwner(related.skills, when, names);
  const ties = recordsByOwner(related.ties, when, names);
  const images = recordsByOwner(related.images, when, names);
  const links = recordsByOwner(related.links, when, names);
  const rulings = recordsByOwner(related.rulings, when, names);
  // Rows are grouped by name alone, so records of different kinds that share a name would get each
  // other's rows without this filter.
  const isOf = (kind: string) => (row: { kind: string }) => row.kind === kind;
  return {
    skills: (name) => skills.get(name) ?? [],
    ties: (name) => (ties.get(name) ?? []).map(tieOf),
    images: (kind, name) => (images.get(name) ?? []).filter(isOf(kind)).map(savedImageOf),
    links: (axis, name) => (links.get(name) ?? []).filter(isOf(axis)).map((pair) => otherOf(pair, name)),
    rulings: (name) => (rulings.get(name) ?? []).filter(isOf(PERSONA)),
  };
}

interface ChangedRecord {
  kind: ListedKind;
  ref: string;
  /** Null when there was no record of the name. */
  formAt(when: Moment): SavedForm | null;
}

interface RecordSnapshot {
  /** The records that may have changed since; every other one is as it was. Their rows are read some hundred at a time. */
  listChanged(): Iterable<ChangedRecord>;
  /** To be called when nobody asks any more. */
  forget(): void;
}

const NAMES_AT_ONCE = 500;

export function takeRecordSnapshot(kinds: readonly ListedKind[]): RecordSnapshot {
  const records = kinds.map((kind) => ({
    kind,
    copy: copyTable<(typeof RECORD_TABLES)[ListedKind]>(RECORD_TABLES[kind], ['name']),
  }));
  const related = copyRelatedTables();
  const relatedCopies = Object.values(related);

  function* listChanged(): Iterable<ChangedRecord> {
    // These names come without a kind, so they are added to the set of every kind. That may list a
    // record that didn't change, but misses none.
    const relatedNames = relatedCopies.flatMap(changedOwners);
    const namesOfKinds = records.map(({ copy }) => new Set([...changedOwners(copy), ...relatedNames]));
    // A name that occurs in several kinds is read in one group only. With 1,200 names the groups
    // are 500, 500 and 200.
    const allNames = [...new Set(namesOfKinds.flatMap((names) => [...names]))];
    // Being a generator, it reads a group only when the caller gets to it, so the copies must
    // outlast the loop.
    for (const group of inGroupsOf(allNames, NAMES_AT_ONCE)) yield* changedAmong(group, namesOfKinds);
  }

  function changedAmong(group: readonly string[], namesOfKinds: readonly ReadonlySet<string>[]): ChangedRecord[] {
    const relatedRows = { before: relatedRowsAt('before', related, group), now: relatedRowsAt('now', related, group) };
    // `at` ties a kind to its set of names, so both arrays have to keep the same order.
    return records.flatMap(({ kind, copy }, at) => {
      const names = group.filter((name) => namesOfKinds[at]?.has(name));
      if (names.length === 0) return [];
      const rows = { before: recordsByOwner(copy, 'before', names), now: recordsByOwner(copy, 'now', names) };
      // Names from both moments are needed: a new record has rows only now, a deleted one only
      // before. A renamed record shows up as two, the old name and the new. A name without a row
      // of this kind at either moment is dropped.
      return [...new Set([...rows.now.keys(), ...rows.before.keys()])].map((ref) => ({
        kind,
        ref,
        formAt(when) {
          const [row] = rows[when].get(ref) ?? [];
          return row ? savedForm(kind, row, relatedRows[when]) : null;
        },
      }));
    });
  }

  return {
    listChanged,
    forget(): void {
      for (const copy of [...records.map(({ copy }) => copy), ...relatedCopies]) forgetCopy(copy);
    },
  };
}
