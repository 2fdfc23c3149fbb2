import { eq } from 'drizzle-orm';
import { groupBy } from '../../../../shared/common/groupBy';
import type { EventParticipant } from '../../../../shared/types/timeline/timeline';
import { getDatabase, getRawDatabase, inTransaction, schema } from '../../database';
import { insertedRow, updatedRow } from '../common/returnedRows';
import { writtenFields } from '../common/writtenFields';
import { listLegacyCharacters } from '../records/characters/legacyCharacters';

/**
 * Scenes of a screenplay, kept from series that began as one. The application reads them for the timeline and deletes
 * them with their chapter.
 */
const { scenes, dialogLines, actionBlocks, characterAppearances, locations, sceneLocations } = schema;

export type LegacyScene = typeof scenes.$inferSelect;
type NewScene = Omit<typeof scenes.$inferInsert, 'id'>;

/** By the ids of their chapters. */
export const mapScenes = (): Map<string, LegacyScene[]> =>
  groupBy(getDatabase().select().from(scenes).all(), ({ chapterId }) => chapterId);

export const getLegacyScene = (id: string): LegacyScene | null =>
  getDatabase().select().from(scenes).where(eq(scenes.id, id)).get() ?? null;

export const createLegacyScene = (scene: NewScene): LegacyScene =>
  insertedRow(getDatabase().insert(scenes).values(writtenFields(scenes, scene)).returning());

export function updateLegacyScene(id: string, changes: Partial<NewScene>): LegacyScene | null {
  const updated = { ...writtenFields(scenes, changes), updatedAt: new Date().toISOString() };
  return updatedRow(getDatabase().update(scenes).set(updated).where(eq(scenes.id, id)).returning());
}

export const getSceneDialogLines = (sceneId: string) =>
  getDatabase().select().from(dialogLines).where(eq(dialogLines.sceneId, sceneId)).all();

export const getSceneActionBlocks = (sceneId: string) =>
  getDatabase().select().from(actionBlocks).where(eq(actionBlocks.sceneId, sceneId)).all();

const getSceneCharacterAppearances = (sceneId: string) =>
  getDatabase().select().from(characterAppearances).where(eq(characterAppearances.sceneId, sceneId)).all();

const listLocations = () => getDatabase().select().from(locations).all();

const listSceneLocations = (sceneId: string) =>
  getDatabase().select().from(sceneLocations).where(eq(sceneLocations.sceneId, sceneId)).all();

type NameMaps = Record<'character' | 'location', Map<string, string>>;

const namesById = (rows: { id: string; name: string }[]) => new Map(rows.map(({ id, name }) => [id, name]));

/** The characters of the given books, and the locations of all. */
export const entityNameMaps = (bookIds: readonly string[]): NameMaps => ({
  character: namesById(bookIds.flatMap(listLegacyCharacters)),
  location: namesById(listLocations()),
});

/** Whoever has no name is left out. */
export function sceneParticipants(sceneId: string, names: NameMaps): EventParticipant[] {
  const present = (entityKind: keyof NameMaps, id: string): EventParticipant[] => {
    const entityRef = names[entityKind].get(id);
    return entityRef ? [{ entityKind, entityRef, role: 'present' }] : [];
  };
  return [
    ...getSceneCharacterAppearances(sceneId).flatMap(({ characterId }) => present('character', characterId)),
    ...listSceneLocations(sceneId).flatMap(({ locationId }) => present('location', locationId)),
  ];
}

export const createDialogLine = (line: Omit<typeof dialogLines.$inferInsert, 'id'>) =>
  insertedRow(getDatabase().insert(dialogLines).values(writtenFields(dialogLines, line)).returning());

export const createActionBlock = (block: Omit<typeof actionBlocks.$inferInsert, 'id'>) =>
  insertedRow(getDatabase().insert(actionBlocks).values(writtenFields(actionBlocks, block)).returning());

/** What hangs on a scene, each table before those that its rows name. */
const NAMING_A_SHOT = ['takes', 'shot_compositions'];
const NAMING_A_SCENE = [
  'director_notes',
  'claude_notes',
  'shots',
  'dialog_lines',
  'action_blocks',
  'vfx_requirements',
  'audio_requirements',
  'decision_logs',
  'checkpoints',
  'conversations',
  'scene_locations',
  'character_appearances',
  'scene_lighting',
  'camera_moves',
  'character_blocking_marks',
  'scene_audio',
  'scene_vfx',
  'production_schedule',
];

function deleteScenesWhere(column: 'id' | 'chapter_id', value: string): void {
  const raw = getRawDatabase();
  const sceneIds = `SELECT id FROM scenes WHERE ${column} = ?`;
  inTransaction(() => {
    for (const table of NAMING_A_SHOT) {
      raw
        .prepare(`DELETE FROM ${table} WHERE shot_id IN (SELECT id FROM shots WHERE scene_id IN (${sceneIds}))`)
        .run(value);
    }
    for (const table of NAMING_A_SCENE) raw.prepare(`DELETE FROM ${table} WHERE scene_id IN (${sceneIds})`).run(value);
    raw.prepare(`DELETE FROM scenes WHERE ${column} = ?`).run(value);
  });
}

export const deleteScene = (sceneId: string): void => deleteScenesWhere('id', sceneId);
export const deleteAllScenesForChapter = (chapterId: string): void => deleteScenesWhere('chapter_id', chapterId);
