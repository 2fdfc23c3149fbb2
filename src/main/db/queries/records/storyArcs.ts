import { eq } from 'drizzle-orm';
import { decodeList } from '../../../../shared/common/storedValues';
import { STORY_ARC_FIELDS } from '../../../../shared/facts/bibleFields';
import type { EscalationPoint, KnowledgeStoryArc } from '../../../../shared/types/records';
import { getDatabase, schema } from '../../database';
import { cataloguedFields, coerceList, type Field, type Given, LENIENT, recordStore } from './recordStore';

const escalationPointOf = (entry: unknown): EscalationPoint => {
  const { description, episodeNumber } = Object(entry) as Partial<EscalationPoint>;
  return { description: LENIENT.text(description), episodeNumber: Number(episodeNumber) || 0 };
};

const escalationPoints: Field = { write: coerceList, read: (stored) => decodeList(stored).map(escalationPointOf) };

const store = recordStore<KnowledgeStoryArc>({
  table: schema.storyArcs,
  fields: { ...cataloguedFields(STORY_ARC_FIELDS, LENIENT), escalationPoints },
});

export const { get: getStoryArc, list: listStoryArcs, upsert: upsertStoryArc, remove: deleteStoryArc } = store;

/** An arc has each of its points once; an edit leaves them in the order of the chapters. */
function arranged(points: unknown[]): EscalationPoint[] {
  const distinct = new Map(
    points.map(escalationPointOf).map((point) => [`${point.description}@${point.episodeNumber}`, point]),
  );
  return [...distinct.values()].sort((one, other) => one.episodeNumber - other.episodeNumber);
}

export const updateStoryArc = (name: string, given: Given<KnowledgeStoryArc>) =>
  store.update(name, {
    ...given,
    escalationPoints: Array.isArray(given.escalationPoints) ? arranged(given.escalationPoints) : undefined,
  });

/** Renames the row alone; what names the arc elsewhere is the caller's, in the same transaction. */
export function renameStoryArcRow(from: string, to: string): void {
  getDatabase()
    .update(schema.storyArcs)
    .set({ name: to, updatedAt: new Date().toISOString() })
    .where(eq(schema.storyArcs.name, from))
    .run();
}
