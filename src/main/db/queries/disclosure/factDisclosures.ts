/*
 * Stores who learns what, and at which place, in two tables: one for facts and one for links
 * between variants. Both share one mapping, toColumns on the way in and toDisclosure on the way
 * out. An upsert deletes the matching row and inserts a new one in a single transaction. The
 * functions at the end rewrite chapter positions in both tables when a chapter's text is
 * stretched, joined to another chapter or parted from it again.
 */
import { randomUUID } from 'node:crypto';
import { and, eq, getTableColumns, getTableName, inArray, type SQL, sql } from 'drizzle-orm';
import { groupBy } from '../../../../shared/common/groupBy';
import type {
  Disclosure,
  DisclosureEvent,
  DisclosureKnower,
  LinkDisclosureEvent,
  VariantPair,
} from '../../../../shared/types/disclosure/disclosure';
import type { BibleActor, BibleSubjectKind } from '../../../../shared/types/facts/bible';
import {
  getDatabase,
  getRawDatabase,
  inTransaction,
  type RawDatabase,
  type SeriesDatabase,
  schema,
} from '../../database';
import { perConnection } from '../../perConnection';
import { countRows } from '../common/countRows';
import { idsGiven, idsIn } from '../common/idLists';
import { preparedInsert } from '../common/preparedWrites';
import { insertedRow } from '../common/returnedRows';

/** A knower learns a thing at one place: a write takes the place of the row that said so before, under a new id. */

const { bibleFacts: facts, entityVariantDisclosures: ofLinks, factDisclosures: ofFacts } = schema;

type FactRow = typeof ofFacts.$inferSelect;
type Knowing = Pick<Disclosure, 'knower' | 'eventKind'>;

/**
 * Asks only for columns that both tables have, so fact rows and link rows can pass through it. The
 * casts check nothing at run time.
 */
const toDisclosure = (row: Omit<FactRow, 'factId' | 'readerProfile' | 'createdAt'>): Disclosure => ({
  knower: { kind: row.knowerKind as DisclosureKnower['kind'], ref: row.knowerRef },
  eventKind: row.eventKind,
  position: { rung: row.positionRung, ref: row.positionRef, offset: row.positionOffset },
  source: row.source,
  note: row.note,
  assertedBy: row.assertedBy as BibleActor,
});

const toColumns = ({ knower, eventKind, position, source, note, assertedBy }: Disclosure) => ({
  knowerKind: knower.kind,
  knowerRef: knower.ref,
  eventKind,
  source,
  note,
  assertedBy,
  positionRung: position.rung,
  positionRef: position.ref,
  positionOffset: position.offset,
  updatedAt: new Date().toISOString(),
});

/**
 * Works on the link table only; facts are matched through DISCLOSED_BY instead.
 */
const isKnowing = ({ knower, eventKind }: Knowing) =>
  and(eq(ofLinks.knowerKind, knower.kind), eq(ofLinks.knowerRef, knower.ref), eq(ofLinks.eventKind, eventKind));

const toEvent = (row: FactRow): DisclosureEvent => ({
  id: row.id,
  factId: row.factId,
  ...toDisclosure(row),
  readerProfile: row.readerProfile,
});

/**
 * The inner join supplies the subject and leaves out a disclosure whose fact is gone. Without a
 * condition it selects the whole table. The rowid settles ties, so equal rows keep a steady order.
 */
const selectWithSubjects = (series: SeriesDatabase, where?: SQL) =>
  series
    .select({ ...getTableColumns(ofFacts), subjectKind: facts.subjectKind, subjectRef: facts.subjectRef })
    .from(ofFacts)
    .innerJoin(facts, eq(facts.id, ofFacts.factId))
    .where(where)
    .orderBy(facts.subjectKind, facts.subjectRef, ofFacts.factId, ofFacts.eventKind, sql`${ofFacts}.rowid`);

const withSubjects = (where?: SQL) => selectWithSubjects(getDatabase(), where).all();

/**
 * A ref without disclosures gets no entry in the map, so callers must expect undefined for it.
 */
