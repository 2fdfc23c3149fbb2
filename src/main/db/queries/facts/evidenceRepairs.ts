import { and, eq, inArray, isNotNull, ne, notInArray, type SQL, sql } from 'drizzle-orm';
import type { BibleSubjectKind, EvidenceLocator, Provenance } from '../../../../shared/types/facts/bible';
import type { QuoteSpan } from '../../../../shared/types/facts/citation';
import { getDatabase, inTransaction, schema } from '../../database';
import { countRows } from '../common/countRows';
import { idsIn } from '../common/idLists';
import { recordFactChanges } from './bibleFacts';

/** What the repairs of an older series read of its evidence, and how they rewrite it. */

const { bibleFactEvidence, bibleFacts, evidenceRenormalizeLog: log } = schema;
const { id, factId, documentId, quote, locator } = bibleFactEvidence;

const BY_REPAIR: Provenance = { who: 'tool', whoName: null, method: 'sweep' };
export const BY_ROLLBACK: Provenance = { who: 'tool', whoName: null, method: 'rollback' };

const quotesNothing = sql`trim(${quote}) = ''`;
const isEmpty = (as: EvidenceLocator) => and(eq(locator, as), quotesNothing);
const isApproximate = and(eq(locator, 'chunk'), sql`trim(${quote}) <> ''`);

const factsWith = (where?: SQL) => getDatabase().selectDistinct({ factId }).from(bibleFactEvidence).where(where);
const idsOfFactsWith = (where?: SQL): string[] =>
  factsWith(where)
    .all()
    .map((row) => row.factId);

export const countEvidence = (as?: EvidenceLocator): number => countRows(bibleFactEvidence, as && eq(locator, as));
export const countBareFacts = (): number => countRows(bibleFacts, notInArray(bibleFacts.id, factsWith()));
export const countApproximateCitations = (): number => countRows(bibleFactEvidence, isApproximate);
export const countEmptyCitations = (): number =>
  countRows(bibleFactEvidence, and(ne(locator, 'context'), quotesNothing));

/** For each row that quotes nothing under that locator, the kind of its fact's subject. */
export const listKindsOfEmptyQuotes = (as: EvidenceLocator): string[] =>
  getDatabase()
    .select({ kind: bibleFacts.subjectKind })
    .from(bibleFactEvidence)
    .innerJoin(bibleFacts, eq(bibleFacts.id, factId))
    .where(isEmpty(as))
    .all()
    .map(({ kind }) => kind);

export const listRevealedOnContextAlone = () =>
  getDatabase()
    .select()
    .from(bibleFacts)
    .where(
      and(
        eq(bibleFacts.origin, 'revealed'),
        inArray(bibleFacts.id, factsWith(eq(locator, 'context'))),
        notInArray(bibleFacts.id, factsWith(ne(locator, 'context'))),
      ),
    )
    .all();

/** By subject, each with all its rows of evidence. */
export function listFactsWithEvidenceRows(kind: BibleSubjectKind) {
  const ofKind = eq(bibleFacts.subjectKind, kind);
  const facts = getDatabase().select().from(bibleFacts).where(ofKind).orderBy(bibleFacts.subjectRef).all();
  const evidenceOf = getDatabase()
    .select()
    .from(bibleFactEvidence)
    .where(eq(factId, sql.placeholder('id')))
    .prepare();
  return facts.map((fact) => ({ ...fact, evidence: evidenceOf.all({ id: fact.id }) }));
}

const relabelEmptyQuotes = (from: EvidenceLocator, to: EvidenceLocator, by: Provenance): number =>
  recordFactChanges(
    by,
    idsOfFactsWith(isEmpty(from)),
    () => getDatabase().update(bibleFactEvidence).set({ locator: to }).where(isEmpty(from)).run().changes,
  );

/** A "chunk" row without a quote cites nothing: it is context. Answers how many there were. */
export const reclassifyEmptyQuotes = (): number => relabelEmptyQuotes('chunk', 'context', BY_REPAIR);

