import { serializeFieldValue } from '../../../shared/facts/fieldValues';
import type { HistoryKind } from '../../../shared/types/history';
import type { GraphClient } from '../graph/GraphClient';
import { savedWrite } from '../history/savedWrites';
import { applyImageSave } from '../pictures/recordPictures';
import { createStoryArc, updateStoryArc } from '../records/arcGraph';
import { applyCharacterLists, saveCharacterEdits } from '../records/characters/characterEdits';
import { createCharacter } from '../records/characters/characters';
import { saveDraft } from '../records/draftGraph';
import { saveLexiconTerm, writeLexiconTerm } from '../records/lexicon';
import { createLocation, saveLocationEdits } from '../records/locationGraph';
import { createProp, savePropEdits } from '../records/propGraph';
import { createReference, createRole, updateReference, updateRole } from '../records/roleRefGraph';
import { saveSecretEdits } from '../records/secretGraph';
import { updateSeriesBible } from '../records/seriesBibleGraph';
import type { RestorePlan } from './restorePlan';

/** The writers of each kind that a restore goes through, so that what it does is saved as any Save is. */

type Planned = Pick<RestorePlan, 'data' | 'edits' | 'images'>;
type RecordWriter = (graph: GraphClient, ref: string, planned: Planned) => Promise<void>;

/** For writers that leave History to whoever calls them. */
const restored =
  (kind: HistoryKind, write: RecordWriter): RecordWriter =>
  (graph, ref, planned) =>
    savedWrite(kind, ref, () => write(graph, ref, planned), { source: 'restored' });

/** Puts what was planned into a record that exists, and keeps that in its History. */
export const RESTORE_WRITERS: Record<HistoryKind, RecordWriter> = {
  character: (graph, ref, { data, edits, images }) => saveCharacterEdits(graph, ref, data, edits, 'restored', images),
  location: (graph, ref, { data, images }) => saveLocationEdits(graph, ref, data, images, 'restored'),
  prop: (graph, ref, { data, images }) => savePropEdits(graph, ref, data, images, 'restored'),
  secret: (graph, ref, { data }) => saveSecretEdits(graph, ref, data, 'restored'),
  lexicon: (_graph, ref, { data }) => saveLexiconTerm(ref, data, 'restored'),
  story_arc: restored('story_arc', (graph, ref, { data }) => updateStoryArc(graph, ref, data, 'human')),
  series_bible: restored('series_bible', (graph, _ref, { data }) => updateSeriesBible(graph, data, 'human')),
  role: restored('role', (graph, ref, { data }) => updateRole(graph, ref, serializeFieldValue(data.content))),
  reference: restored('reference', (graph, ref, { data }) =>
    updateReference(graph, ref, serializeFieldValue(data.content)),
  ),
  draft: restored('draft', (graph, filename, { data }) => saveDraft(graph, { ...data, filename })),
};

/** Makes a deleted record again; there is none of the kinds that aren't here. */
export const RECREATE_WRITERS: Partial<Record<HistoryKind, RecordWriter>> = {
  async character(graph, name, { data, edits, images }) {
    await createCharacter(graph, { ...data, name });
    // The author says nothing new: what is known of the ties and skills was left where it is.
    await applyCharacterLists(graph, name, edits, 'tool');
    applyImageSave('character', name, images);
  },
  async location(graph, name, { data, images }) {
    await createLocation(graph, { ...data, name });
    applyImageSave('location', name, images);
  },
  async prop(graph, name, { data, images }) {
    await createProp(graph, { ...data, name });
    applyImageSave('prop', name, images);
  },
  story_arc: (graph, name, { data }) => createStoryArc(graph, { ...data, name }),
  role: (graph, name, { data }) => createRole(graph, name, serializeFieldValue(data.content)),
  reference: (graph, name, { data }) => createReference(graph, name, serializeFieldValue(data.content)),
  draft: (graph, filename, { data }) => saveDraft(graph, { ...data, filename }),
  lexicon: async (_graph, name, { data }) => writeLexiconTerm(name, data),
};
