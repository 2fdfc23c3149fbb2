import { isImportedCanonFact } from '../../../shared/facts/evidence';
import { serializeFieldValue } from '../../../shared/facts/fieldValues';
import type {
  EarlierValuesView,
  RetconLedger,
  RetconLedgerFilter,
  RetconLedgerRow,
  SupersededRecord,
} from '../../../shared/types/facts/superseded';
import { SUBJECT_ROWS } from '../../db/queries/facts/subjectRows';
import { assembleSupersededFor, listSupersededSeries } from '../../db/queries/facts/supersededQueries';

const RETCON_LEDGER_DEFAULT_LIMIT = 200;

function currentValueOf({ subjectKind, subjectRef, field }: SupersededRecord): string | null {
  const row = SUBJECT_ROWS[subjectKind]?.(subjectRef);
  return row && Object.hasOwn(row, field) ? serializeFieldValue(row[field]) : null;
}

function ledgerRow(record: SupersededRecord): RetconLedgerRow {
  const { id, evidence, context, confidence, reasoning, ratified, sourceFactId, createdAt, ...row } = record;
  const { origin, inCanon } = row;
  return {
    recordId: id,
    ...row,
    currentValue: currentValueOf(record),
    wasImportedCanon: origin === null || inCanon === null ? null : isImportedCanonFact({ origin, inCanon }),
    evidenceCount: evidence.length,
    contextCount: context.length,
  };
}

export function assembleEarlierValues(kind: string, ref: string): EarlierValuesView {
  const values = assembleSupersededFor(kind, ref);
  const standing = values.records.filter((record) => currentValueOf(record) === record.supersededValue);
  return { ...values, standing: standing.map(({ id }) => id) };
}

/** Every value that an edit replaced, newest first, each beside the one that stands now. */
export function assembleRetconLedger(filter: RetconLedgerFilter = {}): RetconLedger {
  const { records, ...page } = listSupersededSeries(filter, filter.limit ?? RETCON_LEDGER_DEFAULT_LIMIT);
  return { rows: records.map(ledgerRow), displayed: records.length, ...page, filter };
}
