/*
 * Keeps story arcs and their escalation points both as rows and as graph nodes. The usual
 * operations are built from one description of the two stores, and the editor's Save runs the row
 * update inside the shared saving step. Renaming is written out here, because an arc's name is
 * part of its points' keys. It exists once for the rows, with the nodes mirrored after them, and
 * once for the graph alone, and both decide by the same checks.
 */
import { nameMissingMessage, nameTakenMessage, notFoundMessage } from '../../../shared/records/recordRefusals';
import type { SaveSource } from '../../../shared/types/facts/history';
import type { ArcRenaming, EscalationPoint, KnowledgeStoryArc } from '../../../shared/types/records/records';
import { renameStoryArc as renameStoredArc } from '../../db/queries/identity/storyArcRename';
import type { Given } from '../../db/queries/records/recordStore';
import * as storyArcs from '../../db/queries/records/storyArcs';
import type { GraphClient } from '../graph/GraphClient';
import { mirror } from '../graph/mirror';
import { recordNodesWithChildren } from './childNodes';
import { saveEdits } from './editorSave';
import { asAct, recordOperations } from './mirroredRecords';

/** Story arcs with their points: the nodes alone, for whoever writes many at once. */
export const arcNodes = recordNodesWithChildren<KnowledgeStoryArc, EscalationPoint>('StoryArc', {
  field: 'escalationPoints',
  table: 'EscalationPoint',
  edge: 'HAS_ESCALATION',
  // A point has no id of its own: `Siege` in episode 7 of the arc `Fall` gets the key
  // `Fall#Siege@7`. Changing any of the three makes another key.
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
  createRows: createStoryArcRows,
  recreateRows: recreateStoryArcRows,
  updateRows: updateStoryArcRows,
  removeRows: deleteStoryArcRows,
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

/** The arc editor's Save. */
export const saveStoryArcEdits = (
  graph: GraphClient,
  name: string,
  changes: Given<KnowledgeStoryArc>,
  source?: SaveSource,
): Promise<void> =>
  saveEdits(
    'story_arc',
    name,
    () => updateStoryArcRows(graph, name, changes, 'human', { listsAsGiven: source === 'restored' }),
    { source },
  );

/**
 * Null where no arc has the name.
 */
type FoundArc = KnowledgeStoryArc | null;

/** The arc that gets another name, or the answer where none does. */
function arcToRename(source: string, target: string, arc: FoundArc, holder: FoundArc): KnowledgeStoryArc | ArcRenaming {
  // The order of the checks decides the answer. A name that stays the same counts as done before
  // anyone asks whether the arc exists, and without it the arc would be found as the holder of its
  // own name.
  if (target === '') return { ok: false, reason: nameMissingMessage('story_arc') };
  if (target === source) return { ok: true };
  if (!arc) return { ok: false, reason: notFoundMessage('story_arc', source) };
  return holder ? { ok: false, reason: nameTakenMessage('story_arc', target) } : arc;
}

/**
 * The points' keys begin with the arc's name, so the old nodes are removed and new ones put. Both
 * can run at once because the two names differ, which `arcToRename` has made sure of.
 */
const renameNodes = (graph: GraphClient, arc: KnowledgeStoryArc, name: string): Promise<unknown> =>
  Promise.all([arcNodes.remove(graph, arc.name), arcNodes.put(graph, [{ ...arc, name }])]);

/** Renames an arc wherever the series names it. */
export function renameStoryArcRows(graph: GraphClient, from: string, to: string): ArcRenaming {
  // Trimmed before comparing, so renaming `Fall` to `Fall ` writes nothing.
  const [source, target] = [from.trim(), to.trim()];
  const arc = arcToRename(source, target, storyArcs.getStoryArc(source), storyArcs.getStoryArc(target));
  // Only an answer has `ok`; an arc must never get a field of that name.
  if ('ok' in arc) return arc;
  renameStoredArc(source, target);
  // `arc` was read before the rows changed and still has the old name, by which its nodes are
  // removed.
  mirror(graph, () => renameNodes(graph, arc, target));
  return { ok: true };
}

/**
 * The same for the graph alone: both arcs are looked up there, and the answer waits for the nodes.
 */
export const renameStoryArc = asAct(renameStoryArcRows, async (graph, from, to): Promise<ArcRenaming> => {
  const [source, target] = [from.trim(), to.trim()];
  const arc = arcToRename(source, target, await getStoryArc(graph, source), await getStoryArc(graph, target));
  if ('ok' in arc) return arc;
  await renameNodes(graph, arc, target);
  return { ok: true };
});
