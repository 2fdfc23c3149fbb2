import { SINGLETON } from '../../../../shared/types/facts/bible';
import type { PromotionSummary } from '../../../../shared/types/ingestion/promotion';
import { listCandidatesByStatus } from '../../../db/queries/ingestion/candidates';
import { listChunksByDocument } from '../../../db/queries/ingestion/ingestionChunks';
import { storedRowOf } from '../../../services/ingestion/findings/recordFields';
import { runPromotion } from '../../../services/ingestion/promotion';
import { runExtraction } from '../../../services/ingestion/reading/extraction';
import { CLOSINGS } from '../../kit/closings';
import { must, type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import { allHold, countOf, matches } from '../../kit/verdicts';
import {
  approveAllPending,
  BOOK,
  chunkHolding,
  inferAll,
  inferred,
  item,
  phraseExtractor,
  revealed,
  seedDocument,
  withSeriesAndGraph,
} from '../kit';
import {
  areProvisional,
  citationTally,
  citesExactly,
  factOf,
  factsAreFresh,
  failsAndStaysRetryable,
  goesStaleAfter,
  holdsEveryScalar,
  rowLacks,
  type Subject,
  skippedOnly,
} from './subjectChecks';

const TITLE = 'A Ledger in Umber';
const DOC = `# ${TITLE} — working notes

## The Case
A man lies dead in Ashbourne Gardens. Nothing is so well hidden as the
everyday thing, and nobody asks about the word
chalked in red across the lintel.

## The World
London is a vast grey engine
that feeds on the errands of strangers. It runs on gas and cabs.

## The Voice
The detective talks in epigrams. Nobody has named
my work, he says, so I have named it myself.

## The Canon
Some things never change. Mrs Crumly endures, and the house in
Lomax Street is 118D.
`;
const Q_ARC = 'Nothing is so well hidden as the everyday thing';
const Q_SETUP = 'chalked in red across the lintel';
const Q_BIBLE = 'London is a vast grey engine that feeds on the errands of strangers';
const Q_ROLE = 'Nobody has named my work';
const Q_REFERENCE = 'Lomax Street is 118D';

const ARC = {
  name: 'The Ashbourne Gardens Mystery',
  type: 'mystery',
  summary: 'A murder hides among everyday things.',
  setup: 'A man is found dead in an empty house.',
  crisisPoint: 'The wrong man is arrested.',
  resolution: 'The cabman confesses.',
  currentStatus: 'active',
  description: 'No arc has such a field.',
};
const SETUP = {
  setup: 'A word is chalked above the door.',
  introduced: 'At the scene of the crime.',
  payoff: 'It names the motive.',
  payoffEpisode: '3',
};
const BIBLE_A = {
  genre: 'detective fiction',
  format: 'A novel in cases.',
  tone: 'wry and decorous',
  worldRules: 'Nothing is supernatural.',
  technologyLevel: 'Gas and cabs.',
  violenceLevel: 'Mostly off the page.',
  languageLevel: 'Mild.',
  matureContent: 'None to speak of.',
};
const BIBLE_B = {
  title: TITLE,
  logline: 'A detective reads what others overlook.',
  synopsis: 'A death in an empty house leads to an old wrong.',
  visualStyle: 'Fog and lamplight.',
  dialogStyle: 'Short and pointed.',
  humorApproach: 'Dry.',
};
const BIBLE_C = {
  centralTheme: 'Attention is a virtue.',
  easterEggs: 'The house number recurs.',
  tone: 'grim',
  secondaryThemes: ['friendship', 'revenge'],
};
const ROLE = { name: 'The Consulting Detective', content: 'He is asked when the police are at a loss.' };
const REFERENCE = { name: 'Standing canon', content: 'The landlady and the address never change.' };

const ITEMS = {
  'Ashbourne Gardens': [
    item('story_arc', ARC.name, ARC, inferAll(ARC, [revealed('summary', Q_ARC)])),
    item('setup_payoff', 'The chalked word', SETUP, [
      revealed('introduced', Q_SETUP),
      inferred('payoff'),
      inferred('payoffEpisode'),
    ]),
  ],
  'grey engine': [item('series_bible', 'Series Bible', BIBLE_A, inferAll(BIBLE_A, [revealed('genre', Q_BIBLE)]))],
  epigrams: [
    item('series_bible', TITLE, BIBLE_B, inferAll(BIBLE_B, [revealed('title', Q_ROLE)])),
    item('role', ROLE.name, ROLE, [revealed('content', Q_ROLE)]),
  ],
  'Mrs Crumly endures': [
    item('series_bible', 'The work overall', BIBLE_C, inferAll(BIBLE_C)),
    item('reference', REFERENCE.name, REFERENCE, [revealed('content', Q_REFERENCE)]),
    item('chapter_state', 'Chapter 1', { openQuestions: ['Who chalked the word?'] }),
  ],
};

const arc: Subject = ['story_arc', ARC.name];
const setup: Subject = ['setup_payoff', SETUP.setup];
const bible: Subject = ['series_bible', SINGLETON];
const PROMOTED: { subject: Subject; facts: number; cited: [field: string, quote: string] }[] = [
  { subject: arc, facts: 6, cited: ['summary', Q_ARC] },
  { subject: setup, facts: 2, cited: ['introduced', Q_SETUP] },
  { subject: bible, facts: 16, cited: ['genre', Q_BIBLE] },
  { subject: ['role', ROLE.name], facts: 1, cited: ['content', Q_ROLE] },
  { subject: ['reference', REFERENCE.name], facts: 1, cited: ['content', Q_REFERENCE] },
];
const SUBJECTS = PROMOTED.map(({ subject }) => subject);

async function checkReading({ ok }: Recorder, documentId: string): Promise<void> {
  const summary = await runExtraction(documentId, { extractor: phraseExtractor(ITEMS), book: BOOK });
  const bibles = listCandidatesByStatus('pending').filter(({ candidateType }) => candidateType === 'series_bible');
  ok(
    '1. a series bible told three ways is one candidate',
    ...matches({ ...summary, bibles: bibles.length }, { bibles: 1, merged: 2, fieldsUnioned: 9, valueConflicts: 1 }),
  );
  const { payload, rationale = '' } = bibles[0] ?? {};
  ok(
    '1b. the first tone is kept, and the rationale names the one that was not',
    payload?.tone === BIBLE_A.tone && rationale.includes('tone') && rationale.includes(BIBLE_C.tone),
    `tone=${payload?.tone} rationale=${rationale}`,
  );
}

function checkRows({ ok }: Recorder, promotion: PromotionSummary): void {
  const byType = Object.fromEntries(SUBJECTS.map(([kind]) => [kind, 1]));
  ok('2. all five types are promoted', ...matches(promotion, { batchSize: 6, promoted: 5, errors: [], byType }));
  ok(
    '3. the chapter state is skipped and lands on no chapter',
    ...matches({ ...promotion, rows: countOf('chapter_states') }, { skipped: 1, rows: 0 }),
  );
  ok('4. every catalogued scalar of every type is stored', ...holdsEveryScalar(...SUBJECTS));
  ok(
    '4b. the three parts make one row',
    ...matches(
      { ...storedRowOf(...bible), rows: countOf('series_bible') },
      { rows: 1, genre: BIBLE_A.genre, synopsis: BIBLE_B.synopsis, centralTheme: BIBLE_C.centralTheme },
    ),
  );
  ok('4c. the chapter of a payoff is a number', ...matches(storedRowOf(...setup), { payoffChapter: 3 }));
}

function checkFacts({ ok }: Recorder, promotion: PromotionSummary, documentId: string): void {
  const counts = PROMOTED.map(({ subject, facts }): [Subject, number] => [subject, facts]);
  ok('5. 26 facts, all fresh', ...factsAreFresh(promotion, ...counts));
  const edit = "UPDATE story_arcs SET current_status = 'rewritten by hand'";
  ok('6. an edit by hand makes its fact stale', ...goesStaleAfter(edit, arc, 'currentStatus'));
  ok(
    '7. the citation of each type slices back to the text',
    ...allHold(...PROMOTED.map(({ subject, cited }) => citesExactly(subject, ...cited))),
  );
  const tone = factOf(bible, 'tone');
  const chunks = ['grey engine', 'Mrs Crumly endures'].map((marker) => chunkHolding(documentId, marker));
  ok(
    '8. what two chunks only reason about is one inference with the context of both',
    ...matches(
      { ...tone, chunks: tone?.context.map(({ chunkId }) => chunkId).sort() },
      { assertedValue: BIBLE_A.tone, origin: 'inferred', evidence: [], chunks: chunks.sort() },
    ),
  );
  ok('8b. context never corroborates', ...matches(promotion, { factsCorroborated: 0 }));
  ok(
    '9. what carries no fact is counted, with its reason',
    ...skippedOnly(promotion, {
      'not-on-row': ['description'],
      'not-provenanceable': ['payoffEpisode', 'secondaryThemes'],
    }),
  );
  ok('9b. a key outside the catalogue is not stored', ...rowLacks(arc, 'description'));
  ok('10. no fact is ratified', ...areProvisional(...SUBJECTS));
}

const RUN: SelfCheckOptions = {
  name: 'STRANDED',
  banner: 'STRANDED smoke — the five stranded candidate types cross the firewall (18-01)',
  closing: CLOSINGS.ownLine,
};

/** Story arcs, setups, the series bible, roles and reference notes reach the bible whole, with their facts. */
export const runStrandedPromotionSmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, (recorder) =>
    withSeriesAndGraph(async (graph) => {
      const documentId = seedDocument(`${TITLE} — working notes`, DOC);
      must(
        listChunksByDocument(documentId).length === 5,
        'fixture broken: the four sections did not separate into chunks',
      );
      await checkReading(recorder, documentId);
      approveAllPending();
      const promotion = await runPromotion(graph);
      checkRows(recorder, promotion);
      checkFacts(recorder, promotion, documentId);

      const junk = { name: TITLE, description: 'A book about a detective.' };
      const failed = await failsAndStaysRetryable(graph, 'series_bible', 'A junk series bible', junk);
      recorder.ok(
        '11. a series bible that would write nothing fails and stays retryable',
        ...allHold(failed, matches({ rows: countOf('series_bible') }, { rows: 1 })),
      );
      return `STRANDED ${promotion.promoted} ${promotion.factsWritten} — all assertions PASS (${citationTally(...SUBJECTS)})`;
    }),
  );
