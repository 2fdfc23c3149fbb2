import { getRawDatabase, inTransaction, type RawDatabase } from '../../database';
import { deleteFactsForSubject } from '../facts/bibleFacts';
import { byActor, factIdsOf, recordFactChangesOn } from '../facts/factHistory';
import { moveRecordSaves } from '../history/recordSaves';
import { renameStoryArcRow } from '../records/storyArcs';
import { recordEventsWrite } from '../timeline/eventHistory';

const BY_RENAME = byActor('human', 'rename');

interface Names {
  from: string;
  to: string;
}

function moveFacts(raw: RawDatabase, names: Names): void {
  const move = (table: 'bible_facts' | 'fact_history' | 'superseded_records') =>
    raw
      .prepare(`UPDATE ${table} SET subject_ref = @to WHERE subject_kind = 'story_arc' AND subject_ref = @from`)
      .run(names);
  // A deleted arc leaves its facts behind, and this one can't have two of a field.
  deleteFactsForSubject('story_arc', names.to, BY_RENAME);
  recordFactChangesOn(raw, BY_RENAME, factIdsOf(raw, 'story_arc', names.from), () => move('bible_facts'));
  move('fact_history');
  move('superseded_records');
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

/** Renames an arc with all that the series keeps under its name, or nothing of it. The new name has to be free. */
export function renameStoryArc(from: string, to: string): void {
  const raw = getRawDatabase();
  inTransaction(() => {
    renameStoryArcRow(from, to);
    moveFacts(raw, { from, to });
    moveRecordSaves('story_arc', from, to);
    renameInEvents(raw, { from, to });
  });
}
