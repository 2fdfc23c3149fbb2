import { useRef, useState } from 'react';
import { runOutcomeBanner } from '../../../../shared/ai/runOutcome';
import { type CitationVerdict, withdrawsFactSupport } from '../../../../shared/facts/citationReview';
import { citationNotice, rescanNotice, verdictNotice } from '../../../../shared/facts/citationWords';
import { unchangedBecause } from '../../../../shared/facts/ratificationWords';
import type { CodePointSpan, SpanAcceptance } from '../../../../shared/types/facts/citation';
import { useActionsInTurn } from '../../../hooks/useAction';
import { useRequest } from '../../../hooks/useRequest';
import { useRunAcrossVisits } from '../../../hooks/useRunAcrossVisits';
import { recountBadge } from '../../layout/useNavCounts';
import { say } from '../../shared/status/say';
import { useSelection } from '../useSelection';
import { filterOf, useCitationRows } from './useCitationRows';

export type CitationReview = ReturnType<typeof useCitationReview>;

/** What the citation page shows and does. Verdicts are written in the order of the presses, also during a re-scan. */
export function useCitationReview() {
  const [choice, setChoice] = useState('open');
  const newestChoice = useRef(choice);
  const list = useCitationRows(choice);
  // It follows the rows, so that they never wait for it.
  const preview = useRequest(
    async () => (list.data ? taleweft.bible.citations.rescanPreview().catch(() => null) : null),
    [],
    [list.data],
  );
  const selection = useSelection();
  const [notice, setNotice] = useState('');
  const inTurn = useActionsInTurn((job: () => Promise<void>) => job(), unchangedBecause);
  const [rescanFailure, setRescanFailure] = useState<string | null>(null);
  const rescan = useRunAcrossVisits<{ notice?: string; failure?: string }>(
    're-scan',
    ({ notice = '', failure = null }) => {
      setNotice(notice);
      setRescanFailure(failure);
      // Those read before a failure have their answers too.
      list.reload();
    },
  );

  /** The last notice stays until the next is there: the rows beneath it would jump twice with every ruling. */
  async function rule(write: () => Promise<string>): Promise<void> {
    setRescanFailure(null);
    const worked = await inTurn.run(async () => {
      setNotice(await write());
      list.reload();
      recountBadge('citationCount');
    });
    if (!worked) setNotice('');
  }

  const [doomed, setDoomed] = useState<string[] | null>(null);
  const file = (ids: string[], verdict: CitationVerdict) =>
    rule(async () => {
      const outcome = await taleweft.bible.citations.disposition({ ids, verdict });
      if (outcome.error) throw new Error(outcome.error);
      selection.untick(selection.ids);
      return verdictNotice(verdict, outcome);
    });

  /** The one verdict that changes what counts as established is asked about first. */
  const disposition = async (ids: string[], verdict: CitationVerdict): Promise<void> =>
    withdrawsFactSupport(verdict) ? setDoomed(ids) : file(ids, verdict);

  const cite = (passageCount: number, write: () => Promise<SpanAcceptance>) =>
    rule(async () => citationNotice(await write(), passageCount));

  function clearFailures(): void {
    inTurn.setFailure(null);
    setRescanFailure(null);
  }

  return {
    choice,
    answer: list.data,
    readMore: list.readMore,
    preview: preview.data,
    /** Why the last press did nothing. */
    refusal: inTurn.failure ?? rescanFailure,
    /** Why the claims could not be read. */
    failure: list.failure,
    isRescanning: rescan.isRunning,
    notice,
    selection,
    disposition,
    /** The claims that are to lose their support, once the author has said so. */
    doomed,
    async answerDoomed(yes: boolean): Promise<void> {
      setDoomed(null);
      if (yes && doomed) await file(doomed, 'set_aside_wrong');
    },
    acceptSpan: (rowId: string, { charStart, charEnd }: CodePointSpan) =>
      cite(1, () => taleweft.bible.citations.acceptSpan({ rowId, charStart, charEnd })),
    acceptSpans(rowId: string, passages: CodePointSpan[]) {
      const spans = passages.map(({ charStart, charEnd }) => ({ charStart, charEnd }));
      return cite(spans.length, () => taleweft.bible.citations.acceptSpans({ rowId, spans }));
    },
    rescan() {
      setNotice('');
      clearFailures();
      rescan.begin(() =>
        taleweft.bible.citations.rescan().then(
          (outcome) => ({ notice: rescanNotice(outcome, preview.data?.model) }),
          (problem: unknown) => ({ failure: runOutcomeBanner('Re-scan', problem) }),
        ),
      );
    },
    selectAllOpen: () =>
      inTurn.run(async () => {
        const ids = await taleweft.bible.citations.openIds(filterOf(choice));
        if (newestChoice.current !== choice) return;
        selection.replace(ids);
        say(`${ids.length.toLocaleString()} selected.`);
      }),
    choose(newChoice: string): void {
      newestChoice.current = newChoice;
      setChoice(newChoice);
      selection.replace([]);
      clearFailures();
    },
    retry(): void {
      clearFailures();
      list.reload();
    },
  };
}
