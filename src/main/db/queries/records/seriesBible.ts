import { fieldNames, SERIES_BIBLE_FIELDS } from '../../../../shared/facts/bibleFields';
import { SINGLETON } from '../../../../shared/types/facts/bible';
import type { StoredSeriesBible } from '../../../../shared/types/records/records';
import { schema } from '../../database';
import { cataloguedFields, type Given, LENIENT, type RecordChange, recordStore } from './recordStore';

const store = recordStore<StoredSeriesBible & { id: string }>()({
  table: schema.seriesBible,
  key: 'id',
  fields: cataloguedFields(SERIES_BIBLE_FIELDS, LENIENT),
  readOnly: ['storyYear'],
});

export function getSeriesBible(): StoredSeriesBible | null {
  const record = store.get(SINGLETON);
  if (!record) return null;
  const { id, ...bible } = record;
  return bible;
}

export const upsertSeriesBible = (bible: Given<StoredSeriesBible>): void => store.upsert({ ...bible, id: SINGLETON });

/** Writes the given fields and no other; the first that are ever given make the series bible. */
export function updateSeriesBible(changes: Given<StoredSeriesBible>): RecordChange<StoredSeriesBible> | null {
  const bibleBefore = getSeriesBible();
  if (!bibleBefore && fieldNames(SERIES_BIBLE_FIELDS).some((field) => field in changes)) upsertSeriesBible(changes);
  else if (!store.update(SINGLETON, changes)) return null;
  return { before: bibleBefore, after: getSeriesBible() as StoredSeriesBible };
}
