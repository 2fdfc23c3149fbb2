import type { PromotionSummary } from '../../../../shared/types/ingestion/promotion';
import { getRawDatabase, switchDatabase } from '../../../db/database';
import { reclassifyEmptyQuotes, undoReclassification } from '../../../db/queries/facts/evidenceRepairs';
import { assembleBibleFacts } from '../../../services/facts/bibleFacts';
import { resolveEvidenceContext } from '../../../services/facts/evidenceContext';
import { CLOSINGS } from '../../kit/closings';
import { regressTo, shapeSql } from '../../kit/olderBibleTables';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import { withSeriesFile } from '../../kit/series';
import { allHold, countOf, matches } from '../../kit/verdicts';
import {
  BOOK,
  fp,
  inferred,
  item,
  phraseExtractor,
  readAndPromote,
  revealed,
  seedDocument,
  withSeriesAndGraph,
} from '../kit';
import { citesExactly, factOf, factsOf, isOnlyReasoned, locatorsOf, type Subject, skippedOnly } from './subjectChecks';

const Q_EXACT = 'a gaslit sitting-room thick with pipe smoke and fog';
const Q_UNVERIFIABLE = 'The lodgings overlooked an orchard where peacocks screamed until dawn.';
const DOC = `# Lomax Street

The lodgings lay up seventeen steps — two bedrooms and
${Q_EXACT}.
Letters were pinned to the mantel with a knife,
and nobody was allowed to dust.
`;

const lodgings: Subject = ['location', 'The Lodgings'];
const club: Subject = ['location', 'The Silent Club'];
const house: Subject = ['location', 'The Bare House'];

const place = ([, name]: Subject, payload: Record<string, string>, ...fields: ReturnType<typeof fp>[]) =>
  item('location', name, { name, ...payload }, fields);

const ITEMS = {
  gaslit: [
    place(
      lodgings,
      { atmosphere: 'close and smoky', description: 'rooms above an orchard', locationType: 'interior' },
      revealed('atmosphere', Q_EXACT),
      revealed('description', Q_UNVERIFIABLE),
      inferred('locationType'),
    ),
    place(club, { atmosphere: 'hushed' }, fp('atmosphere', 'revealed', 'high')),
    place(house, { atmosphere: 'bleak' }, fp('atmosphere', 'revealed', 'high', { reasoning: 'Nobody lives there.' })),
  ],
};

/** The earliest tables had no rule for the kinds, and no indexes. */
const OLD_SHAPE = shapeSql('draft')
  .replace(/ CHECK \(subject_kind IN \(.*?\)\)/, '')
  .replace(/CREATE INDEX .*/g, '');

const changesOf = (statement: string): number => getRawDatabase().prepare(statement).run().changes;

function acceptsContext(): boolean {
  try {
    changesOf("INSERT INTO bible_fact_evidence (id, fact_id, quote, locator) VALUES ('e9', 'f1', '', 'context')");
  } catch {
    return false;
  }
  return changesOf("DELETE FROM bible_fact_evidence WHERE id = 'e9'") === 1;
}

function checkUpgrade({ ok }: Recorder, dbPath: string): void {
  const readRows = () =>
    getRawDatabase()
      .prepare('SELECT id, fact_id, quote, char_start, char_end, locator FROM bible_fact_evidence ORDER BY id')
      .all();
  regressTo(OLD_SHAPE, 4);
  changesOf("UPDATE bible_fact_evidence SET locator = 'chunk', char_start = 20, char_end = 48 WHERE id = 'e2'");
  changesOf("UPDATE bible_fact_evidence SET locator = 'chunk', quote = '', char_end = 2000 WHERE fact_id = 'f2'");
  const rows = readRows();
  switchDatabase(dbPath);
  ok('1. ★ MIGRATION: every row keeps its locator, quote and span', ...matches({ rows: readRows() }, { rows }));
  ok("1b. the migration DID something: locator now accepts 'context'", acceptsContext());
  switchDatabase(dbPath);
  ok(
    '1c. IDEMPOTENT: re-opening an already-migrated DB is a no-op, rows still intact',
    ...matches({ rows: readRows() }, { rows }),
  );
}

