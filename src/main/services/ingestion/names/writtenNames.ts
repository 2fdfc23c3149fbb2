import { spellingForm } from '../../../../shared/identity/names';
import { contentOf } from '../findings/quotedEvidence';

/** Some answers give every name in capitals. A record gets it as the book writes it. */

/** A text on one line, and beside it the form in which names are compared, letter for letter. */
interface SearchedText {
  content: string;
  form: string;
}

export const isInCapitals = (text: string): boolean => text === text.toUpperCase() && text !== text.toLowerCase();

const isPartOfWord = (letter = ''): boolean => /[\p{L}\p{M}\p{N}]/u.test(letter);

/** The form with a capital that the text has most often: HAL stays HAL, and ROSE doesn't become the flower. */
function usualForm({ content, form }: SearchedText, name: string): string | undefined {
  const target = spellingForm(name);
  const times = new Map<string, number>();
  for (let at = form.indexOf(target); at >= 0; at = form.indexOf(target, at + target.length)) {
    const match = content.slice(at, at + target.length);
    if (isPartOfWord(form[at - 1]) || isPartOfWord(form[at + target.length]) || match === match.toLowerCase()) continue;
    times.set(match, (times.get(match) ?? 0) + 1);
  }
  return [...times].sort(([, one], [, other]) => other - one)[0]?.[0];
}

/**
 * Gives a function that spells a name in capitals as its text does: "ANNA" becomes "Anna". To be opened once for a promotion: a book is
 * prepared for the search when the first such name comes.
 */
export function createNameSpeller(): (documentId: string | null, name: string) => string {
  const texts = new Map<string, SearchedText>();
  function prepare(documentId: string): SearchedText {
    // The one letter that is longer in lower case: behind it, the two forms would no longer stand letter for letter.
    const content = contentOf(documentId).normalize().replaceAll('İ', 'I').replace(/\s+/g, ' ').trim();
    const text = { content, form: spellingForm(content) };
    texts.set(documentId, text);
    return text;
  }
  return (documentId, name) => {
    if (!documentId || !isInCapitals(name)) return name;
    const text = texts.get(documentId) ?? prepare(documentId);
    return usualForm(text, name) ?? name.replace(/[\p{L}\p{M}]+/gu, (word) => usualForm(text, word) ?? word);
  };
}
