import { contestsAmong, countFilled, filledText } from '../../../../shared/identity/filledValues';
import { PROFILE_TABLE } from '../../../../shared/identity/nameSites';
import {
  countByValue,
  countOrphanCharacterFacts,
  readOr,
  stampsByName,
} from '../../../db/queries/identity/censusCounts';
import { getProfileRow } from '../../../db/queries/identity/profileRows';
import { countRowsOf, tableExists } from '../../../db/queries/identity/tableRows';
import { CENSUS_NON_CONTENT_COLUMNS, contentColumns, listSuspectRows, listUnrowedRefs } from '../nameTriage';
import { BODY_COLUMNS, censusBody, censusBodyKind, censusUnlinkedBodies } from './bodies';
import { censusContestedScalars } from './contestedScalars';
import { auditStorage } from './storageAudit';

/** Names of characters that may be one person, under a label for each such group. */
export type NameGroups = ReadonlyMap<string, readonly string[]>;

const CENSUS_TABLES = [PROFILE_TABLE.character, 'event_participants', 'entity_variants', 'identity_merges'];

export type GroupCensus = ReturnType<typeof censusGroup>;

/** What the records of a group would gain, and where they would disagree, if they were one. */
export function censusGroup(label: string, names: readonly string[], content: readonly string[]) {
  const records = names.map((name) => (tableExists(PROFILE_TABLE.character) ? getProfileRow('character', name) : null));
  const rows = records.filter((row) => row !== null);
  const deepest = Math.max(0, ...rows.map((row) => countFilled(row, content)));
  const combined = content.filter((column) => rows.some((row) => filledText(row[column]))).length;
  const { contested, classCounts, arrayFields } = contestsAmong(rows, content);
  return {
    label,
    present: names.filter((_, at) => records[at]),
    absent: names.filter((_, at) => !records[at]),
    deepest,
    combined,
    gain: combined - deepest,
    conflicts: contested.length,
    conflictFields: contested.map(({ field }) => field),
    classCounts,
    arrayFields,
  };
}

export const todayInUtc = (): string => new Date().toISOString().slice(0, 10);

export const countVariantsByKind = (): Record<string, number> =>
  Object.fromEntries(countByValue('entity_variants', 'kind'));

export type CorpusCensus = ReturnType<typeof censusCorpus>;

/** How names, aliases and identity decisions stand in the series in force. It only reads. */
export function censusCorpus(label: string, groups: NameGroups) {
  const content = contentColumns();
  const mergesByVerdict = readOr<Record<string, number>>({}, () =>
    Object.fromEntries(countByValue('identity_merges', 'verdict')),
  );
  return {
    label,
    readOn: todayInUtc(),
    profiles: readOr(0, () => countRowsOf(PROFILE_TABLE.character)),
    stampedRefs: readOr(0, () => stampsByName('character').size),
    // The lengths of the author's own lists, so that the two can't disagree.
    refsWithNoProfile: listUnrowedRefs('character').length,
    suspectRows: listSuspectRows('character').length,
    variantsByKind: countVariantsByKind(),
    mergesByVerdict,
    disownedRefs: mergesByVerdict.disown ?? 0,
    orphanFacts: readOr(0, countOrphanCharacterFacts),
    storage: auditStorage(),
    body: censusBody(content),
    bodyKind: censusBodyKind(content),
    unlinkedBodies: censusUnlinkedBodies(content),
    contested: censusContestedScalars(BODY_COLUMNS, CENSUS_NON_CONTENT_COLUMNS),
    groups: [...groups].map(([name, members]) => censusGroup(name, members, content)),
    missingTables: CENSUS_TABLES.filter((table) => !tableExists(table)),
  };
}
