import { AUDIENCE } from '../../../../shared/disclosure/assembly';
import type {
  DisclosureEvent,
  DisclosureEventKind,
  DisclosurePosition,
} from '../../../../shared/types/disclosure/disclosure';
import type { BibleActor, BibleSubjectKind } from '../../../../shared/types/facts/bible';
import { getDatabase, schema } from '../../../db/database';
import { setDisclosure } from '../../../services/disclosure/disclosures';

/** Rows for the sections that read only where a text stands, never the text. */

export const at = (ref: string, offset: number | null): DisclosurePosition => ({ rung: 'chapter', ref, offset });
export const inWords = (ref: string): DisclosurePosition => ({ rung: 'authored', ref, offset: null });

export function plantDocument(id: string, title: string, codepointLength: number): void {
  getDatabase()
    .insert(schema.documents)
    .values({ id, title, content: 'x', contentHash: `hash-${id}`, byteSize: 1, codepointLength })
    .run();
}

type Chapter = [id: string, title: string, documentId?: string, charStart?: number, charEnd?: number];

export function plantBook(bookId: string, number: number, title: string, chapters: Chapter[] = []): void {
  const series = getDatabase();
  series.insert(schema.books).values({ id: bookId, number, title }).run();
  for (const [index, [id, title, documentId, charStart, charEnd]] of chapters.entries()) {
    series
      .insert(schema.chapters)
      .values({ id, bookId, number: index + 1, title, documentId, charStart, charEnd })
      .run();
  }
}

/** One without an order is stored without slots, as the working one is. */
export function plantArrangement(id: string, bookId: string, name: string, order: string[] | 'working'): void {
  const series = getDatabase();
  series
    .insert(schema.arrangements)
    .values({ id, bookId, name, isWorking: Number(order === 'working') })
    .run();
  for (const [index, chapterId] of (order === 'working' ? [] : order).entries()) {
    series
      .insert(schema.arrangementSlots)
      .values({ arrangementId: id, chapterId, position: index + 1 })
      .run();
  }
}

type Fact = [id: string, subjectRef: string, field: string, documentId?: string, ...citedAt: number[]];

export function plantFacts(subjectKind: BibleSubjectKind, facts: Fact[]): void {
  const series = getDatabase();
  for (const [id, subjectRef, field, documentId, ...citedAt] of facts) {
    const origin = documentId ? 'revealed' : 'authored';
    series.insert(schema.bibleFacts).values({ id, subjectKind, subjectRef, field, assertedValue: id, origin }).run();
    for (const charStart of citedAt) cite(id, documentId, charStart);
  }
}

export function cite(
  factId: string,
  documentId: string | undefined,
  charStart: number,
  locator: 'exact' | 'context' = 'exact',
): void {
  getDatabase()
    .insert(schema.bibleFactEvidence)
    .values({ factId, documentId, quote: 'some words', charStart, charEnd: charStart + 10, locator })
    .run();
}

type Scene = [name: string, documentId?: string, charStart?: number, chapterId?: string];

export function plantScenes(scenes: Scene[]): void {
  for (const [name, documentId, charStart, chapterId] of scenes) {
    getDatabase().insert(schema.sceneProfiles).values({ name, documentId, charStart, chapterId }).run();
  }
}

type Event = [id: string, seqIndex: number, scene?: string, revealChapter?: number];

export function plantEvents(events: Event[]): void {
  for (const [id, seqIndex, occurredRef, revealChapter] of events) {
    const occurredKind = occurredRef ? 'scene' : 'manual';
    getDatabase()
      .insert(schema.storyEvents)
      .values({ id, seqIndex, title: id, occurredKind, occurredRef, revealChapter })
      .run();
  }
}

/** To the audience, unless `more` names a knower. */
export const disclose = (
  actor: BibleActor,
  factId: string,
  eventKind: DisclosureEventKind,
  position: DisclosurePosition,
  more: Partial<Pick<DisclosureEvent, 'knower' | 'note' | 'readerProfile'>> = {},
): DisclosureEvent => setDisclosure({ factId, knower: AUDIENCE, eventKind, position, ...more }, actor);
