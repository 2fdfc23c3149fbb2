import { arcId, escId } from '../../../../shared/knowledge/graphIds';
import { getRawDatabase, inTransaction, type RawDatabase } from '../../database';
import { byActor } from '../facts/factHistory';
import { moveRecordSaves } from '../history/recordSaves';
import { moveNodePositions } from '../knowledge/graphLayout';
import { getStoryArc, renameStoryArcRow } from '../records/storyArcs';
import { recordEventsWrite } from '../timeline/eventHistory';
import { moveSubjectFacts } from './subjectFacts';

interface Names {
  from: string;
  to: string;
}

/** Renames the arc in the events that its points became, and in what the author pinned to other events. */
function renameInEvents(raw: RawDatabase, names: Names): void {
  const events = raw
    .prepare("SELECT id FROM story_events WHERE occurred_kind = 'arc' AND occurred_ref = @from")
    .pluck()
    .all(names) as string[];
  recordEventsWrite(raw, events, { who: 'author', method: 'rename', act: 'rename' }, () =>
    raw
      .prepare(
        `UPDATE story_events SET occurred_ref = @to, updated_at = @now, title =
           CASE WHEN substr(title, 1, length(@from) + 2) = @from || ': '
             THEN @to || substr(title, length(@from) + 1) ELSE title END
         WHERE occurred_kind = 'arc' AND occurred_ref = @from`,
      )
      .run({ ...names, now: new Date().toISOString() }),
  );
  raw.prepare("UPDATE OR REPLACE event_annotations SET ref = @to WHERE kind = 'story_arc' AND ref = @from").run(names);
}

/** The one finding that names an arc is that it is an orphan, on the graph or in a draft audit. */
function renameInDismissals(raw: RawDatabase, { from, to }: Names): void {
  const move = raw.prepare(
    `UPDATE OR REPLACE finding_dismissals SET finding_id = @kind || @toNode,
       subject_ref = CASE subject_ref WHEN @from THEN @to ELSE subject_ref END
     WHERE finding_id = @kind || @fromNode`,
  );
  for (const kind of ['orphan|', 'structural|orphan|']) {
    move.run({ kind, from, to, fromNode: arcId(from), toNode: arcId(to) });
  }
}

/** The ids of an arc's node and of its points' nodes are made of its name. Its row has the new one by now. */
function renameInLayouts({ from, to }: Names): void {
  moveNodePositions(arcId(from), arcId(to));
  for (const { description, episodeNumber: chapter } of getStoryArc(to)?.escalationPoints ?? []) {
    moveNodePositions(escId(from, description, chapter), escId(to, description, chapter));
  }
}

/** Renames an arc with all that the series keeps under its name, or nothing of it. The new name has to be free. */
export function renameStoryArc(from: string, to: string): void {
  const raw = getRawDatabase();
  inTransaction(() => {
    renameStoryArcRow(from, to);
    moveSubjectFacts('story_arc', from, to, byActor('human', 'rename'));
    moveRecordSaves('story_arc', from, to);
    renameInEvents(raw, { from, to });
    renameInDismissals(raw, { from, to });
    renameInLayouts({ from, to });
  });
}
