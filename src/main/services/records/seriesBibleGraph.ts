import { fieldNames, SERIES_BIBLE_FIELDS } from '../../../shared/facts/bibleFields';
import type { BibleActor } from '../../../shared/types/facts/bible';
import { SINGLETON } from '../../../shared/types/facts/bible';
import type { KnowledgeSeriesBible } from '../../../shared/types/records/records';
import type { Given } from '../../db/queries/records/recordStore';
import * as stored from '../../db/queries/records/seriesBible';
import type { GraphClient } from '../graph/GraphClient';
import { updateRecord, updateRecordRows } from './mirroredRecords';
import { recordNodes } from './recordNodes';

/** The fields of the series bible that can be set, texts before the list. */
export const SERIES_BIBLE_SET_COLS = [
  ...fieldNames(SERIES_BIBLE_FIELDS, 'scalar'),
  ...fieldNames(SERIES_BIBLE_FIELDS, 'array'),
];

/** The node alone, for whoever fills a whole graph. */
export const seriesBibleNodes = recordNodes<KnowledgeSeriesBible>(
  'SeriesBible',
  (bible) => ({ ...bible, id: SINGLETON }),
  ({ id, ...bible }) => bible as unknown as KnowledgeSeriesBible,
);

const seriesBible = {
  kind: 'series_bible' as const,
  rows: {
    get: stored.getSeriesBible,
    upsert: stored.upsertSeriesBible,
    update: (_: string, given: Given<KnowledgeSeriesBible>) => stored.updateSeriesBible(given),
  },
  nodes: {
    ...seriesBibleNodes,
    get: async (graph: GraphClient): Promise<KnowledgeSeriesBible> =>
      (await getSeriesBible(graph)) ?? ({} as KnowledgeSeriesBible),
  },
};

/** Changes the given fields. There is one series bible, and the first change makes it. */
export const updateSeriesBibleRows = (
  graph: GraphClient,
  changes: Given<KnowledgeSeriesBible>,
  actor: BibleActor,
): void => updateRecordRows(seriesBible, graph, SINGLETON, changes, actor);
export const updateSeriesBible = (
  graph: GraphClient,
  changes: Given<KnowledgeSeriesBible>,
  actor: BibleActor,
): Promise<void> => updateRecord(seriesBible, graph, SINGLETON, changes, actor);

export const getSeriesBible = (graph: GraphClient): Promise<KnowledgeSeriesBible | null> =>
  seriesBibleNodes.get(graph, SINGLETON);