export function listDisclosuresForSubjects(kind: string, refs: readonly string[]): Map<string, DisclosureEvent[]> {
  const rows = withSubjects(
    and(eq(facts.subjectKind, kind as BibleSubjectKind), inArray(facts.subjectRef, idsIn(refs))),
  );
  return new Map(
    Array.from(
      groupBy(rows, ({ subjectRef }) => subjectRef),
      ([ref, own]) => [ref, own.map(toEvent)],
    ),
  );
}

export const listDisclosuresForSubject = (kind: string, ref: string): DisclosureEvent[] =>
  listDisclosuresForSubjects(kind, [ref]).get(ref) ?? [];

/**
 * A prepared statement belongs to the connection that made it, so it is built from the series
 * handed in and not once for the module.
 */
const ofOneFact = perConnection((series: SeriesDatabase) =>
  selectWithSubjects(series, eq(ofFacts.factId, sql.placeholder('factId'))).prepare(),
);

export const listDisclosuresForFact = (factId: string): DisclosureEvent[] =>
  ofOneFact(getDatabase()).all({ factId }).map(toEvent);

const ofSomeFacts = perConnection((series: SeriesDatabase) =>
  series.select().from(ofFacts).where(inArray(ofFacts.factId, idsGiven)).prepare(),
);

/**
 * The ids travel as one JSON text, so a single prepared statement serves a list of any length.
 * Unlike the reads above, this one asks for no order.
 */
export const listDisclosuresForFacts = (factIds: readonly string[]): DisclosureEvent[] =>
  ofSomeFacts(getDatabase())
    .all({ ids: JSON.stringify(factIds) })
    .map(toEvent);

export const listAllDisclosuresWithSubject = (): (DisclosureEvent & { subjectKind: string; subjectRef: string })[] =>
  withSubjects().map((row) =>
    Object.assign(toEvent(row), { subjectKind: row.subjectKind, subjectRef: row.subjectRef }),
  );

export const countDisclosures = (): number => countRows(ofFacts);

/**
 * Together these columns say which row a write replaces. As eventKind is among them, one knower
 * can have several rows for a fact, one for each kind of event.
 */
const DISCLOSED_BY = ['factId', 'readerProfile', 'knowerKind', 'knowerRef', 'eventKind'] as const;
const addDisclosure = preparedInsert(ofFacts, [
  ...['id' as const, ...DISCLOSED_BY],
  ...(['source', 'note', 'assertedBy', 'positionRung', 'positionRef', 'positionOffset', 'updatedAt'] as const),
]);
/**
 * The placeholders bear the names of the columns, so the row about to be inserted also serves as
 * the parameters here.
 */
const dropDisclosure = perConnection((series: SeriesDatabase) =>
  series
    .delete(ofFacts)
    .where(and(...DISCLOSED_BY.map((column) => eq(ofFacts[column], sql.placeholder(column)))))
    .prepare(),
);

/** Two readings of one fact stand side by side. */
export function upsertDisclosure({
  factId,
  readerProfile,
  ...disclosure
}: Omit<DisclosureEvent, 'id'>): DisclosureEvent {
  const row = { id: randomUUID(), factId, readerProfile, ...toColumns(disclosure) };
  // The old row has to go before the new one comes, or the delete would match both. The
  // transaction brings the old row back if the insert fails.
  inTransaction(() => {
    dropDisclosure(getDatabase()).run(row);
    addDisclosure(row);
  });
  return { id: row.id, factId, ...toDisclosure(row), readerProfile };
}

/**
 * Compares the refs side by side, so the same pair given the other way round matches nothing.
 */
const isPair = ({ kind, refA, refB }: VariantPair) =>
  and(eq(ofLinks.kind, kind), eq(ofLinks.refA, refA), eq(ofLinks.refB, refB));

const toLinkEvent = ({ kind, refA, refB, ...row }: typeof ofLinks.$inferSelect): LinkDisclosureEvent => ({
  id: row.id,
  kind,
  refA,
  refB,
  ...toDisclosure(row),
});

const listLinksWhere = (where: SQL | undefined): LinkDisclosureEvent[] =>
  getDatabase()
    .select()
    .from(ofLinks)
    .where(where)
    .orderBy(ofLinks.refA, ofLinks.refB, ofLinks.eventKind)
    .all()
    .map(toLinkEvent);

