import { ORIGIN_STYLE } from '../../../shared/facts/provenanceWords';
import type { FactOrigin } from '../../../shared/types/facts/bible';
import { Badge } from '../shared/status/Chip';

export function OriginBadge({ origin }: { origin: FactOrigin }) {
  const { label, tone, blurb } = ORIGIN_STYLE[origin];
  return (
    <Badge tone={tone} hint={blurb}>
      {label}
    </Badge>
  );
}
