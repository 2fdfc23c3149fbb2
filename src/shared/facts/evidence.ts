import type { EvidenceLocator, FactOrigin } from '../types/facts/bible';

/** Passages that back a fact without quoting it: what a tool was reading, and a claim that waits for a person. */
export const NON_CITATION_LOCATORS: readonly EvidenceLocator[] = ['context', 'human_review'];

export const isCitation = (locator: EvidenceLocator): boolean => !NON_CITATION_LOCATORS.includes(locator);

/** Whether the quote is the book's own text, and not a model's words pinned to the passage around them. */
export const isVerbatim = (locator: EvidenceLocator): boolean => locator === 'exact' || locator === 'recovered';

export const isPendingCitation = (locator: EvidenceLocator): boolean => locator === 'human_review';

/** Whether a revealed fact may be stored on such a passage. */
export const supportsFactPersistence = (locator: EvidenceLocator): boolean =>
  isCitation(locator) || isPendingCitation(locator);

/** A claim that waits for a person is settled by a person only, never by a later reading. */
export const isTerminalForIngest = (locator: EvidenceLocator): boolean => locator === 'human_review';

/** A fact that only passages without a quote stand behind. One with no passage at all is not among them. */
export const restsOnNoCitation = (fact: { evidence: readonly unknown[]; context: readonly unknown[] }): boolean =>
  fact.evidence.length === 0 && fact.context.length > 0;

export const isImportedCanonFact = (fact: { inCanon: boolean; origin: FactOrigin }): boolean =>
  fact.inCanon && fact.origin !== 'authored';
