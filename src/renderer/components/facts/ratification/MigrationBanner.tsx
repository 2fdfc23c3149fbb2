import { counted } from '../../../../shared/common/counted';
import { MIGRATION_FILTER, migrationConsequences } from '../../../../shared/facts/ratificationWords';
import { Button } from '../../shared/buttons/Button';
import { Toolbar } from '../../shared/layout/Toolbar';
import { Callout } from '../../shared/status/Callout';
import { Note } from '../../shared/status/Note';
import type { RatificationDesk } from './useRatificationQueue';

/** Offers to take out of canon what a reading or an upgrade put there, and no ruling of the author's. */
export function MigrationBanner({ desk: { offer, question, ask, runBulk } }: { desk: RatificationDesk }) {
  if (!offer || offer.count === 0) return null;
  const count = offer.count.toLocaleString();
  const isOne = offer.count === 1;
  const title = `${counted(offer.count, 'fact')} ${isOne ? 'is' : 'are'} in canon by default`;
  return (
    <Callout title={title}>
      <p>
        They have never been ratified, no one is recorded as having made them canon, and each rests on context — a note
        of where the reasoning came from — rather than on a quotation from your book. That is a correct description of
        them, not a fault: the tool inferred them and said so.
      </p>
      <p className="pb-1">{migrationConsequences(offer)}</p>
      <Toolbar>
        <Button small onClick={() => ask({ facts: { ...question.facts, ...MIGRATION_FILTER } })}>
          Show me the rows
        </Button>
        <Button small tone="warning" onClick={() => runBulk({ kind: 'factCanon', ids: offer.ids, to: false })}>
          {isOne ? 'Take it out of canon' : `Take all ${count} out of canon`}
        </Button>
      </Toolbar>
      {offer.guardExcluded > 0 && (
        <Note>
          {`${offer.guardExcluded.toLocaleString()} more match, but you put them in canon yourself — they are left alone.`}
        </Note>
      )}
    </Callout>
  );
}
