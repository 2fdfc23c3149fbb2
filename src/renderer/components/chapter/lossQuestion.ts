import { counted } from '../../../shared/common/counted';
import { wordCount } from '../../../shared/sections/sectionDivergence';
import { SECTION_NOUN, type SectionRow } from '../../../shared/types/sections/section';

const noun = SECTION_NOUN.toLowerCase();

/** What to ask before a text is saved over a much longer one: a chapter keeps no earlier text. */
export function lossQuestion(
  { title, body, documentId, authoredBody }: Pick<SectionRow, 'title' | 'body' | 'documentId' | 'authoredBody'>,
  typed: string,
): { title: string; description: string } | null {
  if (typed === '' && documentId !== null) {
    const lost = authoredBody ? ', and what was written here since is gone for good' : '';
    return {
      title: `Clear this ${noun}?`,
      description: `“${title}” was read in from a manuscript. When it is saved without a text, that manuscript's text shows here again${lost}.`,
    };
  }
  // In letters, since not every script sets its words apart.
  if (typed.trim().length * 2 >= body.trim().length) return null;
  const left = wordCount(typed);
  return {
    title: `Save ${left === 0 ? 'nothing' : 'so little'} of this ${noun}?`,
    description: `“${title}” has ${counted(wordCount(body), 'word')}, and ${left === 0 ? 'none' : left.toLocaleString()} would be left. What was there before can't be brought back.`,
  };
}
