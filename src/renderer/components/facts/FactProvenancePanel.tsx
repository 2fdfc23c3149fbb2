import { useMemo } from 'react';
import {
  buildRunIndex,
  type FactAttribution,
  resolveFactAttribution,
} from '../../../shared/facts/candidateAttribution';
import { ORIGIN_STYLE, readingTally } from '../../../shared/facts/provenanceWords';
import type { FactOrigin } from '../../../shared/types/facts/bible';
import type { BibleFactsView } from '../../../shared/types/facts/facts';
import { useRowAction } from '../../hooks/useAction';
import { useRequest } from '../../hooks/useRequest';
import { VirtualList } from '../shared/lists/VirtualList';
import { Badge } from '../shared/status/Chip';
import { CountLine } from '../shared/status/CountLine';
import { Failure } from '../shared/status/Failure';
import { Loaded } from '../shared/status/Loaded';
import { Note } from '../shared/status/Note';
import { FactCard } from './FactCard';
import { noteFactsRuled, useSubjectFacts } from './useSubjectFacts';

interface Quoting {
  /** With it, every passage offers to go into the caller's note. */
  onUseQuote?(quote: string): void;
}

/** Every fact about one subject, and where each came from. */
export function FactProvenancePanel({
  subjectKind,
  subjectRef,
  onUseQuote,
}: { subjectKind: string; subjectRef: string } & Quoting) {
  const request = useSubjectFacts(subjectKind, subjectRef);
  const empty = (
    <>
      <p className="pb-1 text-text">{`No recorded provenance for this ${subjectKind}.`}</p>
      <Note>
        Nothing here says where these values came from. Facts are recorded when a candidate is promoted from the
        ingestion funnel, or when you edit a field that already carries provenance.
      </Note>
    </>
  );
  return (
    <Loaded request={request} loadingWords="Loading provenance…" empty={empty} isEmpty={({ facts }) => !facts.length}>
      {(view) => (
        // The note stands below, and stays in view with it while passages are taken into it.
        <div className={onUseQuote && 'max-h-[min(28rem,40dvh)] overflow-y-auto'}>
          <Facts key={`${subjectKind} ${subjectRef}`} view={view} onUseQuote={onUseQuote} />
        </div>
      )}
    </Loaded>
  );
}

export async function readAttributions(factIds: string[]): Promise<Map<string, FactAttribution>> {
  const { runs, byFactId } = await taleweft.bible.factIngestProvenance(factIds);
  const index = buildRunIndex(runs);
  return new Map(Object.values(byFactId).map((one) => [one.factId, resolveFactAttribution(one, index)]));
}

function Facts({ view, onUseQuote }: { view: BibleFactsView } & Quoting) {
  // The cards don't wait for their readings, and a ruling changes none: these are read again only for other facts.
  const factIds = useMemo(() => view.facts.map(({ id }) => id), [view]);
  const { data: attributions, failure, reload } = useRequest(() => readAttributions(factIds), [], [factIds.join()]);
  const tally = useMemo(() => readingTally(attributions?.values() ?? []), [attributions]);
  const rulingOn = useRowAction(async (write: () => Promise<unknown>) => {
    await write();
    noteFactsRuled();
  });

  return (
    <div className="space-y-2">
      <Summary view={view} />
      <Failure sentence={failure} onRetry={reload} />
      {tally.length > 0 && (
        <div className="flex flex-wrap items-baseline gap-x-2 gap-y-1 text-sm text-muted">
          Readings
          {tally.map(({ name, count }) => (
            <Badge key={name} tone="info">{`${name} · ${count}`}</Badge>
          ))}
        </div>
      )}
      <VirtualList
        label="Facts"
        look="lines"
        rows={view.facts}
        rowKey={({ id }) => id}
        renderRow={(fact) => {
          const ruling = rulingOn(fact.id);
          return (
            <FactCard
              fact={fact}
              attribution={attributions?.get(fact.id)}
              failure={ruling.failure}
              onRatify={(id, ratified) => ruling.run(() => taleweft.bible.ratifyFact({ id, ratified }))}
              onSetCanon={(id, inCanon) =>
                ruling.run(() => taleweft.bible.setFactCanonical({ id, inCanon, actor: 'human' }))
              }
              onUseQuote={onUseQuote}
            />
          );
        }}
      />
    </div>
  );
}

function Summary({ view }: { view: BibleFactsView }) {
  const origins = Object.entries(ORIGIN_STYLE).map(([origin, { label }]) => ({
    count: view.byOrigin[origin as FactOrigin],
    words: label.toLowerCase(),
  }));
  return (
    <CountLine
      counts={[
        { count: view.facts.length, words: ['fact', 'facts'] },
        ...origins,
        { count: view.unratifiedCount, words: 'provisional' },
        { count: view.staleCount, words: 'stale', tone: 'danger' },
        { count: view.uncheckableCount, words: 'unverified' },
        { count: view.nonCanonicalCount, words: 'non-canon', tone: 'nonCanon' },
      ]}
    />
  );
}
