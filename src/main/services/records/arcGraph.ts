import type { ArcRenaming, EscalationPoint, KnowledgeStoryArc } from '../../../shared/types/records';
import { isDatabaseInForce } from '../../db/database';
import { renameStoryArc as renameStoredArc } from '../../db/queries/identity/storyArcRename';
import * as storyArcs from '../../db/queries/records/storyArcs';
import type { GraphClient } from '../graph/GraphClient';
import { recordNodesWithChildren } from './childNodes';
import { mirror, recordOperations } from './mirroredRecords';
import { nameTakenMessage, notFoundMessage } from './recordRefusals';

/** Story arcs with their points: the nodes alone, for whoever writes many at once. */
export const arcNodes = recordNodesWithChildren<KnowledgeStoryArc, EscalationPoint>('StoryArc', {
  field: 'escalationPoints',
  table: 'EscalationPoint',
  edge: 'HAS_ESCALATION',
  toNode: ({ description, episodeNumber }, arc) => ({
    key: `${arc}#${description}@${episodeNumber}`,
    description,
    chapterNumber: episodeNumber,
  }),
  fromNode: ({ description, chapterNumber }) => ({
    description: description as string,
    episodeNumber: Number(chapterNumber),
  }),
  sortedBy: 'chapterNumber',
});

/** An update that gives a list of points puts it in the place of the old one; without one they stay. */
export const {
  create: createStoryArc,
  update: updateStoryArc,
  remove: deleteStoryArc,
  list: getStoryArcs,
  get: getStoryArc,
} = recordOperations({
  kind: 'story_arc',
  rows: {
    get: storyArcs.getStoryArc,
    upsert: storyArcs.upsertStoryArc,
    update: storyArcs.updateStoryArc,
    remove: storyArcs.deleteStoryArc,
  },
  nodes: arcNodes,
});

/** Renames an arc wherever the series names it. */
export async function renameStoryArc(graph: GraphClient, from: string, to: string): Promise<ArcRenaming> {
  const names = [from.trim(), to.trim()] as const;
  const [source, target] = names;
  if (target === '') return { ok: false, reason: 'An arc needs a name.' };
  if (target === source) return { ok: true };
  const [arc, taken] = isDatabaseInForce()
    ? names.map(storyArcs.getStoryArc)
    : await Promise.all(names.map((name) => getStoryArc(graph, name)));
  if (!arc) return { ok: false, reason: notFoundMessage('story_arc', source) };
  if (taken) return { ok: false, reason: nameTakenMessage('story_arc', target) };
  if (isDatabaseInForce()) renameStoredArc(source, target);
  await mirror(async () => {
    await Promise.all([arcNodes.remove(graph, source), arcNodes.put(graph, [{ ...arc, name: target }])]);
  });
  return { ok: true };
}
