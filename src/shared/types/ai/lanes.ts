import type { AiProvider } from './ai';

/** What the lanes hand on to the page. */

/** A name of an imported map, and the place of the bible that it is another spelling of. */
export interface AlignmentProposal {
  importName: string;
  bibleName: string;
}

/** What a re-scan would ask, and whom. */
export interface RescanPreview {
  provider: AiProvider;
  model: string;
  /** The marked claims that this model has not read yet, and those that it has. */
  eligible: number;
  alreadyScanned: number;
  /** Why no model can be asked. */
  reason?: string;
}

export interface RescanOutcome {
  /** The model was asked. */
  ran: boolean;
  reason: 'ok' | 'nothing-requested' | 'nothing-unanswered' | 'cancelled';
  provider: AiProvider | null;
  requested: number;
  /** Claims without a readable passage. */
  skipped: number;
  asked: number;
  /** Each of these is placed, ambiguous, unplaceable or declined. */
  answered: number;
  placed: number;
  ambiguous: number;
  unplaceable: number;
  declined: number;
  /** Answers for rows that nobody asked about. */
  unmatched: number;
}
