import type { MintUndoReport } from '../../../../shared/types/audits/convergence';
import type { StoryEvent } from '../../../../shared/types/timeline/timeline';
import { listEvents } from '../../../db/queries/timeline/storyEvents';
import { undoMintOnTimeline } from '../../../services/audits/convergenceMint';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { rebuildGraphReplacingAll } from '../../../services/series/GraphRebuilder';

/** What the measures that try a mint and its undo share. */

/** Of the scenes with a character, the first of those with the most participants. */
export const busiestScene = (): StoryEvent | undefined =>
  listEvents()
    .filter(({ participants }) => participants.some(({ entityKind }) => entityKind === 'character'))
    .sort((one, other) => other.participants.length - one.participants.length)[0];

export async function undoAndRebuild(graph: GraphClient, mintId: string): Promise<MintUndoReport> {
  const undone = await undoMintOnTimeline(mintId);
  if (undone.graphRebuildRequired) await rebuildGraphReplacingAll(graph);
  return undone;
}
