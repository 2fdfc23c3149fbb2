import { useState } from 'react';
import {
  lineText,
  nothingOnShelvesLine,
  repeatWarning,
  shelfLineText,
  uncheckedShelvesNote,
  unreadSeriesLine,
  unreadShelvesLine,
} from '../../../../shared/ingestion/readHistoryWords';
import type { ReadHistory, ShelfHistory } from '../../../../shared/types/ingestion/readHistory';
import { useAction } from '../../../hooks/useAction';
import { Button } from '../../shared/buttons/Button';
import { Stack } from '../../shared/layout/Stack';
import { Callout } from '../../shared/status/Callout';
import { Note } from '../../shared/status/Note';
import { Bullets, Titled } from './Sentences';

/** What has read this very text before. It only tells, and never stops a reading. */
export function ReadHistoryBlock({ history }: { history: ReadHistory | null | undefined }) {
  // The shelves' answer, also one that is still on its way, is about one text and one choice of models.
  return history && <EarlierReads key={`${history.contentHash}|${history.chosen.join(',')}`} history={history} />;
}

function EarlierReads({ history }: { history: ReadHistory }) {
  const { lines, unread, contentHash, chosen, shelvesFollowed } = history;
  const [shelves, setShelves] = useState<ShelfHistory | null>(null);
  // A shelf may be a web address, so none is read before the author asks.
  const check = useAction(async () => {
    setShelves(null);
    setShelves(await taleweft.shelves.readHistory(contentHash, chosen));
  });
  const isChecked = shelves !== null || check.failure !== null;
  const warning = repeatWarning(history, shelves);
  const canAskShelves = shelvesFollowed > 0 && contentHash !== '';
  if (lines.length === 0 && unread.length === 0 && !canAskShelves) return null;
  return (
    <Stack>
      {warning && <Callout tone="warning">{warning}</Callout>}
      {lines.length > 0 && (
        <Titled title="Already read">
          <Bullets lines={lines.map(lineText)} />
        </Titled>
      )}
      {unread.length > 0 && <Note>{unreadSeriesLine(history)}</Note>}
      {canAskShelves && (
        <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
          <Button
            small
            tone={isChecked ? 'plain' : 'accent'}
            busy={check.busy && 'Checking your shelves…'}
            onClick={() => check.run()}
          >
            {isChecked ? 'Check my shelves again' : `Check my shelves (${shelvesFollowed})`}
          </Button>
          {!isChecked && !check.busy && <Note>{uncheckedShelvesNote(shelvesFollowed)}</Note>}
        </div>
      )}
      {check.failure && (
        <Note tone="warning" role="alert">
          {check.failure}
        </Note>
      )}
      {shelves && <ShelfReads shelves={shelves} />}
    </Stack>
  );
}

const ShelfReads = ({ shelves }: { shelves: ShelfHistory }) => (
  <Stack role="status">
    {shelves.lines.length > 0 ? (
      <Titled title="On your shelves">
        <Bullets lines={shelves.lines.map(shelfLineText)} />
      </Titled>
    ) : (
      <Note>{nothingOnShelvesLine(shelves)}</Note>
    )}
    {shelves.unread.length > 0 && <Note>{unreadShelvesLine(shelves)}</Note>}
  </Stack>
);
