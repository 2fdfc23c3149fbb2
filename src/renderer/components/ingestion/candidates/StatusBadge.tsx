import { statusChipClass } from '../../../../shared/ingestion/reviewWords';
import type { CandidateRow } from '../../../../shared/types/ingestion/candidate';
import { Badge } from '../../shared/status/Chip';

export const StatusBadge = ({
  candidate: { status, promotedAt },
  muted = false,
}: {
  candidate: CandidateRow;
  muted?: boolean;
}) => (
  <Badge tone={muted ? 'muted' : statusChipClass(status)}>
    {promotedAt ? (status === 'approved' ? 'promoted' : `${status} · promoted`) : status}
  </Badge>
);
