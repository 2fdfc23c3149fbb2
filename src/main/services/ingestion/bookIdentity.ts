import type { BookContext, BookIdentity } from '../../../shared/types/ai/ai';
import { SINGLETON } from '../../../shared/types/facts/bible';
import { listFactsForSubject } from '../../db/queries/facts/bibleFacts';
import { getSeriesBible } from '../../db/queries/records/seriesBible';
import { currentSeries, getActiveSeries, getSeries, listSeries } from '../../db/queries/series/series';

/** Every reading is graded against a book. A placeholder would grade it against nothing, so none is ever sent. */

/** The title that the screenwriting template gives a new series. */
const SCREENWRITERS_FALLBACK_TITLE = 'Kelmo Adventures';

type Known = Partial<Record<'bibleTitle' | 'bibleLogline' | 'extractedTitle' | 'registryName', string | null>>;

const cleaned = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');

/** Such as "[LOGLINE]". */
export const isTemplateSlot = (value: unknown): boolean => /^\[(?!\s*\])[^[\]\p{Ll}]+\]$/u.test(cleaned(value));

/** Chooses the title and the logline that a reading is graded against. `note` tells the author when they are a template's or missing. */
export function assessBookIdentity(sources: Known): BookIdentity {
  const title = cleaned(sources.bibleTitle);
  const givenLogline = cleaned(sources.bibleLogline);
  const extracted = cleaned(sources.extractedTitle);
  const seriesName = cleaned(sources.registryName);
  const loglineIsSlot = isTemplateSlot(givenLogline);
  const logline = loglineIsSlot ? '' : givenLogline;
  const fallback = seriesName || 'Untitled';

  const bySeries = (pitch: string) =>
    ({ book: { title: fallback, logline: pitch }, source: seriesName ? 'registry-name' : 'none' }) as const;
  const byBible = { book: { title, logline }, source: 'bible-title' } as const;

  if (title === SCREENWRITERS_FALLBACK_TITLE && loglineIsSlot) {
    const note = `This book's identity was never filled in — it still carries the screenwriting template's placeholder ("${title}", pitched as "${givenLogline}"). Using the series name "${fallback}" instead. Set a title and logline in the Series Bible to grade this run against your own book.`;
    return { ...bySeries(''), concern: 'placeholder', note };
  }
  if (isTemplateSlot(title)) {
    const note = `This book's title is still a template placeholder ("${title}"). Using the series name "${fallback}" instead. Set a title in the Series Bible to grade this run against your own book.`;
    return { ...bySeries(logline), concern: 'placeholder', note };
  }
  if (title && extracted && extracted !== title) {
    const note = `Grading this run against your title "${title}". A work inside this corpus calls itself "${extracted}" — that is normal if you have ingested more than one work here, and nothing has been changed. Edit the Series Bible if the title should be different.`;
    return { ...byBible, concern: 'differs-from-extracted', note };
  }
  if (title && loglineIsSlot) {
    const note = `Grading this run against "${title}". Its logline is still a template placeholder ("${givenLogline}") and has been left out rather than sent as-is — add one in the Series Bible to sharpen what counts as relevant.`;
    return { ...byBible, concern: 'placeholder', note };
  }
  if (title) return { ...byBible, concern: null, note: null };
  if (seriesName) return { ...bySeries(''), concern: null, note: null };
  const note =
    'This series has no title yet, so nothing can be graded as more or less relevant to it. Set a title in the Series Bible before a long run.';
  return { ...bySeries(''), concern: 'no-identity', note };
}

/** What the facts in canon call the book: a ratified title, else the newest. It only ever adds a note. */
function readExtractedTitle(): string | undefined {
  try {
    const titles = listFactsForSubject('series_bible', SINGLETON).filter(
      (fact) => fact.field === 'title' && fact.inCanon && fact.assertedValue,
    );
    const newest = titles.reduce(
      (newer, fact) => (newer && newer.createdAt >= fact.createdAt ? newer : fact),
      titles[0],
    );
    return (titles.find((fact) => fact.ratified) ?? newest)?.assertedValue;
  } catch {
    return undefined;
  }
}

/** The title and the logline of the series at hand. */
export function resolveBookIdentity(): BookIdentity {
  const bible = getSeriesBible();
  // Work that is pinned to a series takes the name of that one, whichever the author has opened since.
  const series = currentSeries() ?? getSeries(getActiveSeries() ?? '') ?? listSeries()[0];
  return assessBookIdentity({
    bibleTitle: bible?.title,
    bibleLogline: bible?.logline,
    extractedTitle: readExtractedTitle(),
    registryName: series?.name,
  });
}

export const resolveBookContext = (): BookContext => resolveBookIdentity().book;
