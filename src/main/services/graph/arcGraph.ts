import type { BibleActor } from '../../../shared/types/bible';
import type { ArcRenaming, EscalationPoint, KnowledgeStoryArc } from '../../../shared/types/records';
import { isDatabaseInForce } from '../../db/database';
import type { Given } from '../../db/queries/recordStore';
import { renameStoryArc as renameStoredArc } from '../../db/queries/storyArcRename';
import * as storyArcs from '../../db/queries/storyArcs';
import type { GraphClient } from '../GraphClient';
import { createRecord, deleteRecord, mirror, updateRecord } from './mirroredRecords';
import { recordNodesWithParts } from './recordParts';
import { alreadyCalled, noneCalled } from './recordRefusals';

/** Story arcs with their points: the nodes alone, for whoever writes many at once. */
export const arcNodes = recordNodesWithParts<KnowledgeStoryArc, EscalationPoint>('StoryArc', {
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

const arcs = {
  kind: 'story_arc' as const,
  rows: {
    get: storyArcs.getStoryArc,
    upsert: storyArcs.upsertStoryArc,
    update: storyArcs.updateStoryArc,
    remove: storyArcs.deleteStoryArc,
  },
  nodes: arcNodes,
};

export const createStoryArc = (graph: GraphClient, arc: Given<KnowledgeStoryArc> & { name: string }): Promise<void> =>
  createRecord(arcs, graph, arc.name, arc);

/** Changes the given fields. A list of points takes the place of the old one; without one they stay. */
export const updateStoryArc = (
  graph: GraphClient,
  name: string,
  changes: Given<KnowledgeStoryArc>,
  actor: BibleActor,
): Promise<void> => updateRecord(arcs, graph, name, changes, actor);

export const deleteStoryArc = (graph: GraphClient, name: string): Promise<void> => deleteRecord(arcs, graph, name);

export const getStoryArcs = (graph: GraphClient): Promise<KnowledgeStoryArc[]> => arcNodes.list(graph);
export const getStoryArc = (graph: GraphClient, name: string): Promise<KnowledgeStoryArc | null> =>
  arcNodes.get(graph, name);

/** Renames an arc wherever the series names it. */
export async function renameStoryArc(graph: GraphClient, from: string, to: string): Promise<ArcRenaming> {
  const names = [from.trim(), to.trim()] as const;
  const [source, target] = names;
  if (target === '') return { ok: false, reason: 'An arc needs a name.' };
  if (target === source) return { ok: true };
  const [arc, taken] = isDatabaseInForce()
    ? names.map(storyArcs.getStoryArc)
    : await Promise.all(names.map((name) => getStoryArc(graph, name)));
  if (!arc) return { ok: false, reason: noneCalled('story_arc', source) };
  if (taken) return { ok: false, reason: alreadyCalled('story_arc', target) };
  if (isDatabaseInForce()) renameStoredArc(source, target);
  await mirror(async () => {
    await Promise.all([arcNodes.remove(graph, source), arcNodes.put(graph, [{ ...arc, name: target }])]);
  });
  return { ok: true };
}
