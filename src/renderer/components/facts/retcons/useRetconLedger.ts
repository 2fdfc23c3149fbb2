import { useState } from 'react';
import type { RetconLedger, RetconLedgerFilter } from '../../../../shared/types/facts/superseded';
import { useRequest } from '../../../hooks/useRequest';

/** With `ledgerSoFar`, the rows are those that follow the rows of that answer. */
interface Question {
  filter: RetconLedgerFilter;
  ledgerSoFar?: RetconLedger;
}

async function readLedger({ filter, ledgerSoFar }: Question): Promise<RetconLedger> {
  const page = await taleweft.bible.retconLedger(ledgerSoFar ? { ...filter, cursor: ledgerSoFar.nextCursor } : filter);
  return ledgerSoFar ? { ...page, rows: [...ledgerSoFar.rows, ...page.rows] } : page;
}

/** The pages of the ledger that were read so far. They stay on show until the answer to another filter is there. */
export function useRetconLedger() {
  const [question, setQuestion] = useState<Question>({ filter: {} });
  const { data, failure, loading, reload } = useRequest(() => readLedger(question), [], [question]);
  const { filter, ledgerSoFar } = question;
  return {
    filter,
    // Rows of another filter must not pass for the answer that failed.
    ledger: failure && !ledgerSoFar ? null : data,
    failure: loading ? null : failure,
    loading,
    reload,
    setFilter: (chosen: RetconLedgerFilter) => setQuestion({ filter: chosen }),
    loadOlder(): void {
      if (!loading && data?.nextCursor) setQuestion({ filter, ledgerSoFar: data });
    },
  };
}
