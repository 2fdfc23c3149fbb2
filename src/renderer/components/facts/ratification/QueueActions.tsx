import { Button } from '../../shared/buttons/Button';
import { BACK_TO_LIST } from '../../shared/lists/PinnedBar';
import { Callout } from '../../shared/status/Callout';
import { Failure } from '../../shared/status/Failure';
import { QueueCounts } from './QueueCounts';
import type { BulkRuling, RatificationDesk } from './useRatificationQueue';

const ROW = 'flex min-h-7 flex-wrap items-center gap-2';

/** All that stays in view above the rows. The rulings come last, so that Shift+Tab from a row is soon there. */
export function QueueActions({ desk }: { desk: RatificationDesk }) {
  const { question, list, counts, selection, lastAction, notice, refusal, failure } = desk;
  const ticked = selection.ids.size;
  const canon = question.view === 'facts' ? 'factCanon' : 'subjectCanon';
  const ruling = (words: string, kind: BulkRuling['kind'], to: boolean, hint?: string) => (
    <Button
      small
      {...BACK_TO_LIST}
      tone={kind === 'ratification' && to ? 'primary' : 'plain'}
      hint={hint}
      disabled={ticked === 0}
      onClick={() => desk.runBulk({ kind, ids: [...selection.ids], to })}
    >
      {words}
    </Button>
  );
  return (
    <>
      <div className={ROW}>
        {/* Two lines high from the start: the counts come after the rows, and must not push them down. */}
        <div className="min-h-10 min-w-0 grow basis-64 content-center">{counts && <QueueCounts answer={counts} />}</div>
        {list && list.rows.length > 0 && (
          <Button small tone="quiet" onClick={() => selection.replace(list.rows.map(({ id }) => id))}>
            {`Select ${list.rows.length} shown`}
          </Button>
        )}
        {counts && counts.totalMatching > counts.rows.length && (
          <Button small tone="quiet" onClick={() => desk.selectAllMatching(counts)}>
            {`Select all ${counts.totalMatching.toLocaleString()} matching`}
          </Button>
        )}
      </div>
      <div className={ROW}>
        <p role="status" className="min-w-24 text-sm tabular-nums">{`${ticked.toLocaleString()} selected`}</p>
        {question.view === 'facts' && (
          <>
            {ruling('Ratify selected', 'ratification', true, 'Ctrl+Enter in the list does the same.')}
            {ruling('Un-ratify', 'ratification', false)}
            <span aria-hidden="true" className="text-muted">
              |
            </span>
          </>
        )}
        {ruling('Mark non-canon', canon, false)}
        {ruling('Restore to canon', canon, true)}
        <span className="ml-auto flex">
          {ticked > 0 && (
            <Button small {...BACK_TO_LIST} tone="quiet" onClick={() => selection.replace([])}>
              {`Clear (${ticked.toLocaleString()})`}
            </Button>
          )}
          {lastAction && <Undo action={lastAction} desk={desk} />}
        </span>
      </div>
      {notice && (
        <Callout
          role="status"
          tone="success"
          actions={
            <Button small {...BACK_TO_LIST} tone="quiet" onClick={desk.dismissNotice}>
              dismiss
            </Button>
          }
        >
          <p title={notice} className="line-clamp-3">
            {notice}
          </p>
        </Callout>
      )}
      <Failure sentence={refusal} />
      <Failure sentence={failure && `Could not load the ratification queue: ${failure}`} onRetry={desk.retry} />
    </>
  );
}

/** It waits while a ruling is written: until then it would take back the one before. */
function Undo({ action, desk }: { action: BulkRuling; desk: RatificationDesk }) {
  const words = `↩ Undo last (${action.ids.length.toLocaleString()})`;
  return (
    <Button small {...BACK_TO_LIST} tone="quiet" busy={desk.busy && words} onClick={() => desk.undo(action)}>
      {words}
    </Button>
  );
}
