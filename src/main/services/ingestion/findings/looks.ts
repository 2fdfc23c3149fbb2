/** Many sentences tell of somebody's looks, and each of them only a part. */
export const LOOKS = 'distinctiveFeatures';

/** News stands behind what is known, or a lost arm would take the place of red hair. */
export const addLooks = (knownLooks: string, news: string): string => `${knownLooks.replace(/\.$/, '')}; ${news}`;

/** Whether some looks only add to others. */
export const addsToLooks = (knownLooks: string, looks: string): boolean => looks.startsWith(addLooks(knownLooks, ''));
