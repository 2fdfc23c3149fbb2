import { groupBy } from '../../../shared/common/groupBy';
import { asText } from '../../../shared/common/unknownValues';
import { withdrawsFactSupport } from '../../../shared/facts/citationReview';
import { subjectQueueId } from '../../../shared/facts/subjectQueueId';
import type { BibleSubjectKind } from '../../../shared/types/facts/bible';
import type { CharacterTie } from '../../../shared/types/records/character';
import { hasSeries } from '../../db/database';
import { keptUntilWritten } from '../../db/keptUntilWritten';
import { listFactsByIds, listRefusedFacts } from '../../db/queries/facts/bibleFacts';
import { factSupportWithdrawals } from '../../db/queries/facts/citationReviewQueue';
import { relationshipSubjectRef } from './authoredWrites';

/** By their subjects. What the author has typed or confirmed needs no quotation. */
const refusedFacts = keptUntilWritten(() => {
  const withdrawn = [...factSupportWithdrawals()].flatMap(([id, verdict]) => (withdrawsFactSupport(verdict) ? id : []));
  const unsupported = listFactsByIds(withdrawn).filter(({ evidence, ratified }) => evidence.length === 0 && !ratified);
  return groupBy([...listRefusedFacts(), ...unsupported], (fact) => subjectQueueId(fact.subjectKind, fact.subjectRef));
});

export const listRefused = () => (hasSeries() ? [...refusedFacts().values()].flat() : []);

/** Tells the facts of a kind that were refused. To be asked for once for many. */
export function refusedOfKind(kind: BibleSubjectKind) {
  const factsOf = hasSeries() ? refusedFacts() : new Map<string, never[]>();
  return (ref: string, record: Record<string, unknown>) =>
    (factsOf.get(subjectQueueId(kind, ref)) ?? []).filter(
      ({ field, assertedValue }) => record[field] === assertedValue,
    );
}

/**
 * A record goes on showing a value that the author has taken out of canon, or whose only quotation she has called wrong.
 * Whoever tells an AI of records tells them without such values.
 */
export function withoutRefused<Told extends object>(
  kind: BibleSubjectKind,
  records: readonly Told[],
  refOf: (record: Told) => string = (record) => asText(Reflect.get(record, 'name')),
): Told[] {
  const findRefused = refusedOfKind(kind);
  return records.map((record) => {
    const blank = findRefused(refOf(record), record as Record<string, unknown>).map(({ field }) => [field, '']);
    return blank.length === 0 ? record : { ...record, ...Object.fromEntries(blank) };
  });
}

export const tiesWithoutRefused = (ties: readonly CharacterTie[]): CharacterTie[] =>
  withoutRefused('relationship', ties, ({ from, to, type }) => relationshipSubjectRef(from, to, type));
