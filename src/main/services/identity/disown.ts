import { fieldOfColumn, PROFILE_TABLE } from '../../../shared/identity/nameSites';
import type { MergeSubjectKind } from '../../../shared/types/identity/identity';
import type {
  ActResult,
  DisownLeftovers,
  DisownOutcome,
  DisownPreview,
  DisownRequest,
  SalvageColumn,
} from '../../../shared/types/identity/identityActs';
import type { DisownPayload, FilledColumn, TableRow } from '../../../shared/types/identity/identityLedger';
import { inTransaction, NON_DESCRIPTION_SQL_COLUMNS } from '../../db/database';
import { upsertLedgerEntry } from '../../db/queries/identity/ledger';
import { FACTS, getWholeFact } from '../../db/queries/identity/namedFacts';
import {
  countStamps,
  deleteProfileRow,
  descriptionColumns,
  factsOn,
  getProfileRow,
} from '../../db/queries/identity/profileRows';
import { recordAuthoredOverrides } from '../facts/authoredWrites';
import { copyColumns, differingColumns, log, newDecisionRunId, textIn } from './authoredSteps';

const AUTHORED_DISOWN_IDENTITY_CLASS = 'authored-disown';

/** The aliases of a name that is nobody are nobody's. */
const DISOWN_NON_CONTENT_COLUMNS = ['aliases', ...NON_DESCRIPTION_SQL_COLUMNS];

const isDisownFilled = (value: unknown): boolean =>
  typeof value === 'string' && !['', '[]', '{}'].includes(value.trim());

interface Disowning {
  disown: string;
  keep: string | null;
  take: string[];
  reason: string;
  disownRow: TableRow | null;
  keepRow: TableRow | null;
  stamps: number;
}

export type DisownCheck = Disowning & { refusal: string | null };

function refusalOf(kind: MergeSubjectKind, { disown, keep, take, reason, disownRow, keepRow, stamps }: Disowning) {
  if (disown === '') return 'name the row to disown.';
  if (!disownRow && stamps === 0) {
    return `"${disown}" holds no profile row and no scene names it, so there is nothing to rule on — the bible neither describes this name nor cites it.`;
  }
  if (reason === '') {
    return `say why "${disown}" is not a person — the ruling IS the thing being stored, and a known-false mark with no reason cannot be read back.`;
  }
  if (!disownRow && (keep || take.length > 0)) {
    return `"${disown}" holds no profile row, so there are no fields to keep from it — rule it false on its own, or take nothing.`;
  }
  if (!keep && take.length > 0) return 'name the row the kept fields should go to, or take no fields.';
  if (keep === disown) return 'a row cannot be disowned onto itself.';
  if (keep && !keepRow) return `"${keep}" holds no profile row — create it first. Disowning never mints a row to keep.`;
  // Taking the name would rename the kept record behind every reference to it; the canon flag isn't a text at all.
  const takeable = descriptionColumns(kind);
  const unknownColumns = take.filter((column) => !takeable.includes(column));
  return unknownColumns.length > 0 ? `not a column on ${PROFILE_TABLE[kind]}: ${unknownColumns.join(', ')}.` : null;
}

/** The one check of the preview and the act. */
export function checkDisown(kind: MergeSubjectKind, request: Partial<DisownRequest>): DisownCheck {
  const [disown, keep] = [request.disown?.trim() ?? '', request.keep?.trim() || null];
  const disowning = {
    disown,
    keep,
    take: request.take ?? [],
    reason: request.reason?.trim() ?? '',
    disownRow: getProfileRow(kind, disown),
    keepRow: keep ? getProfileRow(kind, keep) : null,
    stamps: disown === '' ? 0 : countStamps(kind, disown),
  };
  return { ...disowning, refusal: refusalOf(kind, disowning) };
}

const leftoversOf = (kind: MergeSubjectKind, { disown, stamps }: Disowning): DisownLeftovers => ({
  stampsLeft: stamps,
  factsOrphaned: factsOn(kind, disown),
});

