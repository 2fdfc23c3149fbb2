import { isDeepStrictEqual as same } from 'node:util';
import { getTableColumns, type Table } from 'drizzle-orm';
import { asText } from '../../../../shared/common/unknownValues';
import { BIBLE_FIELDS, type CataloguedKind, factFields, fieldNames } from '../../../../shared/facts/bibleFields';
import type { BibleFact } from '../../../../shared/types/facts/facts';
import type { CandidateType } from '../../../../shared/types/ingestion/extraction';
import type { PromotionSummary, SkippedFact } from '../../../../shared/types/ingestion/promotion';
import { getRawDatabase } from '../../../db/database';
import { getCandidate } from '../../../db/queries/ingestion/candidates';
import { searchAll } from '../../../db/queries/knowledge/search';
import { assembleBibleFacts } from '../../../services/facts/bibleFacts';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { storedRowOf } from '../../../services/ingestion/findings/recordFields';
import { runPromotion } from '../../../services/ingestion/promotion';
import { pairs } from '../../kit/selfCheck';
import { allHold, matches, type Verdict } from '../../kit/verdicts';
import { onOneLine, seedCandidate, slicesBack } from '../kit';

/** What has to be true of a promoted subject, whatever its kind. */

export type Subject = readonly [kind: CataloguedKind, ref: string];
type Payload = Record<string, unknown>;

export const factsOf = (...subjects: Subject[]): BibleFact[] =>
  subjects.flatMap((subject) => assembleBibleFacts(...subject).facts);

export const factOf = (subject: Subject, field: string): BibleFact | undefined =>
  factsOf(subject).find((fact) => fact.field === field);

export const locatorsOf = (rows: readonly { locator: string }[] = []): string[] => rows.map(({ locator }) => locator);

/** The catalogue of a kind names the columns of its table, all but `exclude`, and nothing else. */
export function catalogueIsTable(kind: CataloguedKind, table: Table, exclude: readonly string[]): Verdict {
  const setDiff = (a: readonly string[], b: readonly string[]): string[] => a.filter((name) => !b.includes(name));
  const catalog = fieldNames(BIBLE_FIELDS[kind]).sort();
  const columns = setDiff(Object.keys(getTableColumns(table)), ['createdAt', 'updatedAt', ...exclude]).sort();
  return [
    same(catalog, columns),
    `catalog=${catalog.length} columns=${columns.length} catalogOnly=[${setDiff(catalog, columns)}] columnsOnly=[${setDiff(columns, catalog)}]`,
  ];
}

export const promotedAll = (promotion: PromotionSummary, type: CandidateType, count: number): Verdict =>
  matches(promotion, { batchSize: count, promoted: count, skipped: 0, errors: [], byType: { [type]: count } });

function missingScalars([kind, ref]: Subject): string[] {
  const row = storedRowOf(kind, ref);
  return row ? factFields(BIBLE_FIELDS[kind]).filter((field) => !asText(row[field])) : ['<no row>'];
}

export const holdsEveryScalar = (...subjects: Subject[]): Verdict =>
  matches({ missing: subjects.flatMap(missingScalars) }, { missing: [] });

export function rowLacks(subject: Subject, ...keys: string[]): Verdict {
  const row = storedRowOf(...subject);
  return matches({ present: row ? keys.filter((key) => key in row) : '<no row>' }, { present: [] });
}

export function isFoundBy(query: string, entityType: string, entityKey: string): Verdict {
  const hits = searchAll(query).map((hit) => `${hit.entityType}: ${hit.entityKey}`);
  return [hits.includes(`${entityType}: ${entityKey}`), pairs({ hits })];
}

/** The promotion wrote so many facts for each subject and no others, and each agrees with its row. */
export function factsAreFresh({ factsWritten }: PromotionSummary, ...counts: [Subject, number][]): Verdict {
  return allHold(
    matches({ factsWritten }, { factsWritten: counts.reduce((sum, [, count]) => sum + count, 0) }),
    ...counts.map(([subject, count]) => {
      const view = assembleBibleFacts(...subject);
      return matches(
        { ...view, stale: view.facts.map(({ stale }) => stale) },
        { subjectRef: subject[1], stale: Array(count).fill(false), staleCount: 0, uncheckableCount: 0 },
      );
    }),
  );
}

/** Runs the statement behind the application's back: that one fact has to go stale, and no other. */
export function goesStaleAfter(update: string, subject: Subject, field: string): Verdict {
  getRawDatabase().exec(update);
  const view = assembleBibleFacts(...subject);
  const notFresh = view.facts.filter(({ stale }) => stale !== false).map((fact) => fact.field);
  return matches({ ...view, notFresh }, { notFresh: [field], staleCount: 1, uncheckableCount: 0 });
}

/** The field is revealed by just these quotes, each of which is the document's own text at its span. */
export function citesExactly(subject: Subject, field: string, ...quotes: string[]): Verdict {
  const { origin, evidence = [] } = factOf(subject, field) ?? {};
  const cited = evidence.map(({ quote }) => onOneLine(quote)).sort();
  return matches(
    { origin, cited, locators: locatorsOf(evidence), resolve: evidence.every(slicesBack) },
    { origin: 'revealed', cited: quotes.sort(), locators: quotes.map(() => 'exact'), resolve: true },
  );
}

/** An inference with its reasoning, no citation, and the one passage that was being read. */
export const isOnlyReasoned = (fact: BibleFact | undefined): Verdict =>
  matches(
    { ...fact, reasoned: Boolean(fact?.reasoning), context: locatorsOf(fact?.context) },
    { origin: 'inferred', reasoned: true, evidence: [], context: ['context'] },
  );

/** The promotion skipped these fields for these reasons, and no others. */
export function skippedOnly(
  { factsSkipped }: PromotionSummary,
  fieldsByReason: Partial<Record<SkippedFact['reason'], string[]>>,
): Verdict {
  const skipped = factsSkipped.map(({ field, reason }) => `${field}: ${reason}`).sort();
  const wanted = Object.entries(fieldsByReason).flatMap(([why, fields]) => fields.map((field) => `${field}: ${why}`));
  return matches({ skipped }, { skipped: wanted.sort() });
}

export function areProvisional(...subjects: Subject[]): Verdict {
  const facts = factsOf(...subjects);
  const ratified = facts.filter((fact) => fact.ratified).length;
  return [facts.length > 0 && ratified === 0, `facts=${facts.length} ratified=${ratified}`];
}

/** Promotes a candidate that can't be written: it is the one error, and waits for the next promotion. */
export async function failsAndStaysRetryable(
  graph: GraphClient,
  type: CandidateType,
  title: string,
  payload: Payload,
): Promise<Verdict> {
  const id = seedCandidate(type, title, payload);
  const { promoted, errors } = await runPromotion(graph);
  return matches(
    { ...getCandidate(id), promoted, errors: errors.map((error) => error.candidateType) },
    { promoted: 0, errors: [type], status: 'approved', promotedAt: null },
  );
}

/** For a run's last line. */
export function citationTally(...subjects: Subject[]): string {
  const locators = factsOf(...subjects).flatMap(({ evidence }) => locatorsOf(evidence));
  const exact = locators.filter((locator) => locator === 'exact').length;
  return `citations: ${exact} exact / ${locators.length - exact} chunk`;
}
