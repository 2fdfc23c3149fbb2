/*
 * Saves, deletes and lists chapter drafts, with the row as the source and a graph node as its
 * mirror. A save goes through `putRecordRows`, which upserts the row, reads it back and mirrors
 * what was stored; the reads here ask the graph instead. The node keeps `episodeNumber` as
 * `chapterNumber`, so the mapping in `draftNodes` renames it on the way in and back on the way
 * out.
 */
import type { KnowledgeDraft } from '../../../shared/types/records/records';
import * as rows from '../../db/queries/records/drafts';
import type { Given } from '../../db/queries/records/recordStore';
import type { GraphClient } from '../graph/GraphClient';
import { deleteRecord, deleteRecordRows, putRecord, putRecordRows } from './mirroredRecords';
import { recordNodes } from './recordNodes';

/** The nodes alone, for whoever writes many at once. */
export const draftNodes = recordNodes<KnowledgeDraft>(
  'Draft',
  ({ episodeNumber, ...draft }) => ({ ...draft, chapterNumber: episodeNumber }),
  ({ chapterNumber, version, ...draft }) =>
    ({ ...draft, episodeNumber: Number(chapterNumber), version: Number(version) }) as KnowledgeDraft,
);

const drafts = {
  kind: 'draft' as const,
  rows: { get: rows.getDraft, upsert: rows.upsertDraft, remove: rows.deleteDraft },
  nodes: draftNodes,
  // Runs only when no series is open, so there is no row to keep the dates. The first save's
  // `createdAt` is taken from the node, then from the draft, and only then from the clock; both
  // dates come after the spread so that they win over the draft's own.
  async graphOnly(graph: GraphClient, draft: KnowledgeDraft): Promise<void> {
    const updatedAt = new Date().toISOString();
    const createdAt = (await draftNodes.get(graph, draft.filename))?.createdAt || draft.createdAt || updatedAt;
    await draftNodes.put(graph, [{ ...draft, createdAt, updatedAt }]);
  },
};

/**
 * The file name must be given because the row is read back under it after the upsert.
 */
type NamedDraft = Given<KnowledgeDraft> & { filename: string };

/** Writes a draft over the one of its file name; when it was first saved stays. */
export const saveDraftRows = (graph: GraphClient, draft: NamedDraft): void =>
  putRecordRows(drafts, graph, draft.filename, draft);
export const saveDraft = (graph: GraphClient, draft: NamedDraft): Promise<void> =>
  putRecord(drafts, graph, draft.filename, draft);

export const deleteDraftRows = (graph: GraphClient, filename: string): void =>
  deleteRecordRows(drafts, graph, filename);
export const deleteDraft = (graph: GraphClient, filename: string): Promise<void> =>
  deleteRecord(drafts, graph, filename);

/** The drafts of a chapter, or those of all chapters one after the other; newer versions come first. */
export const draftsOf = (listedDrafts: readonly KnowledgeDraft[], episodeNumber?: number): KnowledgeDraft[] =>
  listedDrafts
    .filter((draft) => episodeNumber === undefined || draft.episodeNumber === episodeNumber)
    .sort((a, b) => a.episodeNumber - b.episodeNumber || b.version - a.version || (a.stage < b.stage ? -1 : 1));

/**
 * Nodes arrive sorted by key, and `draftsOf` orders them anew: chapter 2 v1, chapter 1 v1 and
 * chapter 1 v3 come out as 1 v3, 1 v1, 2 v1.
 */
export const getDrafts = async (graph: GraphClient, episodeNumber?: number): Promise<KnowledgeDraft[]> =>
  draftsOf(await draftNodes.list(graph), episodeNumber);
export const getDraft = (graph: GraphClient, filename: string): Promise<KnowledgeDraft | null> =>
  draftNodes.get(graph, filename);