/** No log tells which rows were moved, so this takes all context without a quote. */
export const undoReclassification = (): number => relabelEmptyQuotes('context', 'chunk', BY_ROLLBACK);

export interface PlacedQuote extends QuoteSpan {
  id: string;
  documentId: string | null;
}

const PLACED_QUOTE = {
  id,
  documentId,
  quote,
  charStart: sql<number>`${bibleFactEvidence.charStart}`,
  charEnd: sql<number>`${bibleFactEvidence.charEnd}`,
};

/** Quotes whose span is the whole passage that was read. */
export const listApproximateCitations = (): PlacedQuote[] =>
  getDatabase()
    .select(PLACED_QUOTE)
    .from(bibleFactEvidence)
    .where(and(isApproximate, isNotNull(bibleFactEvidence.charStart), isNotNull(bibleFactEvidence.charEnd)))
    .all();

type Placement = QuoteSpan & { id: string; locator: EvidenceLocator };

/** The four values go together: with only some of them a span would no longer slice to its quote. */
function placeQuotes(placements: Placement[], by: Provenance): number {
  const owners = idsOfFactsWith(inArray(id, idsIn(placements.map((placement) => placement.id))));
  const place = ({ id: rowId, ...values }: Placement): number =>
    getDatabase().update(bibleFactEvidence).set(values).where(eq(id, rowId)).run().changes;
  return recordFactChanges(by, owners, () => placements.reduce((changed, one) => changed + place(one), 0));
}

export interface Narrowing {
  row: PlacedQuote;
  span: QuoteSpan;
}

/** Makes each row exact, and logs how it stood under the run's id. */
export const narrowCitations = (runId: string, narrowings: Narrowing[]): number =>
  inTransaction(() => {
    for (const { row } of narrowings) {
      const prior = { prevCharStart: row.charStart, prevCharEnd: row.charEnd, prevQuote: row.quote };
      getDatabase()
        .insert(log)
        .values({ runId, evidenceId: row.id, prevLocator: 'chunk', ...prior })
        .run();
    }
    const exact = ({ row, span }: Narrowing): Placement => ({
      id: row.id,
      locator: 'exact',
      quote: span.quote,
      charStart: span.charStart,
      charEnd: span.charEnd,
    });
    return placeQuotes(narrowings.map(exact), BY_REPAIR);
  });

const ofRun = (runId?: string) => (runId ? eq(log.runId, runId) : undefined);

/** Of one run, or of all. */
export const countNarrowings = (runId?: string): number => countRows(log, ofRun(runId));

export const listNarrowedCitations = (runId: string): PlacedQuote[] =>
  getDatabase()
    .select(PLACED_QUOTE)
    .from(bibleFactEvidence)
    .innerJoin(log, eq(log.evidenceId, id))
    .where(ofRun(runId))
    .all();

/** Replays the log, newest first, and empties it. A row that has been placed anew since is kept as it is. */
export const undoNarrowings = (runId?: string): { restored: number; kept: number; missing: number } =>
  inTransaction(() => {
    const entries = getDatabase().select().from(log).where(ofRun(runId)).orderBy(sql`rowid DESC`).all();
    const placedAnew = getDatabase()
      .select({ id })
      .from(bibleFactEvidence)
      .innerJoin(log, eq(log.evidenceId, id))
      .where(ne(locator, 'exact'));
    const keptIds = new Set(placedAnew.all().map((row) => row.id));
    const priors = entries
      .filter((entry) => !keptIds.has(entry.evidenceId))
      .map((entry) => ({
        id: entry.evidenceId,
        locator: entry.prevLocator as EvidenceLocator,
        quote: entry.prevQuote,
        charStart: entry.prevCharStart,
        charEnd: entry.prevCharEnd,
      }));
    const restored = placeQuotes(priors, BY_ROLLBACK);
    const kept = entries.length - priors.length;
    return { restored, kept, missing: getDatabase().delete(log).where(ofRun(runId)).run().changes - restored - kept };
  });
