import { statusChipClass } from '../../../../shared/ingestion/reviewWords';
import type { CandidateRow } from '../../../../shared/types/ingestion/candidate';
import { Badge } from '../../shared/status/Chip';

export const StatusBadge = ({ candidate: { status, promotedAt } }: { candidate: CandidateRow }) => (
  <Badge tone={statusChipClass(status)}>
    {promotedAt ? (status === 'approved' ? 'promoted' : `${status} · promoted`) : status}
  </Badge>
);
