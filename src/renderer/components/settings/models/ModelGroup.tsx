/*
 * Shows one provider's models as a fold: a summary in the header, when its list was last checked,
 * and a row for each model that fits the search. The search text and sort order come from the
 * parent and are applied by matchingRows on each render. The one piece of state held here is
 * whether the reader has opened or closed the fold.
 */
import { useState } from 'react';
import { providerNeedsApiKey } from '../../../../shared/ai/constants';
import { parseStoredTime } from '../../../../shared/common/storedTime';
import type { ModelReportGroup, ModelReportRow, ModelStatus } from '../../../../shared/types/ai/modelReport';
import { DataUseLine } from '../../ai/DataUseLine';
import { Fold } from '../../shared/layout/Fold';
import { Code, Note } from '../../shared/status/Note';
import { TONE_TEXT, type Tone } from '../../shared/tones';
import { groupSummary, type ModelSort, matchingRows } from './modelRows';

/**
 * Typed over ModelStatus, so a new status does not compile until it has a tone.
 */
const STATUS_TONES: Record<ModelStatus, Tone> = {
  new: 'accent',
  retired: 'warning',
  listed: 'muted',
  'not-checked': 'muted',
};

/**
 * Gives the day alone, in the reader's own locale; the time of day is dropped.
 */
const dateOf = (stored: string): string => parseStoredTime(stored).toLocaleDateString();

function statusText({ provider, status, retiredSince }: ModelReportRow): string {
  // A retirement date wins over the status, so it is tested first.
  if (retiredSince) {
    // A provider that needs no key runs on this computer, where a model is removed rather than
    // retired by a service.
    return `${providerNeedsApiKey(provider) ? 'Retired' : 'No longer on this computer'} since ${dateOf(retiredSince)}`;
  }
  if (status === 'not-checked') return 'Not checked: no list fetched here has named it';
  return status === 'new' ? 'New since you last looked' : 'Listed';
}

function ModelRow({ row }: { row: ModelReportRow }) {
  const { provider, model, status, firstSeen, books } = row;
  // A book line is accented when a newer model exists or when this row's model is retired. A book
  // read with a listed model whose newer is null stays muted.
  const bookLines = books.map(({ sentence, series, lastReadAt, newer }) => ({
    text: `${sentence} (in ${series.join(', ')}, last read ${dateOf(lastReadAt)})`,
    key: sentence + lastReadAt,
    standsOut: newer !== null || status === 'retired',
  }));
  return (
    <li className="space-y-1 py-2">
      <p className="flex flex-wrap items-baseline gap-x-3">
        <span className="text-text-strong">
          <Code>{model}</Code>
        </span>
        <span className={`text-sm ${TONE_TEXT[STATUS_TONES[status]]}`}>{statusText(row)}</span>
        <span className="text-sm text-muted">{`first seen ${dateOf(firstSeen)}`}</span>
      </p>
      <DataUseLine provider={provider} models={[model]} />
      {bookLines.map(({ text, key, standsOut }) => (
        <Note key={key} tone={standsOut ? 'accent' : 'muted'}>
          {text}
        </Note>
      ))}
    </li>
  );
}

/** A search opens it, until the author has opened or closed it herself. */
export function ModelGroup({ group, query, sort }: { group: ModelReportGroup; query: string; sort: ModelSort }) {
  // Undefined means the reader has not touched the fold, which is different from false.
  const [open, setOpen] = useState<boolean>();
  const { label, checkedAt, note } = group;
  const rows = matchingRows(group.rows, query, sort);
  const checked = checkedAt ? `Last checked ${dateOf(checkedAt)}.` : 'Its list has not been read here yet.';
  // The ?? lets a stored false win: a fold the reader has closed stays closed while a search is
  // typed. Untouched, it is open exactly when the query is not empty. The match count is passed as
  // null without a query, so the summary leaves it out.
  return (
    <Fold
      title={label}
      count={groupSummary(group, query ? rows.length : null)}
      heldBy={[open ?? query !== '', setOpen]}
    >
      <Note>{note ? `${checked} ${note}` : checked}</Note>
      {group.rows.length > 0 && rows.length === 0 && <Note>Nothing matches.</Note>}
      <ul className="divide-y divide-border empty:hidden">
        {rows.map((row) => (
          <ModelRow key={row.model} row={row} />
        ))}
      </ul>
    </Fold>
  );
}
