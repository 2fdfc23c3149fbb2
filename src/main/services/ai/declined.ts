/** For an answer that a service declined or blocked. Empty without a reason, where each caller has a sentence of its own. */
export const declinedSentence = (service: string, reason: string | null | undefined): string =>
  reason
    ? `${service} did not answer this (${reason.replace(/\.$/, '')}). Try again in other words, or choose another model in Settings.`
    : '';
