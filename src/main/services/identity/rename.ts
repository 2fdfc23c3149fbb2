import { renameCollisionMessage } from '../../../shared/records/recordRefusals';
import type { MergeResult, MergeSubjectKind } from '../../../shared/types/identity/identity';
import type { ActResult } from '../../../shared/types/identity/identityActs';
import { inTransaction } from '../../db/database';
import { refsNaming } from '../../db/queries/history/savedForms';
import { getProfileRow, insertProfileRow } from '../../db/queries/identity/profileRows';
import { renamePlace } from '../../db/queries/map/placeMoves';
import { savedWrite } from '../history/savedWrites';
import { setAsideDeleted } from '../history/setAside';
import { amendPayload, fold, keepAsAlias, log, newDecisionRunId } from './authoredSteps';

export const RENAME_IDENTITY_CLASS = 'authored-rename';

/** A rename is a merge into a copy of the record, so it reaches what a merge reaches and is undone like one. */
export function renameSubject(
  subjectKind: MergeSubjectKind,
  from: string,
  newName: string,
  runId = newDecisionRunId('rename'),
): MergeResult {
  const to = newName.trim();
  if (to === '') throw new Error('a rename needs a non-empty name');
  if (to === from) throw new Error(`"${from}" already has that name`);
  const row = getProfileRow(subjectKind, from);
  if (!row) throw new Error(`cannot rename "${from}": no ${subjectKind} by that name`);
  if (getProfileRow(subjectKind, to)) throw new Error(renameCollisionMessage(subjectKind, to));
  return inTransaction(() => {
    // The facts that a deleted record left under the name would otherwise win over this record's own.
    const setAsideAs = setAsideDeleted(subjectKind, to) ?? undefined;
    insertProfileRow(subjectKind, { ...row, name: to });
    const renamed = fold(runId, {
      subjectKind,
      identityClass: RENAME_IDENTITY_CLASS,
      canonicalRef: to,
      losingRefs: [from],
      rule: `human:editor-rename (from "${from}")`,
    });
    if (subjectKind === 'location') renamePlace(from, to);
    const { filled } = keepAsAlias(subjectKind, to);
    amendPayload({ runId, subjectKind, losingRef: from }, ({ filledColumns }) => ({
      filledColumns: [...filledColumns, ...filled],
      seededCanonical: to,
      setAsideAs,
    }));
    log.info(`RENAME run=${runId} ${subjectKind} "${from}" → "${to}" losersRemoved=${renamed.losersRemoved}`);
    return renamed;
  });
}

type Renamed = ActResult<'renamed', MergeResult>;

export const renameSubjectInApp = (kind: MergeSubjectKind, from: string, to: string): Renamed => ({
  renamed: renameSubject(kind, from, to),
  graphRebuildRequired: true,
});

/** The rename in a record's editor, as a Save in its History and in that of every record which names it. */
export const renameSaved = (kind: MergeSubjectKind, from: string, to: string): Promise<Renamed> =>
  savedWrite(kind, from, () => renameSubjectInApp(kind, from, to), {
    refAfter: to.trim(),
    alsoRefs: refsNaming(kind, from),
    makesWay: true,
  });

export const renameCharacterSaved = (from: string, to: string): Promise<Renamed> => renameSaved('character', from, to);
