import { and, eq, exists, inArray, isNotNull, sql } from 'drizzle-orm';
import { type ScopeIndex, subjectKey } from '../../../../shared/audits/draftAudit/scope';
import { getDatabase, schema } from '../../database';

const { bibleFactEvidence, bibleFacts, sceneProfiles, storyEvents } = schema;

const SUBJECT = { kind: bibleFacts.subjectKind, ref: bibleFacts.subjectRef };
const keysOf = (subjects: { kind: string; ref: string }[]): Set<string> =>
  new Set(subjects.map(({ kind, ref }) => subjectKey(kind, ref)));

function subjectsCitedIn(documentId: string): Set<string> {
  const series = getDatabase();
  const { factId, documentId: cited } = bibleFactEvidence;
  const facts = series.select({ factId }).from(bibleFactEvidence).where(eq(cited, documentId));
  return keysOf(series.selectDistinct(SUBJECT).from(bibleFacts).where(inArray(bibleFacts.id, facts)).all());
}

/** Stops at each subject's first citation: joining every fact to its evidence takes many times as long. */
function subjectsCitedAnywhere(): Set<string> {
  const series = getDatabase();
  const subjects = series.selectDistinct(SUBJECT).from(bibleFacts).as('subjects');
  const citations = series
    .select({ found: sql`1` })
    .from(bibleFacts)
    .innerJoin(bibleFactEvidence, eq(bibleFactEvidence.factId, bibleFacts.id))
    .where(
      and(eq(SUBJECT.kind, subjects.kind), eq(SUBJECT.ref, subjects.ref), isNotNull(bibleFactEvidence.documentId)),
    );
  return keysOf(series.select().from(subjects).where(exists(citations)).all());
}

/** The names are matched here, since SQLite knows the case of A to Z only. */
function listEventDocuments(): [eventId: string, documentId: string][] {
  const series = getDatabase();
  const scenes = series.select({ name: sceneProfiles.name, id: sceneProfiles.documentId }).from(sceneProfiles).all();
  const documentOfScene = new Map(scenes.map(({ name, id }) => [name.toLowerCase(), id]));
  return series
    .select({ id: storyEvents.id, scene: storyEvents.occurredRef })
    .from(storyEvents)
    .where(eq(storyEvents.occurredKind, 'scene'))
    .all()
    .flatMap(({ id, scene }) => {
      const documentId = scene && documentOfScene.get(scene.toLowerCase());
      return documentId ? [[id, documentId]] : [];
    });
}

export function loadScopeIndex(documentId: string | null): ScopeIndex {
  const events = listEventDocuments();
  return {
    documentId,
    subjectFromDraft: documentId ? subjectsCitedIn(documentId) : new Set(),
    subjectTraced: subjectsCitedAnywhere(),
    eventFromDraft: new Set(events.filter(([, source]) => source === documentId).map(([id]) => id)),
    eventTraced: new Set(events.map(([id]) => id)),
  };
}
