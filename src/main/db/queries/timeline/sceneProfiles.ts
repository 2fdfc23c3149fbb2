import { between, eq, or, sql } from 'drizzle-orm';
import { decodeStrings } from '../../../../shared/common/storedValues';
import { SCENE_FIELDS } from '../../../../shared/facts/bibleFields';
import type {
  PlacedSceneProfile,
  ScenePlacement,
  ScenePresenceRow,
  SceneProfile,
} from '../../../../shared/types/records/scene';
import { getDatabase, getRawDatabase, inTransaction, type RawDatabase, schema } from '../../database';
import { perConnection } from '../../perConnection';
import { placeScenesInChapters } from '../../sceneChapters';
import { isStillShown, latestDraftOf, listRevisedTexts, listStillShown } from '../facts/documents';
import { cataloguedFields, type Given, recordStore, STRICT } from '../records/recordStore';

const { sceneProfiles } = schema;

/** As the key of a scene's presence read: the author has said who is only named, and no model says otherwise. */
export const AUTHOR_PRESENCE_KEY = 'author';

const profiles = recordStore<SceneProfile>()({ table: sceneProfiles, fields: cataloguedFields(SCENE_FIELDS, STRICT) });

export const { get: getSceneProfile, remove: deleteSceneProfile } = profiles;

const isNamed = (name: string) => eq(sceneProfiles.name, name);

function setColumns(name: string, columns: Partial<typeof sceneProfiles.$inferInsert>): void {
  getDatabase().update(sceneProfiles).set(columns).where(isNamed(name)).run();
}

/** Replaces fields and placement. Who is only named in the scene stays as it was read or ruled. */
export function upsertSceneProfile(scene: Given<SceneProfile> & { name: string }, placement: ScenePlacement): void {
  const { chapterId, documentId, charStart, charEnd } = placement;
  inTransaction(() => {
    profiles.upsert(scene);
    setColumns(scene.name, { chapterId, documentId, charStart, charEnd });
  });
}

const toPlaced = (row: typeof sceneProfiles.$inferSelect): PlacedSceneProfile => {
  const { name, synopsis, setting, timeOfDay, pov, mood, storyFunction, charStart, charEnd } = row;
  return {
    name,
    synopsis,
    setting,
    timeOfDay,
    pov,
    mood,
    storyFunction,
    charStart,
    charEnd,
    participants: decodeStrings(row.participants),
    mentioned: decodeStrings(row.mentioned),
    chapterId: row.chapterId || null,
    documentId: row.documentId || null,
    presenceReadKey: row.presenceReadKey || null,
    presenceReadModel: row.presenceReadModel || null,
  };
};

export const listSceneProfilesWithPlacement = (): PlacedSceneProfile[] =>
  getDatabase().select().from(sceneProfiles).all().map(toPlaced);

export const getPlacedSceneProfile = (name: string): PlacedSceneProfile | null =>
  getDatabase().select().from(sceneProfiles).where(isNamed(name)).all().map(toPlaced)[0] ?? null;

/** Those of one name, numbered or not: "3 May" and "3 May (2)". */
export const listScenesNamed = (name: string): PlacedSceneProfile[] =>
  getDatabase()
    .select()
    .from(sceneProfiles)
    // A closing bracket follows the opening one in the order of letters, so the key alone finds them.
    .where(or(isNamed(name), between(sceneProfiles.name, `${name} (`, `${name} )`)))
    .orderBy(sql`rowid`)
    .all()
    .map(toPlaced)
    .filter((scene) => scene.name === name || /^ \(\d+\)$/.test(scene.name.slice(name.length)));

export function getScenePresenceRow(name: string): ScenePresenceRow | null {
  const scene = getPlacedSceneProfile(name);
  return (
    scene && { participants: scene.participants, mentioned: scene.mentioned, presenceReadKey: scene.presenceReadKey }
  );
}

export function setScenePresence(name: string, mentioned: readonly string[], readKey: string, model: string): void {
  if (getScenePresenceRow(name)?.presenceReadKey === AUTHOR_PRESENCE_KEY) {
    throw new Error(`The author has said who is only named in "${name}"; a presence read does not overwrite that.`);
  }
  setColumns(name, {
    mentioned: JSON.stringify(mentioned),
    presenceReadKey: readKey,
    presenceReadModel: model,
    updatedAt: new Date().toISOString(),
  });
}

export const markScenePresenceAuthored = (name: string): void =>
  setColumns(name, { presenceReadKey: AUTHOR_PRESENCE_KEY, presenceReadModel: null });

const passagesOfScene = perConnection((raw: RawDatabase) =>
  raw.prepare<[{ name: string }], { documentId: string; chunkId: string | null }>(
    `SELECT quote.document_id AS documentId, quote.chunk_id AS chunkId
     FROM bible_facts AS fact JOIN bible_fact_evidence AS quote ON quote.fact_id = fact.id
     WHERE fact.subject_kind = 'scene' AND fact.subject_ref = @name AND quote.document_id IS NOT NULL
     UNION
     SELECT passage.document_id, passage.id FROM scene_profiles AS scene
     JOIN ingestion_chunks AS passage USING (document_id, char_start) WHERE scene.name = @name`,
  ),
);

/** Whether it is known only from earlier drafts, from passages that no book shows any more. */
export function isSceneOutdated(name: string): boolean {
  const [passages, revised] = [passagesOfScene(getRawDatabase()).all({ name }), listRevisedTexts()];
  const isOutdated = ({ documentId, chunkId }: (typeof passages)[number]): boolean =>
    !isStillShown(revised, documentId, chunkId) &&
    // Of a text that is in no book, nobody knows which part a later one has revised.
    (listStillShown(documentId).size > 0 || latestDraftOf(documentId) !== documentId);
  return passages.length > 0 && passages.every(isOutdated);
}

export const setSceneOffTimeline = (name: string, isOffTimeline: boolean): void => setColumns(name, { isOffTimeline });

export const listScenesOffTimeline = (): string[] =>
  getDatabase()
    .select({ name: sceneProfiles.name })
    .from(sceneProfiles)
    .where(eq(sceneProfiles.isOffTimeline, true))
    .all()
    .map(({ name }) => name);

/**
 * Where the first quotation of a scene stands in the passage from which it was read; null without one. A passage may tell
 * many scenes, and only this says in which order.
 */
export const SCENE_QUOTED_AT = sql<number | null>`(
  SELECT min(quote.char_start) FROM bible_facts AS fact
  JOIN bible_fact_evidence AS quote ON quote.fact_id = fact.id AND quote.locator = 'exact'
    AND quote.document_id = scene_profiles.document_id
    AND quote.char_start >= scene_profiles.char_start AND quote.char_start < scene_profiles.char_end
  WHERE fact.subject_kind = 'scene' AND fact.subject_ref = scene_profiles.name)`;

/** By the names of the scenes that have one. */
export function mapSceneQuotations(): ReadonlyMap<string, number> {
  const rows = getDatabase().select({ name: sceneProfiles.name, at: SCENE_QUOTED_AT }).from(sceneProfiles).all();
  return new Map(rows.flatMap(({ name, at }) => (at === null ? [] : [[name, at] as const])));
}

/** For whoever has written scenes, their quotations or the spans of chapters. */
export const placeScenes = (): void => placeScenesInChapters(getRawDatabase());