export function previewDisown(kind: MergeSubjectKind, request: DisownRequest): DisownPreview {
  const check = checkDisown(kind, request);
  const { refusal, disown, keep, take, disownRow, keepRow } = check;
  if (refusal) {
    return {
      refusal,
      disown,
      keep,
      wouldSalvage: [],
      offerable: [],
      fieldsDiscarded: 0,
      stampsLeft: 0,
      factsOrphaned: 0,
    };
  }
  const sideBySide = (column: string): SalvageColumn => ({
    column,
    keepValue: textIn(keepRow, column),
    disownValue: textIn(disownRow, column),
  });
  const filledColumns = Object.keys(disownRow ?? {})
    .filter((column) => !DISOWN_NON_CONTENT_COLUMNS.includes(column) && isDisownFilled(disownRow?.[column]))
    .sort();
  return {
    refusal,
    disown,
    keep,
    wouldSalvage: differingColumns(keepRow, disownRow, take).map(({ column }) => sideBySide(column)),
    offerable: filledColumns.map(sideBySide),
    fieldsDiscarded: filledColumns.filter((column) => !take.includes(column)).length,
    ...leftoversOf(kind, check),
  };
}

/**
 * Has the facts of a record say what it took over, as a save by the author would. A quotation speaks for the old value
 * only, so it goes to the archive with it, and the undo puts both back.
 */
function restateAsAuthor(
  kind: MergeSubjectKind,
  name: string,
  filledColumns: readonly FilledColumn[],
): Pick<DisownPayload, 'rowOps' | 'replacedFacts'> {
  const values = Object.fromEntries(filledColumns.map(({ column, newValue }) => [fieldOfColumn(column), newValue]));
  const replacedFacts = Object.keys(values).flatMap((field) => getWholeFact(kind, name, field) ?? []);
  recordAuthoredOverrides(kind, name, values, 'human');
  const rowOps = replacedFacts.map(({ row: { id = null, field, asserted_value } }) => ({
    table: FACTS,
    keyBefore: { id },
    keyAfter: { id },
    column: 'asserted_value',
    oldValue: String(asserted_value),
    newValue: values[String(field)] ?? '',
  }));
  return { rowOps, replacedFacts };
}

/** Rules that a name stands for nobody. Its record goes; its facts and its places in story events stay. */
export function disownSubject(subjectKind: MergeSubjectKind, request: DisownRequest): DisownOutcome {
  const check = checkDisown(subjectKind, request);
  const { refusal, disown, keep, take, reason, disownRow } = check;
  if (refusal) throw new Error(refusal);
  const runId = newDecisionRunId('disown');
  return inTransaction(() => {
    const filledColumns = keep ? copyColumns(subjectKind, keep, disownRow, take) : [];
    const restatement = keep ? restateAsAuthor(subjectKind, keep, filledColumns) : {};
    const leftovers = leftoversOf(subjectKind, check);
    deleteProfileRow(subjectKind, disown);
    upsertLedgerEntry({
      runId,
      subjectKind,
      losingRef: disown,
      canonicalRef: keep && filledColumns.length > 0 ? keep : disown,
      identityClass: AUTHORED_DISOWN_IDENTITY_CLASS,
      rule: 'human:disown',
      decidedBy: 'human',
      verdict: 'disown',
      payload: {
        ...(disownRow && { profileRow: disownRow }),
        filledColumns,
        ...restatement,
        reason,
        ...leftovers,
        disownedAt: new Date().toISOString(),
      } satisfies DisownPayload,
    });

    const salvaged = filledColumns.map(({ column }) => column);
    log.info(
      `DISOWN run=${runId} ${subjectKind} "${disown}" ruled not a person` +
        (disownRow ? '' : ' (NO profile row — a stamped name the bible never described)') +
        (keep ? `, fields kept on "${keep}"` : ', nothing kept') +
        ` salvaged=[${salvaged.join(', ')}] stampsLeft=${leftovers.stampsLeft}` +
        ` factsOrphaned=${leftovers.factsOrphaned} reason="${reason}"`,
    );
    return { runId, disowned: disown, keep, salvaged, ...leftovers, graphRebuildRequired: true };
  });
}

export const disownSubjectInApp = (
  kind: MergeSubjectKind,
  request: DisownRequest,
): ActResult<'disowned', DisownOutcome> => ({
  disowned: disownSubject(kind, request),
  graphRebuildRequired: true,
});
