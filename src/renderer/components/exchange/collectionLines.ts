import type { ListedText } from '../../../shared/types/exchange/exchange';

/** How a shelf and the import dialog both describe a collection. */

export const readByLine = (models: readonly string[]): string => `Read by ${models.join(', ')}.`;

export const textsLine = (texts: readonly ListedText[]): string =>
  `${texts.length === 1 ? 'Text' : 'Texts'}: ${texts.map(({ title }) => title).join(', ') || 'none'}`;
