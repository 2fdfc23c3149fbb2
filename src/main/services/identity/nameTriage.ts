import { inNameOrder } from '../../../shared/common/collator';
import { countFilled } from '../../../shared/identity/filledValues';
import { PARTICIPANT_KIND, PROFILE_TABLE } from '../../../shared/identity/nameSites';
import { classifySuspectName } from '../../../shared/identity/suspectNames';
import type { MergeSubjectKind } from '../../../shared/types/identity/identity';
import type { SuspectName, TriageCounts, TriageEntry, UnrowedRef } from '../../../shared/types/identity/nameTriage';
import { NON_DESCRIPTION_SQL_COLUMNS } from '../../db/database';
import { countByValue, readOr, stampsByName } from '../../db/queries/identity/censusCounts';
import { getProfileRow } from '../../db/queries/identity/profileRows';
import { listTexts, tableColumns, tableExists } from '../../db/queries/identity/tableRows';
import { listVariantLinks } from '../../db/queries/records/variants/entityVariants';

/** The author's worklist: names without a record, and records whose name may not be one person or place. */

export const CENSUS_NON_CONTENT_COLUMNS = [...NON_DESCRIPTION_SQL_COLUMNS, 'id', 'series_id', 'ratified'];

export const contentColumns = (table = PROFILE_TABLE.character): string[] =>
  tableColumns(table).filter((column) => !CENSUS_NON_CONTENT_COLUMNS.includes(column));

/** The names of one kind: those of its records, and those that events use. */
interface Names {
  kind: MergeSubjectKind;
  recordNames: Set<string>;
  stamps: Map<string, number>;
}

function listFrom<Entry>(kind: MergeSubjectKind, build: (names: Names) => Entry[]): Entry[] {
  const table = PROFILE_TABLE[kind];
  if (!tableExists(table)) return [];
  return readOr([], () =>
    build({ kind, recordNames: new Set(listTexts(table, 'name')), stamps: stampsByName(PARTICIPANT_KIND[kind]) }),
  );
}

const hardestFirst = (a: TriageEntry | SuspectName, b: TriageEntry | SuspectName): number =>
  b.stamps - a.stamps || b.filled - a.filled || inNameOrder(a.ref, b.ref);

function unrowedRefs({ kind, recordNames, stamps }: Names): UnrowedRef[] {
  // No other verdict silences a name: one that was only kept apart from its like still has no record.
  const disowned = countByValue('identity_merges', 'losing_ref', { subject_kind: kind, verdict: 'disown' });
  return [...stamps]
    .filter(([ref]) => !recordNames.has(ref) && !disowned.has(ref))
    .map(([ref, count]) => {
      const { shape = null, inner = '', innerIsKnown = false } = classifySuspectName(ref, recordNames) ?? {};
      return { ref, stamps: count, shape, inner, innerIsKnown };
    })
    .sort((a, b) => b.stamps - a.stamps);
}

/** Those that are somebody's other version or face by now: what their brackets mean has been said. */
const linkedNames = (kind: MergeSubjectKind): Set<string> => {
  const axes = kind === 'character' ? [kind, 'persona'] : [kind];
  const links = readOr([], () => axes.flatMap(listVariantLinks));
  return new Set(links.flatMap(({ refA, refB }) => [refA, refB]));
};

function suspectRows({ kind, recordNames, stamps }: Names): SuspectName[] {
  const columns = contentColumns(PROFILE_TABLE[kind]);
  const explainedNames = linkedNames(kind);
  return [...recordNames]
    .flatMap((name) => {
      const suspect = classifySuspectName(name, recordNames);
      if (!suspect || (suspect.inner !== '' && explainedNames.has(name))) return [];
      // Whole records are wide and few are suspect, so only theirs are read.
      return {
        ...suspect,
        filled: countFilled(getProfileRow(kind, name) ?? {}, columns),
        stamps: stamps.get(name) ?? 0,
      };
    })
    .sort(hardestFirst);
}

export const listRecordNames = (kind: MergeSubjectKind): string[] =>
  listTexts(PROFILE_TABLE[kind], 'name').filter((name) => name !== '');

export const listUnrowedRefs = (kind: MergeSubjectKind): UnrowedRef[] => listFrom(kind, unrowedRefs);

export const listSuspectRows = (kind: MergeSubjectKind): SuspectName[] => listFrom(kind, suspectRows);

export const listTriage = (kind: MergeSubjectKind): TriageEntry[] =>
  listFrom<TriageEntry>(kind, (names) => [
    ...unrowedRefs(names).map((entry) => ({ population: 'unrowed' as const, ...entry, filled: 0 })),
    ...suspectRows(names).map((entry) => ({ population: 'row' as const, ...entry })),
  ]).sort(hardestFirst);

export const countTriage = (): TriageCounts => ({
  character: listTriage('character').length,
  location: listTriage('location').length,
});
