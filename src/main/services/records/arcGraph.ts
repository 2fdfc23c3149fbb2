import type { ArcRenaming, EscalationPoint, KnowledgeStoryArc } from '../../../shared/types/records';
import { renameStoryArc as renameStoredArc } from '../../db/queries/identity/storyArcRename';
import * as storyArcs from '../../db/queries/records/storyArcs';
import type { GraphClient } from '../graph/GraphClient';
import { recordNodesWithChildren } from './childNodes';
import { recordOperations, writeMirrored } from './mirroredRecords';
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
  const [source, target] = [from.trim(), to.trim()];
  if (target === '') return { ok: false, reason: 'An arc needs a name.' };
  if (target === source) return { ok: true };
  const { arc, taken } = await writeMirrored<Record<'arc' | 'taken', KnowledgeStoryArc | null>>({
    rows() {
      const [arc, taken] = [storyArcs.getStoryArc(source), storyArcs.getStoryArc(target)];
      if (arc && !taken) renameStoredArc(source, target);
      return { arc, taken };
    },
    graphOnly: async () => ({ arc: await getStoryArc(graph, source), taken: await getStoryArc(graph, target) }),
    async graph({ arc, taken }) {
      if (!arc || taken) return;
      await Promise.all([arcNodes.remove(graph, source), arcNodes.put(graph, [{ ...arc, name: target }])]);
    },
  });
  if (!arc) return { ok: false, reason: notFoundMessage('story_arc', source) };
  if (taken) return { ok: false, reason: nameTakenMessage('story_arc', target) };
  return { ok: true };
}
