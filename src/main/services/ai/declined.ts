/** For an answer that a service declined or blocked. Not every one comes with a reason. */
export const declinedSentence = (service: string, reason: string | null | undefined): string =>
  `${service} did not answer this${reason ? ` (${reason.replace(/\.$/, '')})` : ''}. Try again in other words, or choose another model in Settings.`;
