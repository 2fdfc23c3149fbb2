/*
 * Reads one generated text into a series twice, first under the hand 'ai' and then under 'author',
 * and compares what each pass does to facts the author's notes had already set. A scripted
 * extractor stands in for the model, so both passes find the same occupation for the same person.
 * The passes share the database and must keep their order: the notes set the value to contradict,
 * the first pass has to leave the profile alone, the second has to overwrite it, and the queue is
 * examined last, over what all three left behind.
 */
import { isDeepStrictEqual as same } from 'node:util';
import { listFactsForSubject } from '../../../db/queries/facts/bibleFacts';
import { getDocument, isDocumentNonCanonical } from '../../../db/queries/facts/documents';
import { listRuns } from '../../../db/queries/ingestion/ingestionRuns';
import { getCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import { assembleRatificationQueue } from '../../../services/facts/bibleFacts';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { inferAll, item, runAs, scriptedExtractor } from '../../ingestion/kit';
import { factOf } from '../../ingestion/promotion/sources';
import { pairs, type Recorder } from '../../kit/selfCheck';
import { matches } from '../../kit/verdicts';
import { CANON_NOTES, headerLeakedInto, MAREN } from './fixture';

type Text = { title: string; text: string };

/** Finds the same people in every chunk. */
const castExtractor = (cast: Record<string, Record<string, string>>) =>
  scriptedExtractor(() =>
    Object.entries(cast).map(([name, fields]) => item('character', name, { ...fields }, inferAll(fields))),
  );

/**
 * One person contradicts the notes and the other is new. Each pass brings a newcomer of its own,
 * so the canon flags of facts born in one pass can't be mixed up with those of the other.
 */
const burglarAnd = (newcomer: string) =>
  castExtractor({ [MAREN]: { occupation: 'cat burglar' }, [newcomer]: { occupation: 'court photographer' } });

/**
 * The distinct flags among a person's facts: `[false]` means that there are facts and none is
 * canon, `[false, true]` or the reverse that they differ, and `[]` that there are no facts, which
 * therefore can't pass for either answer.
 */
const canonFlagsOf = (name: string) => [
  ...new Set(listFactsForSubject('character', name).map(({ inCanon }) => inCanon)),
];
const marensOccupation = () => getCharacterProfile(MAREN)?.occupation;

/** Answers the id of the document that was stored. */
async function checkModelsHand({ ok }: Recorder, graph: GraphClient, generation: Text): Promise<string> {
  // Read before the run, because the run is expected to lower this very fact. Afterwards a lowered
  // fact would look the same as one that had never been canon.
  const wasCanon = factOf('character', MAREN, 'occupation')?.inCanon;
  const { proposed } = await runAs(graph, 'ai', { ...generation, extractor: burglarAnd('The Photographer') });
  // The notes went in under 'author', so the hand 'ai' singles out the run that was just made.
  const run = listRuns().find(({ hand }) => hand === 'ai');
  const document = getDocument(run?.documentId ?? '');
  ok(
    '6. ★★ an AI hand opens a run row that says `proposal` — the first traffic this path has ever carried',
    ...matches(run, { disposition: 'proposal', materialKind: 'chapter_draft' }),
  );
  ok(
    '7. the document is NOT flagged non-canonical — an AI chapter of her own book is HER world (27-02)',
    document !== null && !isDocumentNonCanonical(document.id),
  );
  ok(
    "2b. ★★ and the DOCUMENT the bible now holds carries none of the run's header either",
    ...matches(document && { leaked: headerLeakedInto(document.content) }, { leaked: [] }),
  );
  ok(
    '8. ★★ a fact born under a proposal is `in_canon = 0`, and a canon fact the proposal never mentioned is UNTOUCHED — the stamp is per fact, not a blanket',
    ...matches(
      { born: canonFlagsOf('The Photographer'), unmentioned: factOf('character', MAREN, 'coreMotivation')?.inCanon },
      { born: [false], unmentioned: true },
    ),
  );
  ok(
    '8b. ★★ a CONTRADICTED canon fact is LOWERED to non-canon rather than inherited — 27-07, driven for the first time by the disposition it was written for',
    ...matches(
      { wasCanon, ...factOf('character', MAREN, 'occupation') },
      { wasCanon: true, inCanon: false, assertedValue: 'cat burglar' },
    ),
  );
  // Needs both halves: the profile still says what the notes said, and the list of withheld values
  // mentions the contradicting one. Either alone would let a change be dropped without a word.
  ok(
    '9. ★★ the canon ROW is unchanged, and the promotion NAMES what it refused to overwrite',
    marensOccupation() === 'opera singer' &&
      proposed.some(({ field, proposedValue }) => field === 'occupation' && proposedValue.includes('cat burglar')),
    pairs({ after: marensOccupation(), proposed }),
  );
  return document?.id ?? '';
}

/**
 * Sends the same generation in again with `force` set and the author's hand. It relies on the pass
 * before it: the profile must still say 'opera singer' for the change to 'cat burglar' to prove
 * anything.
 */
async function checkAuthorsHand({ ok }: Recorder, graph: GraphClient, generation: Text): Promise<void> {
  const { proposed } = await runAs(graph, 'author', {
    ...generation,
    extractor: burglarAnd('The Understudy'),
    force: true,
  });
  ok(
    '10. ★★ THE COUNTER-PROOF — identical text, identical extraction, HER hand: the row IS overwritten, nothing is withheld, and a fact born under her hand IS canon',
    ...matches(
      { occupation: marensOccupation(), proposed, born: canonFlagsOf('The Understudy') },
      { occupation: 'cat burglar', proposed: [], born: [true] },
    ),
  );
}

function checkQueue({ ok }: Recorder): void {
  const rowsOf = (canonState?: 'proposal' | 'all') =>
    assembleRatificationQueue({ ratifiedState: 'all', canonState }).rows;
  const [proposals, absent, explicitAll] = [rowsOf('proposal'), rowsOf(), rowsOf('all')];
  const nonCanon = absent.filter(({ inCanon }) => !inCanon);
  // The length is tested because two empty lists would be equal too. The comparison is deep and
  // minds the order, so the filtered queue must list the same rows in the same sequence as the
  // unfiltered one.
  ok(
    '11. ★★ the queue can isolate the proposals — exactly the non-canon facts, and no others',
    proposals.length > 0 && same(proposals, nonCanon),
    pairs({ proposals: proposals.length, nonCanonOverAll: nonCanon.length }),
  );
  // Equality alone would also hold if both queues held nothing but proposals. Being longer than
  // the proposals shows that canon facts come through as well: 5 rows against 5 would pass the
  // first test and fail here if all 5 were proposals.
  ok(
    '12. ★ the filter DEFAULTS to changing nothing — an absent `canonState` matches every existing caller',
    same(absent, explicitAll) && absent.length > proposals.length,
    pairs({ absent: absent.length, explicitAll: explicitAll.length, proposals: proposals.length }),
  );
}

/** The same prose is read over the author's own notes twice: as a model's, then as hers. */
export async function checkProposals(recorder: Recorder, graph: GraphClient, generation: Text): Promise<string> {
  // The occupation is there to be contradicted by both passes. The motivation is mentioned by
  // neither, and serves check 8 as the canon fact that has to stay as it was.
  const extractor = castExtractor({ [MAREN]: { occupation: 'opera singer', coreMotivation: 'to be left alone' } });
  await runAs(graph, 'author', { title: 'Her own notes', text: CANON_NOTES, extractor });
  const documentId = await checkModelsHand(recorder, graph, generation);
  await checkAuthorsHand(recorder, graph, generation);
  checkQueue(recorder);
  return documentId;
}
