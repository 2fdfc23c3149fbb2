import { byName } from '../../shared/common/collator';
import type { ImageEdits } from '../../shared/types/image';
import { currentDatabasePath, hasSeries } from '../db/database';
import { getCharacterProfile, listCharacterProfiles } from '../db/queries/records/characters/characterProfiles';
import { resolveCharacterRef } from '../db/queries/records/characters/characterRefs';
import { listDurableRelationshipsFor } from '../db/queries/records/characters/characterRelationships';
import { listSkillsFor } from '../db/queries/records/characters/characterSkills';
import { getDraft, listDrafts } from '../db/queries/records/drafts';
import { listLexiconTermViews } from '../db/queries/records/lexicon';
import { listLocationProfiles } from '../db/queries/records/locationProfiles';
import { getPropProfile, listPropProfiles } from '../db/queries/records/propProfiles';
import { getNote, listNotes } from '../db/queries/records/roleRefNotes';
import { listSecretProfiles } from '../db/queries/records/secretProfiles';
import { getSeriesBible, SINGLETON } from '../db/queries/records/seriesBible';
import { listStoryArcs } from '../db/queries/records/storyArcs';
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
import * as characterGraph from '../services/records/characters/characterGraph';
import * as draftGraph from '../services/records/draftGraph';
import { saveEdits } from '../services/records/editorSave';
import { createByHand, createNew } from '../services/records/handMadeRecords';
import { removeLexiconTerm, saveLexiconTerm } from '../services/records/lexicon';
import * as locationGraph from '../services/records/locationGraph';
import * as propGraph from '../services/records/propGraph';
import { nameTakenMessage } from '../services/records/recordRefusals';
import * as roleRefGraph from '../services/records/roleRefGraph';
import * as secretGraph from '../services/records/secretGraph';
import { getHandlerContext, handle, handleSeriesWrite } from './frame';

const graph = (): GraphClient => getHandlerContext().graphClient;

const withFolder = (edits?: ImageEdits): ImageSave | undefined =>
  edits && { edits, root: mediaRootFor(currentDatabasePath()) };

function registerPeople(): void {
  handle('writing:getSeriesBible', getSeriesBible);
  handleSeriesWrite('writing:updateSeriesBible', (data) =>
    savedWrite('series_bible', SINGLETON, () => characterGraph.updateSeriesBible(graph(), data, 'human')),
  );

  handle('writing:getCharacters', () => listCharacterProfiles().sort(byName));
  handle('writing:getCharacter', getCharacterProfile);
  handleSeriesWrite('writing:createCharacter', (data) =>
    createByHand('character', data.name, () => characterGraph.createCharacter(graph(), data)),
  );
  handleSeriesWrite('writing:updateCharacter', (name, data, lists, pictures) =>
    saveCharacterEdits(graph(), name, data, lists, 'yours', withFolder(pictures)),
  );
  handleSeriesWrite('writing:deleteCharacter', (name) =>
    deletedWrite('character', name, () => characterGraph.deleteCharacter(graph(), name)),
  );
  handle('writing:getCharacterKnowledge', async (name, asOfChapter) => {
    await getHandlerContext().graphIsFilled;
    return queryCharacterKnowledge(graph(), name, asOfChapter);
  });
  handle('writing:resolveCharacterRef', resolveCharacterRef);
  handle('writing:getCharacterSkills', (name) =>
    listSkillsFor(name)
      .map(({ skillName, level }) => ({ name: skillName, level }))
      .sort(byName),
  );
  handle('writing:getCharacterRelationships', listDurableRelationshipsFor);
  handleSeriesWrite('writing:addCharacterRelationship', (from, to, type, details) =>
    saveCanvasTie(graph(), 'add', from, to, type, details),
  );
  handleSeriesWrite('writing:removeCharacterRelationship', (from, to, type) =>
    saveCanvasTie(graph(), 'remove', from, to, type),
  );
}

