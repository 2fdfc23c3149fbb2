import type { PromotionSummary } from '../../../../shared/types/ingestion/promotion';
import { listCandidatesByStatus } from '../../../db/queries/ingestion/candidates';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { storedRowOf } from '../../../services/ingestion/findings/recordFields';
import { runPromotion } from '../../../services/ingestion/promotion';
import { runExtraction } from '../../../services/ingestion/reading/extraction';
import type { Recorder } from '../../kit/selfCheck';
import { allHold, countOf, matches, type Verdict } from '../../kit/verdicts';
import {
  approveAllPending,
  BOOK,
  chunkHolding,
  fp,
  item,
  phraseExtractor,
  revealed,
  seedCandidate,
  seedDocument,
} from '../kit';
import { domainSelfCheck } from './domainSelfCheck';
import {
  areProvisional,
  citesExactly,
  factOf,
  factsAreFresh,
  factsOf,
  failsAndStaysRetryable,
  goesStaleAfter,
  promotedAll,
  type Subject,
  skippedOnly,
} from './subjectChecks';

const CASTLE = 'Castle Wrenfold';
const DOC = `# ${CASTLE}

## Arrival
The guests reached the castle at dusk and were shown to the breakfast nook, a
narrow room that lay within the castle's east wing.

## Morning
They met again in the breakfast nook, deep inside ${CASTLE}, and
the west tower of ${CASTLE} stood dark against the sky.
`;
const Q_NOOK_1 = "the breakfast nook, a narrow room that lay within the castle's east wing";
const Q_NOOK_2 = `the breakfast nook, deep inside ${CASTLE}`;
const Q_BEARING = 'stood dark against the sky';
const Q_TOWER = `the west tower of ${CASTLE} ${Q_BEARING}`;

const within = (child: string) => ({ child, parent: CASTLE, status: 'within' });
const edgeOf = (child: string): Subject => ['containment', `${child}|${CASTLE}`];
const [NOOK, TOWER] = ['the breakfast nook', 'the west tower'];
const [nook, tower] = [edgeOf(NOOK), edgeOf(TOWER)];

const ITEMS = {
  'east wing': [item('containment', `the nook in ${CASTLE}`, within(NOOK), [revealed('status', Q_NOOK_1)])],
  'west tower': [
    item('containment', `${CASTLE}'s breakfast nook`, within(NOOK), [
      fp('status', 'revealed', 'medium', { quote: Q_NOOK_2 }),
    ]),
    item('containment', TOWER, { ...within(TOWER), bearing: 'north' }, [
      revealed('status', Q_TOWER),
      revealed('bearing', Q_BEARING),
    ]),
  ],
};

const countEdges = (): number => countOf('location_containments');

function checkPromoted({ ok }: Recorder, promotion: PromotionSummary): void {
  ok(
    '3. AC-2 THE ROWS LANDED: one for each edge',
    ...allHold(
      promotedAll(promotion, 'containment', 2),
      matches({ rows: countEdges() }, { rows: 2 }),
      ...[nook, tower].map((edge) => matches(storedRowOf(...edge), { status: 'within' })),
    ),
  );
  const citations = factsOf(nook, tower).map(({ field, evidence }) => `${field}×${evidence.length}`);
  ok(
    '4. AC-3 ★ CORROBORATION: two passages make one fact with two citations',
    ...matches({ ...promotion, citations }, { factsCorroborated: 1, citations: ['status×2', 'status×1'] }),
  );
  ok(
    '5. AC-4 CHECKABLE: the fact of child|parent is compared with the row',
    ...allHold(
      factsAreFresh(promotion, [nook, 1], [tower, 1]),
      matches(factOf(nook, 'status'), { origin: 'revealed', assertedValue: 'within', subjectRef: nook[1] }),
      citesExactly(tower, 'status', Q_TOWER),
    ),
  );
  ok(
    '6. AC-4 OFF-CATALOG: a bearing is counted, not written',
    ...skippedOnly(promotion, { 'not-on-row': ['bearing'] }),
  );
  const edit = `UPDATE location_containments SET status = 'part of' WHERE child_ref = '${NOOK}'`;
  ok('7. ★ CONTROL: an edit by hand makes the fact stale', ...goesStaleAfter(edit, nook, 'status'));
  ok('8. CITATIONS RESOLVE: both slice back to the text', ...citesExactly(nook, 'status', Q_NOOK_1, Q_NOOK_2));
  ok('9. PROVISIONAL: no fact is ratified', ...areProvisional(nook, tower));
}

