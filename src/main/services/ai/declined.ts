/** The way on where a service had nothing to say, and another question may fare better. */
export const ASK_OTHERWISE = 'Try again in other words, or choose another model in Settings.';

/** For an answer that a service declined or blocked. Not every one comes with a reason. */
export const declinedSentence = (service: string, reason: string | null | undefined): string =>
  `${service} did not answer this${reason ? ` (${reason.replace(/\.$/, '')})` : ''}. ${ASK_OTHERWISE}`;
