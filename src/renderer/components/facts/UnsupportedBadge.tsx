import type { WithdrawnSupport } from '../../../shared/types/facts/facts';
import { Badge } from '../shared/status/Chip';

/** For a fact whose quotation the author has turned down. With another one behind it, nothing is wrong. */
export function UnsupportedBadge({ verdict, citations }: { verdict: WithdrawnSupport | null; citations: number }) {
  if (!verdict || citations > 0) return null;
  return (
    <Badge
      tone="warning"
      hint={`You ${verdict === 'set_aside' ? 'set the quote behind this aside' : 'ruled that the quote behind this is wrong'}, and no passage of the book stands behind it.`}
    >
      UNSUPPORTED
    </Badge>
  );
}
