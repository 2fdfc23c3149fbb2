import { inListOrder } from '../../shared/common/collator';
import { nameTakenMessage } from '../../shared/records/recordRefusals';
import { SINGLETON } from '../../shared/types/facts/bible';
import type { ImageEdits } from '../../shared/types/records/image';
import type { NoteKind } from '../../shared/types/records/records';
import { currentDatabasePath, hasSeries } from '../db/database';
import { getCharacterProfile, listCharacterProfiles } from '../db/queries/records/characters/characterProfiles';
import { resolveCharacterRef } from '../db/queries/records/characters/characterRefs';
import { listDurableRelationshipsFor } from '../db/queries/records/characters/characterRelationships';
import { listSkillsFor } from '../db/queries/records/characters/characterSkills';
import * as legacyCharacters from '../db/queries/records/characters/legacyCharacters';
import { getDraft, listDrafts } from '../db/queries/records/drafts';
import { listLexiconTermViews } from '../db/queries/records/lexicon';
import { listLocationProfiles, withRoomsInOrder } from '../db/queries/records/locationProfiles';
import { getPropProfile, listPropProfiles } from '../db/queries/records/propProfiles';
import { getNote, listNotes } from '../db/queries/records/roleRefNotes';
import { listSecretProfiles } from '../db/queries/records/secretProfiles';
import { getSeriesBible } from '../db/queries/records/seriesBible';
import { listStoryArcs, withPointsInOrder } from '../db/queries/records/storyArcs';
import * as vocabularies from '../db/queries/records/vocabularies';
import { listEventsWithChapter } from '../db/queries/timeline/storyEvents';
import type { GraphClient } from '../services/graph/GraphClient';
import { deletedWrite, savedWrite } from '../services/history/savedWrites';
import { assembleKinshipQuery } from '../services/knowledge/kinshipQuery';
import { mediaRootFor } from '../services/pictures/mediaStore';
import type { ImageSave } from '../services/pictures/recordPictures';
import * as arcGraph from '../services/records/arcGraph';
import { queryCharacterKnowledge } from '../services/records/chapterKnowledge';
import { saveCanvasTie } from '../services/records/characters/canvasTies';
import { saveCharacterEdits } from '../services/records/characters/characterEdits';
import { createCharacterRows, deleteCharacterRows } from '../services/records/characters/characters';
import * as draftGraph from '../services/records/draftGraph';
import { createByHand, createNew } from '../services/records/handMadeRecords';
import { removeLexiconTerm, saveLexiconTerm } from '../services/records/lexicon';
import * as locationGraph from '../services/records/locationGraph';
import * as propGraph from '../services/records/propGraph';
import { checkFields, checkListEdits, requireRecordName } from '../services/records/recordInput';
import * as roleRefGraph from '../services/records/roleRefGraph';
import * as secretGraph from '../services/records/secretGraph';
import { updateSeriesBibleRows } from '../services/records/seriesBibleGraph';
import { requireFilledGraph } from '../services/series/GraphRebuilder';
import { readEventsInSlices } from '../services/tasks/readEventsInSlices';
import { getHandlerContext, handle, handleSeriesWrite } from './frame';

const graph = (): GraphClient => getHandlerContext().graphClient;

const withFolder = (edits?: ImageEdits): ImageSave | undefined =>
  edits && { edits, root: mediaRootFor(currentDatabasePath()) };

/** Checks a role or a reference note, and writes it in the given way. */
const noteWriter =
  (kind: NoteKind, save: typeof createNew, writeRows: typeof roleRefGraph.writeRoleByHandRows) =>
  (name: string, content: string): Promise<void> => {
    checkFields(kind, { content });
    return save(kind, requireRecordName(kind, name), () => writeRows(graph(), name, content));
  };

