import type { BookContext } from '../types/ai/ai';

/** The book against which a model grades what it is shown. */
export const renderBook = ({ title, logline }: BookContext): string =>
  `Active book:\n- Title: ${title}\n- Logline: ${logline}`;
