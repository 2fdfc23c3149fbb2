/*
 * Checks that promotion takes just the approved candidates that haven't crossed yet, and takes
 * them once. Six candidates are seeded, of which four should arrive; each arrival is looked for in
 * its table, in the graph and in the search. A second run must then find nothing to do. Only after
 * that are a malformed and a valid candidate added, because the malformed one stays in the queue
 * and would spoil the empty second run.
 */
import { listApprovedUnpromotedCandidates, markCandidatePromoted } from '../../../db/queries/ingestion/candidates';
import { searchAll } from '../../../db/queries/knowledge/search';
import { getCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import { getDraft as getStoredDraft } from '../../../db/queries/records/drafts';
import { getLocationProfile } from '../../../db/queries/records/locationProfiles';
import { getNote } from '../../../db/queries/records/roleRefNotes';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { runPromotion } from '../../../services/ingestion/promotion';
import { getCharacter } from '../../../services/records/characters/characters';
import { getDraft } from '../../../services/records/draftGraph';
import { getLocation } from '../../../services/records/locationGraph';
import { getReference } from '../../../services/records/roleRefGraph';
import { CLOSINGS } from '../../kit/closings';
import { must, selfCheck } from '../../kit/selfCheck';
import { seedCandidate, withSeriesAndGraph } from '../kit';

const ARC = "On Mara's Arc";

/**
 * The first four, one of each type, are to be promoted. The last two are controls: one is still
 * pending, and the other already carries the promoted stamp although no row was ever written for
 * it.
 */
function seed(): void {
  seedCandidate('character', 'Mara', { name: 'Mara', fullName: 'Mara the courier', coreMotivation: 'truth' });
  seedCandidate('location', 'Hollow Reach', {
    name: 'Hollow Reach',
    description: 'a fog-bound marsh at the world edge',
  });
  seedCandidate('draft_prose', 'Chapter One', { content: 'The bell tolled over Greywater as Mara crossed the marsh.' });
  seedCandidate('commentary', ARC, { content: 'Mara begins in doubt and ends in resolve.' });
  seedCandidate('character', 'Unpromotable Phantom', { name: 'Unpromotable Phantom' }, { status: 'pending' });
  // Only the stamp is set here, without a promotion, so a profile under this name could come only
  // from a run that ignored the stamp.
  markCandidatePromoted(seedCandidate('character', 'Already Crossed', { name: 'Already Crossed' }));
}

/**
 * Holds every arrival to the same three demands, so a write that reaches the table but misses the
 * graph or the index is named by its type.
 */
async function checkArrivals(graph: GraphClient): Promise<void> {
  // The draft titled `Chapter One` is looked up as `chapter-one.md`, the key it is stored under.
  // The words `Hollow`, `tolled` and `resolve` each stand in just one seeded payload.
  const arrivals = [
    ['character', getCharacterProfile('Mara'), await getCharacter(graph, 'Mara'), 'Mara'],
    ['location', getLocationProfile('Hollow Reach'), await getLocation(graph, 'Hollow Reach'), 'Hollow'],
    ['draft', getStoredDraft('chapter-one.md'), await getDraft(graph, 'chapter-one.md'), 'tolled'],
    ['commentary', getNote('reference', ARC), await getReference(graph, ARC), 'resolve'],
  ] as const;
  for (const [what, row, node, word] of arrivals) {
    must(row !== null, `${what} not durable in SQLite`);
    must(node !== null, `${what} not in graph`);
    must(searchAll(word).length > 0, `${what} not searchable`);
  }
  must(!getCharacterProfile('Already Crossed'), 'gate breach: pre-promoted candidate was written');
  must(!getCharacterProfile('Unpromotable Phantom'), 'firewall breach: pending candidate promoted');
  // The pending candidate must be absent from the search as well as from the table, since text
  // could leak through the index alone.
  must(searchAll('Phantom').length === 0, 'firewall breach: pending candidate is searchable');
}

/**
 * Puts one bad and one good candidate in the same batch. One error and one promotion must come
 * out, which shows that the failure neither stops the run nor undoes its neighbour.
 */
async function checkOneFailsAlone(graph: GraphClient): Promise<void> {
  const malformed = seedCandidate('character', '', {});
  seedCandidate('character', 'Sibling Valid', { name: 'Sibling Valid' });
  const { errors, promoted } = await runPromotion(graph);
  must(errors.length === 1, `expected 1 error, got ${errors.length}`);
  must(promoted === 1, `expected sibling to still promote, got promoted=${promoted}`);
  must(getCharacterProfile('Sibling Valid') !== null, 'error isolation broken: valid sibling not promoted');
  // A failed candidate must still be listed as approved and unpromoted, so that a later run picks
  // it up again.
  must(
    listApprovedUnpromotedCandidates().some(({ id }) => id === malformed),
    'malformed candidate should remain approved + unpromoted (retryable), not consumed',
  );
}

async function check(graph: GraphClient): Promise<string> {
  seed();
  const { promoted, errors, byType } = await runPromotion(graph);
  must(promoted === 4, `expected 4 promoted, got ${promoted} (errors: ${JSON.stringify(errors)})`);
  must(errors.length === 0, `unexpected promotion errors: ${JSON.stringify(errors)}`);
  // The total of 4 could also come from one type counted twice and another lost, so each type is
  // held to exactly 1.
  for (const type of ['character', 'location', 'draft_prose', 'commentary']) {
    must(byType[type] === 1, `expected byType.${type}=1, got ${byType[type]}`);
  }
  await checkArrivals(graph);
  // Nothing is seeded between the two runs, so anything in this batch would be a candidate taken
  // twice.
  const again = await runPromotion(graph);
  must(
    again.batchSize === 0 && again.promoted === 0,
    `not idempotent: 2nd run batch=${again.batchSize} promoted=${again.promoted}`,
  );
  await checkOneFailsAlone(graph);
  return `run1 promoted ${promoted} ${JSON.stringify(byType)}; controls excluded; idempotent 2nd run=${again.promoted}; AC-4 error-isolated [1 bad, sibling promoted]; firewall crossed`;
}

/** What was approved, and nothing else, reaches the rows, the graph and the search, and does so once. */
export const runPromotionSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'PROMOTE_SMOKE', closing: CLOSINGS.summary }, () => withSeriesAndGraph(check));