function registerPeople(): void {
  handle('writing:getSeriesBible', getSeriesBible);
  handleSeriesWrite('writing:updateSeriesBible', (data) =>
    savedWrite('series_bible', SINGLETON, () =>
      updateSeriesBibleRows(graph(), checkFields('series_bible', data), 'human'),
    ),
  );

  handle('writing:getCharacters', () => listCharacterProfiles().sort(inListOrder));
  handle('writing:getCharacter', getCharacterProfile);
  handleSeriesWrite('writing:createCharacter', (data) =>
    createByHand('character', checkFields('character', data).name, () => createCharacterRows(graph(), data)),
  );
  handleSeriesWrite('writing:updateCharacter', (name, data, lists, pictures) =>
    saveCharacterEdits(
      graph(),
      name,
      checkFields('character', data),
      checkListEdits(lists),
      'yours',
      withFolder(pictures),
    ),
  );
  handleSeriesWrite('writing:deleteCharacter', (name) =>
    deletedWrite('character', name, () => deleteCharacterRows(graph(), name)),
  );
  handle('writing:getCharacterKnowledge', async (name, asOfChapter) => {
    await requireFilledGraph(graph());
    return queryCharacterKnowledge(graph(), name, asOfChapter);
  });
  handle('writing:resolveCharacterRef', resolveCharacterRef);
  handle('writing:getCharacterSkills', (name) =>
    listSkillsFor(name)
      .map(({ skillName, level }) => ({ name: skillName, level }))
      .sort(inListOrder),
  );
  handle('writing:getCharacterRelationships', listDurableRelationshipsFor);
  handleSeriesWrite('writing:addCharacterRelationship', (from, to, type, details) =>
    saveCanvasTie(graph(), 'add', from, to, type, checkFields('relationship', details ?? {})),
  );
  handleSeriesWrite('writing:removeCharacterRelationship', (from, to, type) =>
    saveCanvasTie(graph(), 'remove', from, to, type),
  );
}

function registerPlacesAndThings(): void {
  handle('writing:getLocations', () => listLocationProfiles().map(withRoomsInOrder).sort(inListOrder));
  handleSeriesWrite('writing:createLocation', (data) =>
    createByHand('location', checkFields('location', data).name, () => locationGraph.createLocationRows(graph(), data)),
  );
  handleSeriesWrite('writing:updateLocation', (name, data, pictures) =>
    locationGraph.saveLocationEdits(graph(), name, checkFields('location', data), withFolder(pictures)),
  );
  handleSeriesWrite('writing:deleteLocation', (name) =>
    deletedWrite('location', name, () => locationGraph.deleteLocationRows(graph(), name)),
  );

  handle('writing:getProps', () => listPropProfiles().sort(inListOrder));
  handle('writing:getProp', getPropProfile);
  handleSeriesWrite('writing:createProp', (data) =>
    createByHand('prop', checkFields('prop', data).name, () => propGraph.createPropRows(graph(), data)),
  );
  handleSeriesWrite('writing:updateProp', (name, data, pictures) =>
    propGraph.savePropEdits(graph(), name, checkFields('prop', data), withFolder(pictures)),
  );
  handleSeriesWrite('writing:deleteProp', (name) =>
    deletedWrite('prop', name, () => propGraph.deletePropRows(graph(), name)),
  );
}

function registerStory(): void {
  handle('writing:getSecrets', () => listSecretProfiles().sort(inListOrder));
  handleSeriesWrite('writing:createSecret', (data) => {
    const name = requireRecordName('secret', checkFields('secret', data).name).trim();
    const isTaken = listSecretProfiles().some((secret) => secret.name.toLowerCase() === name.toLowerCase());
    if (isTaken) throw new Error(nameTakenMessage('secret', name));
    return createByHand('secret', name, () => secretGraph.createSecretRows(graph(), { ...data, name }));
  });
  handleSeriesWrite('writing:updateSecret', (name, data) =>
    secretGraph.saveSecretEdits(graph(), name, checkFields('secret', data)),
  );

  handle('writing:getStoryArcs', () => listStoryArcs().map(withPointsInOrder).sort(inListOrder));
  handleSeriesWrite('writing:createStoryArc', (data) =>
    createByHand('story_arc', checkFields('story_arc', data).name, () => arcGraph.createStoryArcRows(graph(), data)),
  );
  handleSeriesWrite('writing:updateStoryArc', (name, data) =>
    arcGraph.saveStoryArcEdits(graph(), name, checkFields('story_arc', data)),
  );
  handleSeriesWrite('writing:renameStoryArc', (from, to) =>
    savedWrite('story_arc', from.trim(), () => arcGraph.renameStoryArcRows(graph(), from, to), { refAfter: to.trim() }),
  );
  handleSeriesWrite('writing:deleteStoryArc', (name) =>
    deletedWrite('story_arc', name, () => arcGraph.deleteStoryArcRows(graph(), name)),
  );
  handle('writing:getEvents', () => readEventsInSlices(listEventsWithChapter));
}