function registerPlacesAndThings(): void {
  handle('writing:getLocations', () => listLocationProfiles().sort(byName));
  handleSeriesWrite('writing:createLocation', (data) =>
    createByHand('location', data.name, () => locationGraph.createLocation(graph(), data)),
  );
  handleSeriesWrite('writing:updateLocation', (name, data, pictures) =>
    locationGraph.saveLocationEdits(graph(), name, data, withFolder(pictures)),
  );
  handleSeriesWrite('writing:deleteLocation', (name) =>
    deletedWrite('location', name, () => locationGraph.deleteLocation(graph(), name)),
  );

  handle('writing:getProps', listPropProfiles);
  handle('writing:getProp', getPropProfile);
  handleSeriesWrite('writing:createProp', (data) =>
    createByHand('prop', data.name, () => propGraph.createProp(graph(), data)),
  );
  handleSeriesWrite('writing:updateProp', (name, data, pictures) =>
    propGraph.savePropEdits(graph(), name, data, withFolder(pictures)),
  );
  handleSeriesWrite('writing:deleteProp', (name) =>
    deletedWrite('prop', name, () => propGraph.deleteProp(graph(), name)),
  );
}

function registerStory(): void {
  handle('writing:getSecrets', listSecretProfiles);
  handleSeriesWrite('writing:createSecret', (data) => {
    const name = (data.name ?? '').trim();
    if (name === '') throw new Error('A secret needs a name.');
    const isTaken = listSecretProfiles().some((secret) => secret.name.toLowerCase() === name.toLowerCase());
    if (isTaken) throw new Error(nameTakenMessage('secret', name));
    return createByHand('secret', name, () => secretGraph.createSecret(graph(), { ...data, name }));
  });
  handleSeriesWrite('writing:updateSecret', (name, data) => secretGraph.saveSecretEdits(graph(), name, data));

  handle('writing:getStoryArcs', () => listStoryArcs().sort(byName));
  handleSeriesWrite('writing:createStoryArc', (data) =>
    createByHand('story_arc', data.name, () => arcGraph.createStoryArc(graph(), data)),
  );
  handleSeriesWrite('writing:updateStoryArc', (name, data) =>
    saveEdits('story_arc', name, () => arcGraph.updateStoryArc(graph(), name, data, 'human')),
  );
  handleSeriesWrite('writing:renameStoryArc', (from, to) =>
    savedWrite('story_arc', from.trim(), () => arcGraph.renameStoryArc(graph(), from, to), { refAfter: to.trim() }),
  );
  handleSeriesWrite('writing:deleteStoryArc', (name) =>
    deletedWrite('story_arc', name, () => arcGraph.deleteStoryArc(graph(), name)),
  );
  handle('writing:getEvents', listEventsWithChapter);
}

function registerTexts(): void {
  handle('writing:getDrafts', (chapter) => draftGraph.draftsOf(listDrafts(), chapter));
  handle('writing:getDraft', getDraft);
  handleSeriesWrite('writing:saveDraft', (draft) =>
    savedWrite('draft', draft.filename, () => draftGraph.saveDraft(graph(), draft)),
  );
  handleSeriesWrite('writing:deleteDraft', (filename) =>
    deletedWrite('draft', filename, () => draftGraph.deleteDraft(graph(), filename)),
  );

  handle('writing:getRoles', () => listNotes('role').sort(byName));
  handle('writing:getRole', (name) => getNote('role', name));
  handleSeriesWrite('writing:createRole', (name, content) =>
    createNew('role', name, () => roleRefGraph.createRole(graph(), name, content)),
  );
  handleSeriesWrite('writing:updateRole', (name, content) =>
    savedWrite('role', name, () => roleRefGraph.updateRole(graph(), name, content)),
  );
  handleSeriesWrite('writing:deleteRole', (name) =>
    deletedWrite('role', name, () => roleRefGraph.deleteRole(graph(), name)),
  );
  handle('writing:getReferences', () => listNotes('reference').sort(byName));
  handle('writing:getReference', (name) => getNote('reference', name));
  handleSeriesWrite('writing:createReference', (name, content) =>
    createNew('reference', name, () => roleRefGraph.createReference(graph(), name, content)),
  );
  handleSeriesWrite('writing:updateReference', (name, content) =>
    savedWrite('reference', name, () => roleRefGraph.updateReference(graph(), name, content)),
  );
  handleSeriesWrite('writing:deleteReference', (name) =>
    deletedWrite('reference', name, () => roleRefGraph.deleteReference(graph(), name)),
  );

  handle('lexicon:list', () => (hasSeries() ? listLexiconTermViews() : []));
  handleSeriesWrite('lexicon:save', async (name, data) => {
    if (!hasSeries()) return false;
    await saveLexiconTerm(name, data);
    return true;
  });
  handleSeriesWrite('lexicon:delete', async (name) => {
    if (!hasSeries()) return false;
    await removeLexiconTerm(name);
    return true;
  });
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
  registerVocabularies();
}
