import { groupBy } from '../../../../shared/common/groupBy';
import { survivingNames } from '../../../../shared/identity/survivingNames';
import { orderedPair } from '../../../../shared/records/variantGroups';
import { composeVariantKey } from '../../../../shared/records/variantNames';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import { inTransaction, stampSubjectCanon } from '../../../db/database';
import { listSettledFields } from '../../../db/queries/facts/bibleFacts';
import { listNamesOutsideCanon } from '../../../db/queries/facts/subjectQueue';
import { deleteProfileRow, getProfileRow, insertProfileRow } from '../../../db/queries/identity/profileRows';
import { getCandidate, listDecided } from '../../../db/queries/ingestion/candidates';
import { listMergeCanonicals } from '../../../db/queries/map/containmentEdges';
import { upsertCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import { upsertVariantLink } from '../../../db/queries/records/variants/entityVariants';
import { moveNameForGood } from '../../identity/identityMerge';
import { dispositionIsCanon, resolveIngestDisposition } from '../ingestDisposition';
import { currentName, underCurrentNames } from '../names/currentNames';
import { CREATED, isUnruled, worldOf } from '../otherWorlds';

/**
 * Another world's text may be read before her own book, and its people have their plain names then. Once a text of this
 * world tells of them, the names are free for it, and whoever bore them goes on as the variant that the other order makes.
 */

type Approved = Pick<IngestionCandidate, 'id' | 'candidateType' | 'title' | 'runId' | 'documentId'>;

/** Parts candidates by whose world they tell of. Hers are promoted first, so that another world's people find them. */
export function partByWorld<One extends Approved>(batch: readonly One[]): { here: One[]; elsewhere: One[] } {
  const worlds = new Map<string, string | null>();
  const parts: { here: One[]; elsewhere: One[] } = { here: [], elsewhere: [] };
  for (const candidate of batch) {
    const source = `${candidate.runId} ${candidate.documentId}`;
    if (!worlds.has(source)) worlds.set(source, worldOf(candidate));
    parts[worlds.get(source) === null ? 'here' : 'elsewhere'].push(candidate);
  }
  return parts;
}

/**
 * The other world that a character is of, by any name that they had; null where a text of this world has told of them, or where she has
 * ruled on them or written of them.
 */
function worldBehind(name: string, formerNames: readonly string[]): string | null {
  if (!isUnruled('character', name)) return null;
  const findings = [name, ...formerNames].flatMap((each) => listDecided('character', each));
  const worlds = findings.flatMap((one) => (one.promotedAt ? [worldOf(one)] : []));
  const world = worlds.includes(null) ? null : worlds.at(-1);
  return world && listSettledFields('character', name).length === 0 ? world : null;
}

/**
 * Makes a character what they would be had her own book been read first: that world's version, as in "Mara (The Salt Road)". Where her
 * text only names Mara, in a tie or a scene, it still needs a record of the plain name.
 */
function becomeVariant(name: string, world: string, isOnlyNamed: boolean): boolean {
  const [variant, row] = [composeVariantKey(name, world), getProfileRow('character', name)];
  if (!row || getProfileRow('character', variant)) return false;
  inTransaction(() => {
    insertProfileRow('character', { ...row, name: variant });
    moveNameForGood({ kind: 'character', losing: name, canonical: variant });
    deleteProfileRow('character', name);
    if (isOnlyNamed) {
      upsertCharacterProfile({ name });
      stampSubjectCanon('character', name, true, CREATED);
    }
    upsertVariantLink('character', ...orderedPair(name, variant), 'tool');
  });
  return true;
}

/** Whom a finding of hers names in its fields, of those that are asked for. */
function listNamed({ id }: Approved, isAskedFor: (name: string) => boolean): string[] {
  const finding = getCandidate(id);
  const names: string[] = [];
  if (!finding) return names;
  underCurrentNames(finding, (kinds, name) => {
    const characterName = kinds.includes('character') ? currentName(['character'], name) : '';
    if (isAskedFor(characterName)) names.push(characterName);
    return name;
  });
  return names.length > 0 && dispositionIsCanon(resolveIngestDisposition(finding)) ? names : [];
}

/**
 * Frees the plain names that these candidates of hers need and another world's characters have. Answers whether anybody was renamed, and
 * the graph has to be filled anew.
 */
export function freeNamesFor(candidates: readonly Approved[]): boolean {
  const pairsByName = groupBy([...survivingNames(listMergeCanonicals('character'))], ([, now]) => now);
  const formerNames = (name: string): string[] => (pairsByName.get(name) ?? []).map(([old]) => old);
  const worlds = new Map(
    listNamesOutsideCanon('character').map((name) => [name, worldBehind(name, formerNames(name))]),
  );
  const isElsewhere = (name: string): boolean => Boolean(worlds.get(name));
  if (![...worlds.keys()].some(isElsewhere)) return false;
  const isCharacter = ({ candidateType }: Approved): boolean => candidateType === 'character';
  const titles = new Set(candidates.filter(isCharacter).map(({ title }) => currentName(['character'], title)));
  const names = new Set(candidates.flatMap((one) => (isCharacter(one) ? [] : listNamed(one, isElsewhere))));
  const moved = [...worlds].filter(
    ([name, world]) => world && (titles.has(name) || names.has(name)) && becomeVariant(name, world, !titles.has(name)),
  );
  return moved.length > 0;
}
