import { Badge } from '../shared/status/Chip';

/** For an archived value that its record shows all the same. */
export const StandingBadge = () => (
  <Badge tone="accent" hint="The bible shows this value. Only another text said otherwise, or it has been put back.">
    STANDS
  </Badge>
);
