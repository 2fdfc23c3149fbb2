/*
 * Takes story arcs through creation, edits, a rename and deletion, and checks that their
 * escalation points come through intact. The main run works on two arcs, then hands the same graph
 * to editAndRename inside an empty series, where the graph is also compared with the stored row.
 * Points are nodes of their own in the graph, so both parts end by counting them to find any left
 * without an arc. Those counts cover the whole graph, so each part relies on what the earlier
 * steps left there.
 */
import type { EscalationPoint } from '../../../shared/types/records/records';
import { listFactsForSubject } from '../../db/queries/facts/bibleFacts';
import * as rows from '../../db/queries/records/storyArcs';
import type { GraphClient } from '../../services/graph/GraphClient';
import {
  createStoryArc,
  deleteStoryArc,
  getStoryArc,
  getStoryArcs,
  renameStoryArc,
  updateStoryArc,
} from '../../services/records/arcGraph';
import { CLOSINGS } from '../kit/closings';
import { withGraph } from '../kit/graph';
import { must, selfCheck } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';

const fixture = {
  type: 'main',
  summary: 'steal the crown',
  setup: 'a tip',
  crisisPoint: 'the betrayal',
  resolution: 'escape',
  currentStatus: 'active',
};

const point = (description: string, episodeNumber: number): EscalationPoint => ({ description, episodeNumber });
/**
 * Flattens a list into one comparable text, such as "one@1|two@2". A missing list gives an empty
 * text, so an arc that does not exist fails a comparison instead of throwing.
 */
const listed = (points: EscalationPoint[] = []): string =>
  points.map(({ description, episodeNumber }) => `${description}@${episodeNumber}`).join('|');

/**
 * Counts over the whole graph and not per arc. If no row came back the result would be NaN, which
 * equals no expected number.
 */
async function countPoints(graph: GraphClient): Promise<number> {
  const [counted] = await graph.query('MATCH (point:EscalationPoint) RETURN count(point) AS points');
  return Number(counted?.points);
}

/** The points of an arc after each kind of edit and after a rename, in the graph and in its row. */
async function editAndRename(graph: GraphClient): Promise<void> {
  // Reads the points from both stores and requires both to match. If only one was updated, the
  // message shows which one lags behind.
  async function mustHold(name: string, step: string, expected: string): Promise<void> {
    const held = listed((await getStoryArc(graph, name))?.escalationPoints);
    const stored = listed(rows.getStoryArc(name)?.escalationPoints);
    const isRight = held === expected && stored === expected;
    must(isRight, `71-02: ${step} — want ${expected}, graph ${held}, row ${stored}`);
  }
  await createStoryArc(graph, { ...fixture, name: 'Arc L', escalationPoints: [point('one', 1)] });

  // The summary and the list change in one call, so the check after it can tell whether saving the
  // points lost the other field.
  const two = { summary: 's2', escalationPoints: [point('one', 1), point('two', 2)] };
  await updateStoryArc(graph, 'Arc L', two, 'human');
  await mustHold('Arc L', 'an edit that ADDS a point kept it', 'one@1|two@2');
  must(rows.getStoryArc('Arc L')?.summary === 's2', '71-02: the summary edit in the same Save was lost');
  // One point goes away and the other gets a new text and number. The comma belongs to the
  // description and must not split it into two points.
  const changed = 'two, changed@3';
  await updateStoryArc(graph, 'Arc L', { escalationPoints: [point('two, changed', 3)] }, 'human');
  await mustHold('Arc L', 'an edit that REMOVES and CHANGES points kept exactly the new list', changed);
  await updateStoryArc(graph, 'Arc L', { summary: 's3' }, 'human');
  await mustHold('Arc L', 'a payload with no list left the list alone', changed);

  // Exists only to occupy the name, and has no points so that the final count stays simple.
  await createStoryArc(graph, { ...fixture, name: 'Arc N', escalationPoints: [] });
  const taken = await renameStoryArc(graph, 'Arc L', 'Arc N');
  must(!taken.ok, '71-02: renaming onto a name another arc has must be refused');
  const renamed = await renameStoryArc(graph, 'Arc L', 'Arc M');
  // A plain throw narrows the result's type, so the reason for the refusal can go into the
  // message.
  if (!renamed.ok) throw new Error(`71-02: the rename was refused: ${renamed.reason}`);
  await mustHold('Arc M', 'the rename carried the escalation points', changed);
  const isGone = (await getStoryArc(graph, 'Arc L')) === null && rows.getStoryArc('Arc L') === null;
  must(isGone, '71-02: the old name still exists after the rename');
  must(rows.getStoryArc('Arc M')?.summary === 's3', '71-02: the rename lost the summary');
  // Facts are filed under the arc's name, so after the rename none may remain under the old one
  // and at least one must be found under the new.
  const [left, moved] = ['Arc L', 'Arc M'].map((name) => listFactsForSubject('story_arc', name).length);
  must(left === 0 && Number(moved) > 0, "71-02: the arc's facts did not follow the rename");
  // Only the single point of Arc M should be left, since the other arcs in the graph have none. A
  // higher number means that an edit or the rename left old nodes behind.
  const points = await countPoints(graph);
  must(points === 1, `71-02: escalation-point nodes left behind by edit/rename: ${points}, want 1`);
}

export const runArcSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'ARC_SMOKE', lines: 'none', closing: CLOSINGS.summaryEitherWay }, ({ ok }) =>
    withGraph(async (graph) => {
      // One early and one late point, so that the number 4 can be traced through storage and back.
      const escalationPoints = [point('the plan forms', 1), point('the double-cross', 4)];
      await createStoryArc(graph, { ...fixture, name: 'The Heist', escalationPoints });
      await createStoryArc(graph, { ...fixture, name: 'The Romance', type: 'subplot', escalationPoints: [] });

      const created = (await getStoryArcs(graph)).find(({ name }) => name === 'The Heist');
      must(created !== undefined, 'getStoryArcs missing created arc (param-binding)');
      must(created?.escalationPoints.length === 2, 'nested escalationPoints round-trip failed');
      const doubleCross = created?.escalationPoints.find(({ description }) => description === 'the double-cross');
      must(doubleCross?.episodeNumber === 4, 'episodeNumber↔chapterNumber bridge failed (INT64 round-trip)');

      // The payload names only the status, so both points must still be there afterwards.
      await updateStoryArc(graph, 'The Heist', { currentStatus: 'resolved' }, 'tool');
      const updated = await getStoryArc(graph, 'The Heist');
      must(updated?.currentStatus === 'resolved', 'updateStoryArc/getStoryArc mismatch');
      must(updated?.escalationPoints.length === 2, 'update dropped escalationPoints');

      await deleteStoryArc(graph, 'The Heist');
      // Both numbers are taken before editAndRename, which leaves arcs and one point of its own in
      // this graph. Only The Romance should remain, and it has no points.
      const remaining = (await getStoryArcs(graph)).length;
      const orphans = await countPoints(graph);
      await withEmptySeries(() => editAndRename(graph));
      ok('the counts are right', remaining === 1 && orphans === 0);
      return `remaining→${remaining}, orphanEps→${orphans}`;
    }),
  );
