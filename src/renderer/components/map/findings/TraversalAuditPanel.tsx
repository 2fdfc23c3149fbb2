/*
 * Shows whether the written passages allow the moves in the story, and which places still lack a
 * connection. Once the fetch state is ready, live findings are split by kind: unreachable moves
 * are counted in the heading, and skipped passages go in a fold as reading matter. A row or a
 * worklist entry leads to a place through onFocusPlace. The fetch state and the dismissals both
 * belong to the caller, which also handles a retry.
 */
import { type AuditFetchState, auditStateNote } from '../../../../shared/audits/auditFetchState';
import { liveFindings } from '../../../../shared/audits/boardCounts';
import { counted } from '../../../../shared/common/counted';
import type { TraversalAuditResult, TraversalFinding, TraversalReach } from '../../../../shared/types/audits/audit';
import type { FindingDismissals } from '../../../hooks/useFindingDismissals';
import { AuditFrame } from '../../audits/frame/AuditFrame';
import { FindingCard, FindingFact } from '../../audits/frame/FindingCard';
import { FindingGroup, FindingList } from '../../audits/frame/FindingGroups';
import { Button } from '../../shared/buttons/Button';
import { FindingActions, FindingCounts } from '../../shared/findings/FindingActions';
import { Fold } from '../../shared/layout/Fold';
import { VirtualList } from '../../shared/lists/VirtualList';
import { Note } from '../../shared/status/Note';
import { ReachLine } from './ReachLine';

/**
 * Goes both to the frame and to the actions of each row, so that both deal with dismissals of the
 * same kind.
 */
const KIND = 'traversal';

/**
 * Shared by the panel, its rows and the worklist. The place is given by name, not by id.
 */
interface Focusing {
  onFocusPlace(placeName: string): void;
}

/** Whether the passages that the author has written allow each move. Only a move that they rule out is counted. */
export function TraversalAuditPanel({
  state,
  board,
  onFocusPlace,
  onRetry,
}: Focusing & { state: AuditFetchState<TraversalAuditResult>; board: FindingDismissals; onRetry(): void }) {
  // Null covers waiting as well as failure, so everything drawn from the audit needs one test. The
  // note and the Retry button look at state.status again to tell the two apart.
  const audit = state.status === 'ready' ? state.audit : null;
  const live = liveFindings(audit?.findings, board.dismissedIds);
  // The two filters name their kinds outright, so a finding of a third kind would land in neither
  // list and not be drawn.
  const unreachable = live.filter(({ kind }) => kind === 'unreachable-move');
  const routes = live.filter(({ kind }) => kind === 'skipped-passage');
  const renderFinding = (finding: TraversalFinding) => (
    <FindingRow finding={finding} board={board} onFocusPlace={onFocusPlace} />
  );
  // The heading counts only the unreachable moves. With 2 of them and 5 skipped passages it gives
  // 2 as active, and the 5 appear only in the title of the fold.
  return (
    <AuditFrame
      title="Traversal"
      aside={audit && <FindingCounts active={unreachable.length} dismissed={board.dismissed.length} />}
      board={board}
      findingKind={KIND}
    >
      {!audit && <Note tone={state.status === 'failed' ? 'danger' : 'muted'}>{auditStateNote(state)}</Note>}
      {state.status === 'failed' && (
        <Button small onClick={onRetry}>
          Retry
        </Button>
      )}
      {audit && (
        <>
          <ReachLine reach={audit.reach} />
          {audit.reach.warnings.length > 0 && <Note tone="accent">{audit.reach.warnings.join('\n')}</Note>}
          {unreachable.length > 0 && (
            <FindingGroup caption="Cannot get there" count={unreachable.length}>
              <FindingList label="Cannot get there" findings={unreachable} renderFinding={renderFinding} />
              <FindingFact>
                {`Judged against ${counted(audit.reach.passages, 'passage')} across ${counted(audit.reach.placesConnected, 'place')} — a passage you have not written yet can look like an impossibility here.`}
              </FindingFact>
            </FindingGroup>
          )}
          {routes.length > 0 && (
            <div className="border-t border-border pt-2 text-sm">
              <Fold flush title={`Routes taken · ${routes.length}`}>
                <Note>
                  These moves crossed places the scenes never showed. That is normal writing — a hall is rarely worth a
                  scene — so this is here to be read, not fixed.
                </Note>
                <FindingList label="Routes taken" findings={routes} renderFinding={renderFinding} />
              </Fold>
            </div>
          )}
          <Worklist places={audit.reach.unconnectedPlaces} onFocusPlace={onFocusPlace} />
        </>
      )}
    </AuditFrame>
  );
}

function FindingRow({
  finding,
  board,
  onFocusPlace,
}: Focusing & { finding: TraversalFinding; board: FindingDismissals }) {
  // From "Mill" to "Keep" via "Gate" and "Yard" the fact reads "Mill ↔ Keep · via Gate ↔ Yard";
  // with an empty via it stops after "Keep". Investigating focuses on toPlace, and a skipped
  // passage gets the muted look because it is not counted as a problem.
  const { id, kind, title, detail, crossVariant, fromPlace, toPlace, via, entityKind, entityRef } = finding;
  return (
    <FindingCard
      title={title}
      detail={detail}
      facts={
        <FindingFact>{`${fromPlace} ↔ ${toPlace}${via.length > 0 ? ` · via ${via.join(' ↔ ')}` : ''}`}</FindingFact>
      }
      crossVariant={crossVariant}
      look={kind === 'skipped-passage' ? 'muted' : 'plain'}
    >
      <FindingActions
        finding={{ id, onInvestigate: () => onFocusPlace(toPlace), subjectKind: entityKind, subjectRef: entityRef }}
        findingKind={KIND}
        busy={board.busy}
        onDismiss={board.dismiss}
      />
    </FindingCard>
  );
}

/**
 * Rows are keyed by placeId, so two places with the same name stay apart as rows, but a click
 * passes on placeName because that is what onFocusPlace takes. With nothing left to connect, the
 * group is not drawn.
 */
const Worklist = ({ places, onFocusPlace }: Focusing & { places: TraversalReach['unconnectedPlaces'] }) =>
  places.length > 0 && (
    <FindingGroup caption="Not connected yet" count={places.length}>
      <VirtualList
        look="plain"
        height="tall"
        label="Not connected yet"
        rows={places}
        rowKey={({ placeId }) => placeId}
        onOpen={({ placeName }) => onFocusPlace(placeName)}
        rowEvents={() => ({ title: 'Click to center this place on the globe, then use Connections in the inspector' })}
        renderRow={({ placeName, legs }) => (
          <span className="flex items-baseline justify-between gap-2">
            <span className="min-w-0 font-serif wrap-anywhere text-text-strong">{placeName}</span>
            <span className="shrink-0 text-xs text-muted tabular-nums">{counted(legs, 'move')}</span>
          </span>
        )}
      />
    </FindingGroup>
  );
