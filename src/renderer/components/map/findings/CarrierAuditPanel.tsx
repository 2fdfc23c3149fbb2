import { liveFindings } from '../../../../shared/audits/boardCounts';
import type { CarrierFinding } from '../../../../shared/types/map/movement';
import type { FindingDismissals } from '../../../hooks/useFindingDismissals';
import { AuditFrame } from '../../audits/frame/AuditFrame';
import { FindingCard, FindingFact } from '../../audits/frame/FindingCard';
import { FindingList } from '../../audits/frame/FindingGroups';
import { FindingActions, FindingCounts } from '../../shared/findings/FindingActions';
import { Note } from '../../shared/status/Note';

const KIND = 'carrier';

/** Where a scene and a group or vessel disagree about a member. The findings are null until the movement is read. */
export function CarrierAuditPanel({
  findings,
  board,
}: {
  findings: readonly CarrierFinding[] | null;
  board: FindingDismissals;
}) {
  const live = liveFindings(findings, board.dismissedIds);
  return (
    <AuditFrame
      title="Carriers"
      aside={findings && <FindingCounts active={live.length} dismissed={board.dismissed.length} />}
      board={board}
      findingKind={KIND}
    >
      {!findings && <Note>Checking who travels with whom…</Note>}
      {findings && live.length === 0 && (
        <Note tone="success">No member of a group or vessel is placed by a scene away from its carrier ✓</Note>
      )}
      <FindingList
        label="Carriers"
        findings={live}
        renderFinding={({ id, kind, memberRef, frameName, sentence, sceneNumber, sceneTitle }) => (
          <FindingCard
            title={kind === 'split' ? `${memberRef} is away from ${frameName}` : `${frameName} could not be followed`}
            detail={sentence}
            facts={<FindingFact>{`timeline #${sceneNumber}${sceneTitle && ` · ${sceneTitle}`}`}</FindingFact>}
          >
            <FindingActions
              finding={memberRef ? { id, subjectKind: 'character', subjectRef: memberRef } : { id }}
              findingKind={KIND}
              busy={board.busy}
              onDismiss={board.dismiss}
            />
          </FindingCard>
        )}
      />
    </AuditFrame>
  );
}
