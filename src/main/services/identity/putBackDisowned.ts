import { subjectQueueId } from '../../../shared/facts/subjectQueueId';
import type { HistoryKind } from '../../../shared/types/facts/history';
import { setSubjectsCanonicalByIds } from '../../db/queries/facts/subjectQueue';
import { recordExists } from '../../db/queries/history/savedForms';
import { disownedRunOf } from '../../db/queries/identity/disownedNames';
import { notedWrite } from '../history/notedWrites';
import { goneRecord } from '../restore/bringBack';
import { rollbackMerges } from './identityMerge';

/** Takes a disown back. The record returns out of canon: the author once ruled it false, and has yet to vouch for it. */
export const putBackDisowned = (
  kind: HistoryKind,
  ref: string,
): Promise<{ name: string; graphRebuildRequired: boolean }> =>
  notedWrite('undo', () => {
    const { name } = goneRecord(kind, ref);
    const runId = disownedRunOf(kind, name);
    if (!runId) throw new Error(`"${name}" was deleted, not disowned: use Bring it back.`);
    if (ref !== name || recordExists(kind, name)) {
      throw new Error(
        `A record named "${name}" exists now, and the Disown is recorded under that name. Rename that record, then put this one back from the Identity queue (Decisions made).`,
      );
    }
    // A disown is a run of one decision, so no other half of it can stand in the way.
    const { graphRebuildRequired } = rollbackMerges(runId, name);
    setSubjectsCanonicalByIds([subjectQueueId(kind, name)], false, 'human');
    return { name, graphRebuildRequired };
  });
