import { serializeFieldValue } from '../../../shared/facts/fieldValues';
import type { HistoryKind } from '../../../shared/types/facts/history';
import { upsertCharacterRelationship } from '../../db/queries/records/characters/characterRelationships';
import type { GraphClient } from '../graph/GraphClient';
import { savedWrite } from '../history/savedWrites';
import { applyImageSave } from '../pictures/recordPictures';
import { recreateStoryArcRows, saveStoryArcEdits } from '../records/arcGraph';
import { applyCharacterListsRows, saveCharacterEdits } from '../records/characters/characterEdits';
import { recreateCharacterRows } from '../records/characters/characters';
import { saveDraftRows } from '../records/draftGraph';
import { saveLexiconTerm, writeLexiconTerm } from '../records/lexicon';
import { recreateLocationRows, saveLocationEdits } from '../records/locationGraph';
import { recreatePropRows, savePropEdits } from '../records/propGraph';
import {
  writeReferenceByHandRows,
  writeReferenceRows,
  writeRoleByHandRows,
  writeRoleRows,
} from '../records/roleRefGraph';
import { saveSecretEdits } from '../records/secretGraph';
import { updateSeriesBibleRows } from '../records/seriesBibleGraph';
import type { RestorePlan } from './restorePlan';

/** The writers of each kind that a restore goes through, so that what it does is saved as any Save is. */

type Planned = Pick<RestorePlan, 'data' | 'edits' | 'waitingTies' | 'images'>;
type RecordWriter = (graph: GraphClient, ref: string, planned: Planned) => Promise<void>;
type RowsWriter = (graph: GraphClient, ref: string, planned: Planned) => void;

/** For writers that leave History to whoever calls them. */
const restored =
  (kind: HistoryKind, write: RowsWriter): RecordWriter =>
  (graph, ref, planned) =>
    savedWrite(kind, ref, () => write(graph, ref, planned), { source: 'restored' });

/** Puts what was planned into a record that exists, and keeps that in its History. */
export const RESTORE_WRITERS: Record<HistoryKind, RecordWriter> = {
  character: (graph, ref, { data, edits, images }) => saveCharacterEdits(graph, ref, data, edits, 'restored', images),
  location: (graph, ref, { data, images }) => saveLocationEdits(graph, ref, data, images, 'restored'),
  prop: (graph, ref, { data, images }) => savePropEdits(graph, ref, data, images, 'restored'),
  secret: (graph, ref, { data }) => saveSecretEdits(graph, ref, data, 'restored'),
  lexicon: (_graph, ref, { data }) => saveLexiconTerm(ref, data, 'restored'),
  story_arc: (graph, ref, { data }) => saveStoryArcEdits(graph, ref, data, 'restored'),
  series_bible: restored('series_bible', (graph, _ref, { data }) => updateSeriesBibleRows(graph, data, 'human')),
  role: restored('role', (graph, ref, { data }) => writeRoleByHandRows(graph, ref, serializeFieldValue(data.content))),
  reference: restored('reference', (graph, ref, { data }) =>
    writeReferenceByHandRows(graph, ref, serializeFieldValue(data.content)),
  ),
  draft: restored('draft', (graph, filename, { data }) => saveDraftRows(graph, { ...data, filename })),
};

/** Makes a deleted record again, as a step of an act; there is none of the kinds that aren't here. */
export const RECREATE_WRITERS: Partial<Record<HistoryKind, RowsWriter>> = {
  character(graph, name, { data, edits, waitingTies = [], images }) {
    recreateCharacterRows(graph, { ...data, name });
    // The author says nothing new: what is known of the ties and skills was left where it is.
    applyCharacterListsRows(graph, name, edits, 'tool');
    for (const { from, to, type, ...details } of waitingTies) upsertCharacterRelationship(from, to, type, details);
    applyImageSave('character', name, images);
  },
  location(graph, name, { data, images }) {
    recreateLocationRows(graph, { ...data, name });
    applyImageSave('location', name, images);
  },
  prop(graph, name, { data, images }) {
    recreatePropRows(graph, { ...data, name });
    applyImageSave('prop', name, images);
  },
  story_arc: (graph, name, { data }) => recreateStoryArcRows(graph, { ...data, name }),
  role: (graph, name, { data }) => writeRoleRows(graph, name, serializeFieldValue(data.content)),
  reference: (graph, name, { data }) => writeReferenceRows(graph, name, serializeFieldValue(data.content)),
  draft: (graph, filename, { data }) => saveDraftRows(graph, { ...data, filename }),
  lexicon: (_graph, name, { data }) => writeLexiconTerm(name, data),
};
