import { fieldNames, SERIES_BIBLE_FIELDS } from '../../../../shared/facts/bibleFields';
import { SINGLETON } from '../../../../shared/types/facts/bible';
import type { StoredSeriesBible } from '../../../../shared/types/records/records';
import { schema } from '../../database';
import { cataloguedFields, type Given, LENIENT, type RecordChange, recordStore } from './recordStore';

const store = recordStore<StoredSeriesBible & { id: string }>()({
  table: schema.seriesBible,
  key: 'id',
  fields: cataloguedFields(SERIES_BIBLE_FIELDS, LENIENT),
  shown: ['storyYear'],
});

export function getSeriesBible(): StoredSeriesBible | null {
  const stored = store.get(SINGLETON);
  if (!stored) return null;
  const { id, ...bible } = stored;
  return bible;
}

export const upsertSeriesBible = (bible: Given<StoredSeriesBible>): void => store.upsert({ ...bible, id: SINGLETON });

/** Writes the given fields and no other; the first that are ever given make the series bible. */
export function updateSeriesBible(given: Given<StoredSeriesBible>): RecordChange<StoredSeriesBible> | null {
  const before = getSeriesBible();
  if (!before && fieldNames(SERIES_BIBLE_FIELDS).some((field) => field in given)) upsertSeriesBible(given);
  else if (!store.update(SINGLETON, given)) return null;
  return { before, after: getSeriesBible() as StoredSeriesBible };
}
