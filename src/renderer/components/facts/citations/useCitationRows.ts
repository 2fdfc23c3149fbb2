import { useRef, useState } from 'react';
import { isOneOf } from '../../../../shared/common/unknownValues';
import { CITATION_VERDICTS } from '../../../../shared/facts/citationReview';
import type { CitationReviewFilter, CitationReviewListing } from '../../../../shared/types/facts/citation';
import { useRequest } from '../../../hooks/useRequest';

/** A claim brings kilobytes of the book, and a first reading leaves thousands: they are read as the author gets there. */
const ROWS_AT_A_TIME = 12;

/** `choice` is a state, 'all' or a verdict. */
export const filterOf = (choice: string): CitationReviewFilter =>
  isOneOf(CITATION_VERDICTS, choice) ? { state: 'all', verdict: choice } : { state: choice };

/** Asks which claims there are, and for the passages only of those that are new or have changed. */
async function readRows(filter: CitationReviewFilter, rowsBefore: readonly CitationReviewListing[]) {
  const { rows: outline, ...counts } = await taleweft.bible.citations.outline(filter);
  const byId = new Map(rowsBefore.map((row) => [row.id, row]));
  const ids = outline.flatMap(({ id, state, answerCount }) => {
    const row = byId.get(id);
    return row?.state === state && row.rescanAttempts.length === answerCount ? [] : [id];
  });
  if (ids.length > 0)
    for (const row of await taleweft.bible.citations.list({ state: 'all', ids })) byId.set(row.id, row);
  return { ...counts, rows: outline.flatMap(({ id }) => byId.get(id) ?? []) };
}

/** The first claims that a choice matches, and how many there are. */
export function useCitationRows(choice: string) {
  const [reach, setReach] = useState({ choice, limit: ROWS_AT_A_TIME });
  if (reach.choice !== choice) setReach({ choice, limit: ROWS_AT_A_TIME });
  const latestRows = useRef<CitationReviewListing[]>([]);
  const request = useRequest(
    async () => {
      const answer = await readRows({ ...filterOf(choice), limit: reach.limit }, latestRows.current);
      latestRows.current = answer.rows;
      return answer;
    },
    [choice],
    [reach.limit],
  );
  const readMore = (): void => setReach({ choice, limit: (request.data?.rows.length ?? 0) + ROWS_AT_A_TIME });
  return { ...request, readMore };
}
