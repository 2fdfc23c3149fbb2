import type { Provenance } from '../../../../shared/types/facts/bible';
import type { DecidedBy } from '../../../../shared/types/identity/identity';
import { getRawDatabase } from '../../database';
import type { TransactionJob } from '../../transaction';
import { byActor, recordFactChangesOn } from '../facts/factHistory';
import { type EventActor, recordEventsWrite } from '../timeline/eventHistory';
import { eventIdsNaming, factIdsAbout } from './namedFacts';

const mergeBy = (decidedBy: DecidedBy): Provenance => byActor(decidedBy, 'merge');

function mergeEventActor(decidedBy: DecidedBy, act: string): EventActor {
  const { who, method } = mergeBy(decidedBy);
  return { who, method, act };
}

/** Runs a merge or its undo in one transaction, with an entry for every fact and event of these names that it changes. */
export function recordIdentityWrite<T>(
  names: readonly string[],
  { decidedBy, act }: { decidedBy: DecidedBy; act: 'merge' | 'merge undone' },
  write: TransactionJob<T>,
): T {
  const raw = getRawDatabase();
  const withFactHistory = () => recordFactChangesOn<T>(raw, mergeBy(decidedBy), () => factIdsAbout(names), write);
  return recordEventsWrite<T>(
    raw,
    eventIdsNaming(names),
    mergeEventActor(decidedBy, act),
    withFactHistory as TransactionJob<T>,
  );
}