function registerTexts(): void {
  handle('writing:getDrafts', (chapter) => draftGraph.draftsOf(listDrafts(), chapter));
  handle('writing:getDraft', getDraft);
  handleSeriesWrite('writing:saveDraft', (draft) =>
    savedWrite('draft', requireRecordName('draft', checkFields('draft', draft).filename), () =>
      draftGraph.saveDraftRows(graph(), draft),
    ),
  );
  handleSeriesWrite('writing:deleteDraft', (filename) =>
    deletedWrite('draft', filename, () => draftGraph.deleteDraftRows(graph(), filename)),
  );

  handle('writing:getRoles', () => listNotes('role').sort(inListOrder));
  handle('writing:getRole', (name) => getNote('role', name));
  handleSeriesWrite('writing:createRole', noteWriter('role', createNew, roleRefGraph.writeRoleByHandRows));
  handleSeriesWrite('writing:updateRole', noteWriter('role', savedWrite, roleRefGraph.writeRoleByHandRows));
  handleSeriesWrite('writing:deleteRole', (name) =>
    deletedWrite('role', name, () => roleRefGraph.deleteRoleRows(graph(), name)),
  );
  handle('writing:getReferences', () => listNotes('reference').sort(inListOrder));
  handle('writing:getReference', (name) => getNote('reference', name));
  handleSeriesWrite(
    'writing:createReference',
    noteWriter('reference', createNew, roleRefGraph.writeReferenceByHandRows),
  );
  handleSeriesWrite(
    'writing:updateReference',
    noteWriter('reference', savedWrite, roleRefGraph.writeReferenceByHandRows),
  );
  handleSeriesWrite('writing:deleteReference', (name) =>
    deletedWrite('reference', name, () => roleRefGraph.deleteReferenceRows(graph(), name)),
  );

  handle('lexicon:list', () => (hasSeries() ? listLexiconTermViews().sort(inListOrder) : []));
  handleSeriesWrite('lexicon:save', async (name, data) => {
    if (!hasSeries()) return false;
    await saveLexiconTerm(requireRecordName('lexicon', name), checkFields('lexicon', data));
    return true;
  });
  handleSeriesWrite('lexicon:delete', async (name) => {
    if (!hasSeries()) return false;
    await removeLexiconTerm(name);
    return true;
  });
}

function registerLegacyCharacters(): void {
  handle('character:list', legacyCharacters.listLegacyCharacters);
  handle('character:get', legacyCharacters.getLegacyCharacter);
  handle('character:create', legacyCharacters.createLegacyCharacter);
  handle('character:update', legacyCharacters.updateLegacyCharacter);
}

function registerVocabularies(): void {
  handle('rel:listTypes', vocabularies.listRelationshipTypes);
  handle('rel:addType', (label) => vocabularies.addRelationshipType(label));
  handle('rel:updateType', vocabularies.updateRelationshipTypeSemantics);
  handle('rel:removeType', vocabularies.removeRelationshipType);
  handle('rel:listGenders', vocabularies.listGenders);
  handle('rel:addGender', (label) => vocabularies.addGender(label));
  handle('rel:removeGender', vocabularies.removeGender);
  handle('rel:listPronounSets', vocabularies.listPronounSets);
  handle('rel:addPronounSet', vocabularies.addPronounSet);
  handle('rel:removePronounSet', vocabularies.removePronounSet);
  handle('rel:listKinshipTerms', vocabularies.listKinshipTerms);
  handle('rel:setKinshipTerm', vocabularies.setKinshipTerm);
  handle('kinship:query', assembleKinshipQuery);
}

export function registerRecordChannels(): void {
  registerPeople();
  registerPlacesAndThings();
  registerStory();
  registerTexts();
  registerLegacyCharacters();
  registerVocabularies();
}
