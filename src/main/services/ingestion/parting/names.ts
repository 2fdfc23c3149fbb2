import { groupBy } from '../../../../shared/common/groupBy';
import { lookedUp } from '../../../../shared/common/lookedUp';
import { survivingNames } from '../../../../shared/identity/survivingNames';
import type { MergeSubjectKind } from '../../../../shared/types/identity/identity';
import type { IdentityMergeEntry } from '../../../../shared/types/identity/identityLedger';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import { listMergeCanonicals } from '../../../db/queries/map/containmentEdges';
import { RENAME_IDENTITY_CLASS } from '../../identity/rename';
import { latestName, underCurrentNames } from '../names/currentNames';
import { readGivenNames } from '../names/givenNames';

/** Whom the texts mean once merges are undone. */

/** Several subjects that were one. */
export interface Joined {
  kind: MergeSubjectKind;
  /** What the one was called. */
  standing: string;
  /** Their own names, first that of the record which took in the others. */
  names: readonly [string, ...string[]];
}

/** Tells from the merges to be undone which subjects were one, and under which name. */
export function listJoined(undone: readonly IdentityMergeEntry[]): Joined[] {
  const renames = undone.filter(({ identityClass }) => identityClass === RENAME_IDENTITY_CLASS);
  const merges = undone.filter((one) => !renames.includes(one));
  return [...groupBy(merges, (one) => `${one.subjectKind} ${one.canonicalRef}`).values()].flatMap((group) => {
    const [first] = group;
    if (!first) return [];
    const { subjectKind: kind, canonicalRef: keeper } = first;
    // An absorb may have given the one record the name of the other.
    const rename = renames.find((one) => one.subjectKind === kind && one.losingRef === keeper);
    const names: Joined['names'] = [keeper, ...group.map(({ losingRef }) => losingRef)];
    return { kind, standing: rename?.canonicalRef ?? keeper, names };
  });
}

/** A finding under the names that it has without some merges, and all of those names of one kind. */
export interface Told {
  finding: IngestionCandidate;
  names: string[];
}

type Merge = Pick<IdentityMergeEntry, 'losingRef' | 'canonicalRef' | 'createdAt'>;
const isSame = (a: Merge, b: Merge): boolean =>
  a.losingRef === b.losingRef && a.canonicalRef === b.canonicalRef && a.createdAt === b.createdAt;

/** Gives a function that reads a finding as if some merges had never been. */
export function createReaderWithout(kind: MergeSubjectKind, undone: readonly Merge[]) {
  const merges = listMergeCanonicals(kind).filter((merge) => !undone.some((one) => isSame(one, merge)));
  const survivors = survivingNames(merges);
  const givenNamesIn = lookedUp(readGivenNames);
  return (finding: IngestionCandidate): Told => {
    const names: string[] = [];
    const { payload } = underCurrentNames(finding, (kinds, name) => {
      if (!kinds.includes(kind)) return name;
      const herName = latestName(kind, name) === name ? givenNamesIn(finding.documentId)(kinds, name).name : name;
      const survivor = survivors.get(herName) ?? herName;
      names.push(survivor);
      return survivor;
    });
    return { finding: { ...finding, payload }, names };
  };
}
