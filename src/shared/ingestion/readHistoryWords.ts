import { byCodeUnits, inNameOrder } from '../common/collator';
import { counted } from '../common/counted';
import { parseStoredTime } from '../common/storedTime';
import type {
  ModelNews,
  ReadHistory,
  ReadHistoryLine,
  ReadRoute,
  ShelfHistory,
  ShelfHistoryLine,
  StoredText,
} from '../types/ingestion/readHistory';
import { materialLabel } from './sourceAnswers';

/** How the author is told what has read a text before. */

const ROUTE_WORDS: Record<ReadRoute, string> = {
  key: 'with a key',
  local: 'on this computer',
  pasted: 'pasted from your own AI',
};

function dateOf(storedTime: string): string {
  const date = parseStoredTime(storedTime);
  return Number.isNaN(date.getTime()) ? storedTime : date.toLocaleDateString();
}

export function lineText({ model, route, reads, lastAt, passages, thisSeries, series }: ReadHistoryLine): string {
  return [
    route === 'pasted' ? `${model} (as you named it)` : model,
    `${ROUTE_WORDS[route]}: ${reads === 1 ? 'once' : `${reads} times`}`,
    `last on ${dateOf(lastAt)}`,
    ...(passages === null ? [] : [counted(passages, 'passage')]),
    thisSeries ? 'in this series' : `in “${series}”`,
  ].join(', ');
}

export const shelfLineText = ({ models, collection, license, shelf }: ShelfHistoryLine): string =>
  `${models.join(', ') || 'no model named'}: “${collection}” (${license}) on ${shelf}, as the shelf’s list says`;

const modelKey = (model: string): string => model.trim().toLowerCase();

/** Null unless a model that is about to read the text has read it before. */
export function repeatWarning({ repeats, chosen }: ReadHistory, shelves: ShelfHistory | null): string | null {
  const chosenKeys = new Set(chosen.map(modelKey));
  const onShelves = (shelves?.repeats ?? []).flatMap(({ models }) => models.filter((m) => chosenKeys.has(modelKey(m))));
  const names = [...repeats.map(({ model }) => model), ...onShelves];
  const models = names.filter((model, at) => names.findIndex((other) => modelKey(other) === modelKey(model)) === at);
  if (models.length === 0) return null;
  const onlyRepeat = names.length === 1 ? repeats[0] : undefined;
  const when = onlyRepeat ? ` (last on ${dateOf(onlyRepeat.lastAt)})` : '';
  const costs = repeats.some(({ route }) => route === 'local') ? '' : 'costs again, and ';
  return `${models.join(', ')} ${models.length === 1 ? 'has' : 'have'} already read this work${when}. Reading it again ${costs}may not give the same results. You can still go ahead.`;
}

export const unreadSeriesLine = ({ unread }: ReadHistory): string =>
  `Not checked: ${unread.map(({ series, reason }) => `“${series}” (${reason})`).join('; ')}.`;

export const uncheckedShelvesNote = (shelfCount: number): string =>
  `Not checked yet: ${shelfCount === 1 ? 'the shelf you follow' : `the ${shelfCount} shelves you follow`} may hold a read of this text.`;

export const nothingOnShelvesLine = ({ unread, checked }: ShelfHistory): string =>
  unread.length === checked
    ? 'No shelf could be read, so this says nothing about what they hold.'
    : `No ${unread.length > 0 ? 'other ' : ''}shelf you follow lists a read of this text.`;

export const unreadShelvesLine = ({ unread }: ShelfHistory): string =>
  `Shelves not checked: ${unread.map(({ shelf, reason }) => `${shelf} (${reason})`).join('; ')}.`;

export const STORED_TEXT_SORTS = { newest: 'Newest first', name: 'Name', longest: 'Longest' };
export type StoredTextSort = keyof typeof STORED_TEXT_SORTS;

export const STORED_TEXT_ORDERS: Record<StoredTextSort, (a: StoredText, b: StoredText) => number> = {
  newest: (one, other) => byCodeUnits(other.addedAt, one.addedAt),
  name: (one, other) => inNameOrder(one.title, other.title),
  longest: (one, other) => other.words - one.words,
};

export const storedTextLine = ({ kind, words, addedAt, isEarlierDraft }: StoredText): string =>
  `${materialLabel(kind)} · ${words.toLocaleString()} words · added ${addedAt.slice(0, 10)}${isEarlierDraft ? ' · earlier draft' : ''}`;

function newsClause(news: ModelNews | undefined): string {
  if (news?.retiredSince)
    return news.route === 'local' ? ' · no longer on this computer' : ' · retired by its provider';
  return news?.newer ? ` · newer: ${news.newer}` : '';
}

/** One line for each route and model, told by the first read of it: the open series' where there is one. */
export function readerLines({
  history: { lines },
  news,
}: StoredText): { key: string; text: string; hasNews: boolean }[] {
  const keyOf = ({ route, model }: Pick<ReadHistoryLine, 'route' | 'model'>): string => `${route} ${model}`;
  return lines
    .filter((line, at) => lines.findIndex((other) => keyOf(other) === keyOf(line)) === at)
    .map((line) => {
      const key = keyOf(line);
      const where = line.thisSeries ? '' : ` (in ${line.series})`;
      const clause = newsClause(news.find((entry) => keyOf(entry) === key));
      return {
        key,
        text: `Read by ${line.model}${where}, last ${line.lastAt.slice(0, 10)}${clause}`,
        hasNews: !!clause,
      };
    });
}