/** Answers how many edges were declined. */
async function checkRefusals({ ok }: Recorder, graph: GraphClient, documentId: string): Promise<number> {
  const orphan = { child: 'the orphan room', status: 'within' };
  ok(
    '10. ★ BOTH ENDS REQUIRED: an edge without a parent fails and stays retryable',
    ...(await failsAndStaysRetryable(graph, 'containment', 'an orphan room', orphan)),
  );

  const [cellar, chapel] = ['the phantom cellar', 'the ruined chapel'];
  const sourceChunkId = chunkHolding(documentId, `# ${CASTLE}`);
  const before = countEdges();
  seedCandidate('containment', cellar, within(cellar), {
    fieldProvenance: [revealed('status', 'a cellar that appears in no chunk of this book')],
  });
  seedCandidate('containment', chapel, within(chapel), {
    documentId,
    sourceChunkId,
    fieldProvenance: [revealed('status', '', sourceChunkId)],
  });
  const { promoted, declined } = await runPromotion(graph);
  const wasDeclined = (edge: Subject): Verdict =>
    matches(
      { ...declined.find(({ label }) => label === edge[1]), row: storedRowOf(...edge), facts: factsOf(edge) },
      { reason: 'uncitable', subjectKind: 'containment', row: undefined, facts: [] },
    );
  ok('11. AC-7 UNCITABLE → NO ROW: a quote from no document', ...wasDeclined(edgeOf(cellar)));
  ok('12. AC-7 ★ THE LIVE SHAPE: a real chunk and an empty quote', ...wasDeclined(edgeOf(chapel)));
  ok(
    '13. AC-7 THE HAPPY PATH IS UNTOUCHED by the declines',
    ...matches(
      { before, after: countEdges(), promoted, declined: declined.length, facts: factsOf(nook).length },
      { before: 2, after: 2, promoted: 0, declined: 2, facts: 1 },
    ),
  );
  const bare = countOf(`location_containments WHERE child_ref || '|' || parent_ref NOT IN
    (SELECT subject_ref FROM bible_facts WHERE subject_kind = 'containment')`);
  ok('14. AC-7 ★ THE LEFT-ONLY INVARIANT: no edge stands without a fact', bare === 0, `rows without a fact=${bare}`);
  return declined.length;
}

const DOMAIN = {
  name: 'CONTAINMENT_DOMAIN',
  banner: 'CONTAINMENT_DOMAIN smoke — the first provenanced EDGE (19-04)',
  kind: 'containment',
  kindBefore: 'scene',
} as const;

/** A place inside another place reaches the bible as an edge with a cited fact, or not at all. */
export const runContainmentDomainSmoke = (): Promise<0 | 1> =>
  domainSelfCheck(DOMAIN, async (recorder, graph) => {
    const documentId = seedDocument(`${CASTLE} — notes`, DOC);
    await runExtraction(documentId, { extractor: phraseExtractor(ITEMS), book: BOOK });
    const pending = listCandidatesByStatus('pending').map((each) => `${each.candidateType}: ${each.payload.child}`);
    recorder.ok(
      '2. AC-1/2 CROSS THE FIREWALL: items merge on their two ends, whatever their titles',
      ...matches({ pending: pending.sort() }, { pending: [`containment: ${NOOK}`, `containment: ${TOWER}`] }),
    );
    approveAllPending();
    const promotion = await runPromotion(graph);
    checkPromoted(recorder, promotion);
    const declined = await checkRefusals(recorder, graph, documentId);
    return `CONTAINMENT_DOMAIN ${promotion.promoted} ${promotion.factsWritten} ${declined} — all assertions PASS`;
  });
