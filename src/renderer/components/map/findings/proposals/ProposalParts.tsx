/*
 * Small pieces for proposal panels: a button that ticks or clears the shown rows, the lines that
 * tell what an action did, and a title over badges.
 */
import type { ReactNode } from 'react';
import { Button } from '../../../shared/buttons/Button';
import type { Ticks } from '../../../shared/lists/useTicks';
import { Note } from '../../../shared/status/Note';
import type { Outcome } from './useProposals';

/**
 * Without the shownCount > 0 test, an empty list would compare 0 with 0 and read “Clear all”.
 */
export const SelectAllButton = <Row,>({ ticks }: { ticks: Ticks<Row> }) => (
  <Button small disabled={ticks.shownCount === 0} onClick={ticks.toggleShown}>
    {ticks.shownCount > 0 && ticks.rows.length === ticks.shownCount ? 'Clear all' : 'Select all'}
  </Button>
);

/**
 * Both lists default to empty, so the outcome {} that starts a run shows nothing.
 */
export const OutcomeLines = ({ done = [], refused = [] }: Outcome) => (
  <>
    {done.length > 0 && (
      <Note role="status" tone="accent">
        {done.join('\n')}
      </Note>
    )}
    {refused.length > 0 && (
      <Note role="alert" tone="warning">
        {refused.join('\n')}
      </Note>
    )}
  </>
);

/** The name of a proposal over the badges that say what speaks for it. */
export const ProposalHead = ({ title, children }: { title: string; children: ReactNode }) => (
  <>
    <p className="font-serif wrap-anywhere text-text-strong">{title}</p>
    <div className="flex flex-wrap gap-1">{children}</div>
  </>
);