function checkOutcomes({ ok }: Recorder, promotion: PromotionSummary): void {
  const [found, claimed, reasoned] = ['atmosphere', 'description', 'locationType'].map((field) =>
    factOf(lodgings, field),
  );
  ok(
    '2. AC-2 THREE OUTCOMES: a citation, a claim for review, and context',
    ...allHold(
      citesExactly(lodgings, 'atmosphere', Q_EXACT),
      matches({ ...claimed, context: locatorsOf(claimed?.context) }, { evidence: [], context: ['human_review'] }),
      isOnlyReasoned(reasoned),
    ),
  );
  ok(
    '2b. AC-2 ★ 30-05: the claim keeps its words, and context has none',
    ...matches(
      { pending: claimed?.context[0]?.quote, context: reasoned?.context[0]?.quote },
      { pending: Q_UNVERIFIABLE, context: '' },
    ),
  );
  const empty = countOf("bible_fact_evidence WHERE locator <> 'context' AND trim(quote) = ''");
  ok('3. AC-2 ★ UNREACHABLE: no citation quotes nothing', empty === 0, `empty citations=${empty}`);
  ok('4. AC-3 ★ THE TRAP: revealed without a quote is only inferred', ...isOnlyReasoned(factOf(house, 'atmosphere')));
  ok(
    '5. AC-3 UNCITABLE: without a quote or a reason there is no fact',
    ...allHold(matches({ facts: factsOf(club) }, { facts: [] }), skippedOnly(promotion, { uncitable: ['atmosphere'] })),
  );
  const onContext = countOf(`bible_facts WHERE origin = 'revealed' AND id IN
    (SELECT fact_id FROM bible_fact_evidence GROUP BY fact_id HAVING min(locator = 'context'))`);
  ok(
    '6. AC-3 ★ THE INVARIANT, BY QUERY: no revealed fact rests on context alone',
    onContext === 0,
    `revealed-on-context=${onContext}`,
  );
  const view = assembleBibleFacts(...lodgings);
  const citations = view.facts.flatMap(({ evidence }) => evidence).length;
  ok('7. AC-4 SEPARATE COUNTS', ...matches({ ...view, citations }, { citations: 1, contextCount: 2 }));

  const [citation] = found?.evidence ?? [];
  const shown = resolveEvidenceContext(citation?.id ?? '');
  const refused = resolveEvidenceContext(reasoned?.context[0]?.id ?? '');
  ok(
    '8. AC-4 HONEST SURFACE: context is not shown as a quotation',
    !refused.resolved &&
      !!refused.unresolvedReason?.includes('Not a citation') &&
      shown.resolved &&
      shown.quote === citation?.quote,
    `ctx.resolved=${refused.resolved} reason="${refused.unresolvedReason}" exact.resolved=${shown.resolved}`,
  );
}

/** Older series hold their context as "chunk" rows. The quote alone tells them from the real ones. */
function checkBackfill({ ok }: Recorder): void {
  const realChunks = (): number => countOf("bible_fact_evidence WHERE locator = 'chunk' AND trim(quote) <> ''");
  changesOf("UPDATE bible_fact_evidence SET locator = 'chunk' WHERE locator IN ('context', 'human_review')");
  const target = countOf("bible_fact_evidence WHERE locator = 'chunk' AND trim(quote) = ''");
  const before = realChunks();
  const reclassified = reclassifyEmptyQuotes();
  ok(
    '9. AC-5 BACKFILL touches the rows that quote nothing, and no others',
    ...matches(
      { target, reclassified, before, after: realChunks() },
      { target: 2, reclassified: 2, before: 1, after: 1 },
    ),
  );
  const restored = undoReclassification();
  const reapplied = reclassifyEmptyQuotes();
  ok('10. AC-5 ★ THE ROLLBACK ROUND-TRIPS', ...matches({ restored, reapplied }, { restored: 2, reapplied: 2 }));
}

const RUN: SelfCheckOptions = {
  name: 'EVIDENCE_CONTEXT',
  banner: 'EVIDENCE_CONTEXT smoke — a citation must quote a passage (19-05)',
  closing: CLOSINGS.ownLine,
};

/** An evidence row is a citation only when it quotes its document. */
export const runEvidenceContextSmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, async (recorder) => {
    await withSeriesFile((dbPath) => checkUpgrade(recorder, dbPath));
    return withSeriesAndGraph(async (graph) => {
      const promotion = await readAndPromote(graph, seedDocument(`${BOOK.title} — notes`, DOC), phraseExtractor(ITEMS));
      checkOutcomes(recorder, promotion);
      const { contextCount } = assembleBibleFacts(...lodgings);
      checkBackfill(recorder);
      return `EVIDENCE_CONTEXT ${promotion.promoted} ${promotion.factsWritten} ${contextCount} — all assertions PASS`;
    });
  });
