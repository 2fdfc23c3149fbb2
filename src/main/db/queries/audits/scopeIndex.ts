import { eq } from 'drizzle-orm';
import { type ScopeIndex, subjectKey } from '../../../../shared/audits/draftAudit/scope';
import { currentDatabasePath, getDatabase, getRawDatabase, schema } from '../../database';
import { withReadOnly } from '../../workerConnection';

const { sceneProfiles, storyEvents } = schema;

interface Subject {
  kind: string;
  ref: string;
}

const keysOf = (subjects: Subject[]): Set<string> => new Set(subjects.map(({ kind, ref }) => subjectKey(kind, ref)));

const CITED_IN = `SELECT DISTINCT subject_kind AS kind, subject_ref AS ref FROM bible_facts
  WHERE id IN (SELECT fact_id FROM bible_fact_evidence WHERE document_id = ?)`;
/** Stops at each subject's first citation: joining every fact to its evidence takes many times as long. */
const CITED_ANYWHERE = `SELECT kind, ref
  FROM (SELECT DISTINCT subject_kind AS kind, subject_ref AS ref FROM bible_facts)
  WHERE EXISTS (
    SELECT 1 FROM bible_facts AS fact JOIN bible_fact_evidence AS evidence ON evidence.fact_id = fact.id
    WHERE fact.subject_kind = kind AND fact.subject_ref = ref AND evidence.document_id IS NOT NULL)`;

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

function scopeIndexOf(documentId: string | null, citedIn: Subject[], citedAnywhere: Subject[]): ScopeIndex {
  const events = listEventDocuments();
  return {
    documentId,
    subjectFromDraft: keysOf(citedIn),
    subjectTraced: keysOf(citedAnywhere),
    eventFromDraft: new Set(events.filter(([, source]) => source === documentId).map(([id]) => id)),
    eventTraced: new Set(events.map(([id]) => id)),
  };
}

export function loadScopeIndex(documentId: string | null): ScopeIndex {
  const list = (sql: string, ...values: unknown[]) => getRawDatabase().prepare(sql).all(values) as Subject[];
  return scopeIndexOf(documentId, list(CITED_IN, documentId), list(CITED_ANYWHERE));
}

/** The same with the citations read on another thread: they are most of a long series. */
export async function loadScopeIndexAside(documentId: string | null): Promise<ScopeIndex> {
  const cited = await withReadOnly(currentDatabasePath(), async (db) => ({
    in: await db.query<Subject>(CITED_IN, documentId),
    anywhere: await db.query<Subject>(CITED_ANYWHERE),
  }));
  return scopeIndexOf(documentId, cited.in, cited.anywhere);
}
