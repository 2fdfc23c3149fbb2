import { eq } from 'drizzle-orm';
import { decodeList, toSafeNumber } from '../../../../shared/common/storedValues';
import { STORY_ARC_FIELDS } from '../../../../shared/facts/bibleFields';
import type { EscalationPoint, KnowledgeStoryArc } from '../../../../shared/types/records/records';
import { getDatabase, schema } from '../../database';
import {
  cataloguedFields,
  coerceList,
  type Field,
  type Given,
  hasSameEntries,
  LENIENT,
  recordStore,
  type UpdateOptions,
} from './recordStore';

const escalationPointOf = (entry: unknown): EscalationPoint => {
  const { description, episodeNumber } = Object(entry) as Partial<EscalationPoint>;
  return { description: LENIENT.text(description), episodeNumber: toSafeNumber(episodeNumber) };
};

const escalationPoints: Field = { write: coerceList, read: (stored) => decodeList(stored).map(escalationPointOf) };

const store = recordStore<KnowledgeStoryArc>()({
  table: schema.storyArcs,
  fields: { ...cataloguedFields(STORY_ARC_FIELDS, LENIENT), escalationPoints },
});

export const { get: getStoryArc, list: listStoryArcs, upsert: upsertStoryArc, remove: deleteStoryArc } = store;

const byChapter = (one: EscalationPoint, other: EscalationPoint): number => one.episodeNumber - other.episodeNumber;

/** An arc as it is shown: its points in the order of the chapters. */
export const withPointsInOrder = (arc: KnowledgeStoryArc): KnowledgeStoryArc => ({
  ...arc,
  escalationPoints: arc.escalationPoints.toSorted(byChapter),
});

/** What an edit makes of the points, of which an arc has each once; nothing when they are the stored ones. */
function editedPoints(name: string, entries: unknown[]): EscalationPoint[] | undefined {
  const points = entries.map(escalationPointOf);
  if (hasSameEntries(points, store.get(name)?.escalationPoints ?? [])) return undefined;
  const distinct = new Map(points.map((point) => [`${point.description}@${point.episodeNumber}`, point]));
  return [...distinct.values()].sort(byChapter);
}

export function updateStoryArc(name: string, changes: Given<KnowledgeStoryArc>, options: UpdateOptions = {}) {
  const points = Array.isArray(changes.escalationPoints) ? changes.escalationPoints : undefined;
  return store.update(name, {
    ...changes,
    escalationPoints: !points || options.listsAsGiven ? points : editedPoints(name, points),
  });
}

/** Renames the row alone; what names the arc elsewhere is the caller's, in the same transaction. */
export function renameStoryArcRow(from: string, to: string): void {
  getDatabase()
    .update(schema.storyArcs)
    .set({ name: to, updatedAt: new Date().toISOString() })
    .where(eq(schema.storyArcs.name, from))
    .run();
}