export const listVariantLinkDisclosures = (kind: string): LinkDisclosureEvent[] =>
  listLinksWhere(eq(ofLinks.kind, kind));

/** Here and below a pair comes in its canonical order. */
export const listDisclosuresForVariantLink = (kind: string, refA: string, refB: string): LinkDisclosureEvent[] =>
  listLinksWhere(isPair({ kind, refA, refB }));

/**
 * Answers whether there was a row to delete.
 */
export const deleteVariantLinkDisclosure = (link: VariantPair & Knowing): boolean =>
  getDatabase()
    .delete(ofLinks)
    .where(and(isPair(link), isKnowing(link)))
    .run().changes > 0;

export function upsertVariantLinkDisclosure(link: Omit<LinkDisclosureEvent, 'id'>): LinkDisclosureEvent {
  const { kind, refA, refB } = link;
  return inTransaction(() => {
    deleteVariantLinkDisclosure(link);
    // No id is passed in; it is read from the row that the insert returns.
    return toLinkEvent(
      insertedRow(
        getDatabase()
          .insert(ofLinks)
          .values({ kind, refA, refB, ...toColumns(link) })
          .returning(),
      ),
    );
  });
}

interface Stretch {
  charStart: number;
  charEnd: number;
}

/** A place in a chapter whose text has gone into another one. */
export interface JoinedPosition {
  /**
   * The id of a row in either table; ref and offset are its place before the move.
   */
  id: string;
  ref: string;
  offset: number | null;
  into: string;
}

/**
 * Offsets scale around the start of the old stretch. From 0–1000 to 500–700 the share is 0.2, so
 * offset 250 becomes 500 + 50 = 550 and 1000 becomes 700. A null offset stays null, as SQL
 * arithmetic on null gives null. Offsets outside the old stretch are scaled too, not clamped.
 */
const positionMoves = perConnection((raw: RawDatabase) =>
  [ofFacts, ofLinks].map((table) =>
    raw.prepare(
      `UPDATE ${getTableName(table)} SET position_ref = @into,
         position_offset = @start + CAST(round((position_offset - @before) * @share) AS INTEGER)
       WHERE position_rung = 'chapter' AND position_ref = @chapterId`,
    ),
  ),
);

/** A place in a chapter is kept in proportion when the chapter becomes another stretch of text. Its end stays its end. */
export function movePositionsIn(chapterId: string, from: Stretch, to: Stretch, into = chapterId): void {
  // An empty old stretch counts as one character long, which avoids a division by zero; an offset
  // at its start still lands on the new start.
  const share = (to.charEnd - to.charStart) / Math.max(from.charEnd - from.charStart, 1);
  const move = { chapterId, into, start: to.charStart, before: from.charStart, share };
  for (const statement of positionMoves(getRawDatabase())) statement.run(move);
}

/** The same where the chapter goes into another one. Answers what it takes to part them again. */
export function joinPositions(chapterId: string, from: Stretch, to: Stretch, into: string): JoinedPosition[] {
  // Read before the move: afterwards these rows could not be told from those that were in the
  // other chapter already.
  const positions = [ofFacts, ofLinks].flatMap((table) =>
    getDatabase()
      .select({ id: table.id, ref: table.positionRef, offset: table.positionOffset })
      .from(table)
      .where(and(eq(table.positionRung, 'chapter'), eq(table.positionRef, chapterId)))
      .all(),
  );
  movePositionsIn(chapterId, from, to, into);
  return positions.map((position) => ({ ...position, into }));
}

/** What she has placed elsewhere since stays there. */
export function partPositions(positions: readonly JoinedPosition[]): void {
  for (const { id, ref: positionRef, offset: positionOffset, into } of positions) {
    // A joined position doesn't say which table it came from, so both are tried, and an update
    // that matches no row changes nothing. A disclosure upserted since the join has a new id and
    // is passed over too.
    for (const table of [ofFacts, ofLinks]) {
      const isThere = and(eq(table.id, id), eq(table.positionRef, into));
      getDatabase().update(table).set({ positionRef, positionOffset }).where(isThere).run();
    }
  }
}
