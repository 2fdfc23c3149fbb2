import type { ComponentProps } from 'react';
import { ORIGINS, originWord, setAsideHint } from '../../../../shared/facts/ratificationWords';
import { kindInWords } from '../../../../shared/history/fieldLabels';
import { CountLine } from '../../shared/status/CountLine';
import type { CountedQueue } from './useQueueAnswers';

function countsOf(answer: CountedQueue): ComponentProps<typeof CountLine>['counts'] {
  const nonCanon = { count: answer.nonCanonicalCount, words: 'non-canon', tone: 'nonCanon' } as const;
  if (answer.view === 'subjects') {
    const empty = answer.rows.filter(({ filledFieldCount }) => filledFieldCount === 0);
    return [
      ...answer.kinds.map((kind) => ({
        count: answer.byKind[kind] ?? 0,
        words: [kindInWords(kind), `${kindInWords(kind)}s`] as [string, string],
      })),
      { count: empty.length, words: 'empty in shown', tone: 'warning' },
      nonCanon,
    ];
  }
  return [
    ...ORIGINS.map((origin) => ({ count: answer.byOrigin[origin], words: originWord(origin) })),
    { count: answer.staleCountDisplayed, words: 'stale in shown', tone: 'danger' },
    nonCanon,
    {
      count: answer.noCitationCount,
      words: 'rest on no citation',
      hint: 'These facts rest on context rows — a record of where the reasoning came from, not a passage proving the claim. That is a correct state, not a defect.',
    },
    {
      count: answer.setAside.total,
      words: 'set aside: what they describe was removed',
      hint: setAsideHint(answer.setAside),
    },
  ];
}

export function QueueCounts({ answer }: { answer: CountedQueue }) {
  const { totalMatching, rows } = answer;
  const total = totalMatching.toLocaleString();
  return (
    <div className="text-sm text-muted tabular-nums *:inline">
      <strong className="pr-2 font-semibold text-text-strong">{`${total} match `}</strong>
      <CountLine counts={countsOf(answer)} />
      {totalMatching > rows.length && ` · showing first ${rows.length} of ${total}`}
    </div>
  );
}
