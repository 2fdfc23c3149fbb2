import { listSceneNames } from '../../../db/queries/ingestion/priorSources';
import { finishInSlices } from '../../tasks/inSlices';
import { findOtherDrafts } from '../chapters/revisions';

/** They have to leave a local model room for the passage. */
const MOST_SCENES = 200;

/**
 * The scenes that the bible has of a text or another draft of it. A model that isn't told their names makes up new ones, and
 * each scene is there twice.
 */
export async function listKnownScenes(documentId: string): Promise<string[]> {
  const drafts = await finishInSlices(findOtherDrafts(documentId));
  return listSceneNames([documentId, ...drafts]).slice(0, MOST_SCENES);
}
