import { useEffect, useRef } from 'react';
import type { FactAttribution } from '../../../../shared/facts/candidateAttribution';
import type { QueueQuestion } from '../../../../shared/facts/ratificationWords';
import type { RatificationQueue, RatificationRow } from '../../../../shared/types/facts/facts';
import type { SubjectQueue } from '../../../../shared/types/facts/subjectQueue';
import { useRequest } from '../../../hooks/useRequest';
import { readAttributions } from '../FactProvenancePanel';

type Subjects = { view: 'subjects' } & SubjectQueue;
type Shown = Subjects | { view: 'facts'; rows: RatificationRow[]; attributions: Map<string, FactAttribution> };
export type CountedQueue = Subjects | ({ view: 'facts' } & RatificationQueue);

async function readShown({ view, facts, subjects }: QueueQuestion): Promise<Shown> {
  if (view === 'subjects') return { view, ...(await taleweft.bible.assembleSubjectQueue(subjects)) };
  const rows = await taleweft.bible.ratificationRows(facts);
  // Facts can be ruled on without knowing their readings.
  const attributions = await readAttributions(rows.map(({ id }) => id)).catch(() => new Map());
  return { view, rows, attributions };
}

async function readCounts({ facts }: QueueQuestion, list: Shown | null): Promise<CountedQueue | null> {
  if (list?.view !== 'facts') return list;
  return { view: 'facts', ...(await taleweft.bible.assembleRatificationQueue(facts)) };
}

/** The rows come first. What has to look at every fact of the series follows them: the counts, then the offer. */
export function useQueueAnswers(question: QueueQuestion) {
  const list = useRequest(() => readShown(question), [question]);
  const counts = useRequest(() => readCounts(question, list.data), [question], [list.data]);
  const offer = useRequest(() => taleweft.bible.migrationCanonOffer().catch(() => null), []);

  const isOfferOutdated = useRef(false);
  const isCounted = !list.loading && !counts.loading;
  useEffect(() => {
    if (!isCounted || !isOfferOutdated.current) return;
    isOfferOutdated.current = false;
    offer.reload();
  }, [isCounted, offer.reload]);

  return {
    list: list.data,
    counts: counts.data,
    offer: offer.data,
    failure: list.failure ?? counts.failure,
    reload({ withOffer = false } = {}): void {
      isOfferOutdated.current ||= withOffer;
      list.reload();
    },
  };
}
