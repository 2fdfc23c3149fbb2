import { orderedPair } from '../../../../shared/records/variantGroups';
import { composeVariantKey } from '../../../../shared/records/variantNames';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import { inTransaction } from '../../../db/database';
import { listSettledFields } from '../../../db/queries/facts/bibleFacts';
import { listNamesOutsideCanon } from '../../../db/queries/facts/subjectQueue';
import { deleteProfileRow, getProfileRow, insertProfileRow } from '../../../db/queries/identity/profileRows';
import { listDecided } from '../../../db/queries/ingestion/candidates';
import { listMergeCanonicals } from '../../../db/queries/map/containmentEdges';
import { upsertVariantLink } from '../../../db/queries/records/variants/entityVariants';
import { moveNameForGood } from '../../identity/identityMerge';
import { currentName } from './currentNames';
import { isUnruled, worldOf } from './ingestRouting';

/**
 * Another world's text may be read before her own book, and its people have their plain names then. Once a text of this
 * world tells of them, the names are free for it, and whoever bore them goes on as the variant that the other order makes.
 */

type Approved = Pick<IngestionCandidate, 'candidateType' | 'title' | 'runId' | 'documentId'>;

/** What waits together is promoted in this order, so that another world's people find hers. */
export function partByWorld<One extends Approved>(batch: readonly One[]): { here: One[]; elsewhere: One[] } {
  const worlds = new Map<string, string | null>();
  const parts: { here: One[]; elsewhere: One[] } = { here: [], elsewhere: [] };
  for (const one of batch) {
    const source = `${one.runId} ${one.documentId}`;
    if (!worlds.has(source)) worlds.set(source, worldOf(one));
    parts[worlds.get(source) === null ? 'here' : 'elsewhere'].push(one);
  }
  return parts;
}

/** The world that a character is of, unless another text has told of them, or the author has had a hand in it. */
function worldBehind(name: string): string | null {
  const worlds = listDecided('character', name).flatMap((one) => (one.promotedAt ? [worldOf(one)] : []));
  const first = worlds.includes(null) ? null : worlds.at(-1);
  if (!first || !isUnruled('character', name) || listSettledFields('character', name).length > 0) return null;
  const isDecided = listMergeCanonicals('character').some((merge) => Object.values(merge).includes(name));
  return isDecided ? null : first;
}

function becomeVariant(name: string, world: string): boolean {
  const [variant, row] = [composeVariantKey(name, world), getProfileRow('character', name)];
  if (!row || variant === name || getProfileRow('character', variant)) return false;
  inTransaction(() => {
    insertProfileRow('character', { ...row, name: variant });
    moveNameForGood({ kind: 'character', losing: name, canonical: variant });
    deleteProfileRow('character', name);
    upsertVariantLink('character', ...orderedPair(name, variant), 'tool');
  });
  return true;
}

/** Makes room for the characters of whom these tell. Answers whether anybody moved, and the graph has to be filled anew. */
export function freeNamesFor(here: readonly Approved[]): boolean {
  const outside = new Set(listNamesOutsideCanon('character'));
  if (outside.size === 0) return false;
  const told = here.filter(({ candidateType }) => candidateType === 'character');
  const names = new Set(told.map(({ title }) => currentName(['character'], title)));
  const moved = [...names].filter((name) => {
    const world = outside.has(name) && worldBehind(name);
    return world && becomeVariant(name, world);
  });
  return moved.length > 0;
}
