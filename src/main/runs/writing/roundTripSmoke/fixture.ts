/**
 * Holds the fixed texts and names for the round trip, with a test for file header text that has
 * slipped into other text. The generation and the notes are built by the same helper, twelve
 * numbered paragraphs each, so no two paragraphs of a text are identical.
 */
export const RUN_ID = '2026-08-30T18-49-39-237Z';
export const SITE = { series: 'Round Trip Fixture', book: 'The Vellorian Scandal', sectionTitle: 'A Scandal Recalled' };
export const MAREN = 'Maren Tolvey';

/**
 * Numbers run from 1 to 12, and a blank line separates the paragraphs.
 */
const twelve = (paragraph: (number: number) => string): string =>
  Array.from({ length: 12 }, (_, index) => paragraph(index + 1)).join('\n\n');

/** Each paragraph ends in a sign beyond the basic plane, so that code points and string positions differ. */
export const GENERATION_PROSE = `## IX. A Scandal Recalled\n\n${twelve(
  (hour) =>
    `${MAREN} stood at the window and did not turn when her visitor came in.\n“You have come for the photograph,” she said.\n“I have come to ask what you want for it.”\nIt was hour ${hour} of the night in the kingdom of Velloria. \u{1D11E}`,
)}`;

export const CANON_NOTES = twelve(
  (time) =>
    `The king of Velloria paced the room, and this was time number ${time}.\n“She will never give it up,” he said.\nHis companion sat by the fire and wrote none of it down.`,
);

const FORBIDDEN_IN_BIBLE = [
  '<!--',
  '# The Vellorian Scandal — chapter',
  'A PROPOSAL, not canon',
  'Nothing here has been ingested',
];

/**
 * Returns the parts that were found, so an empty list means no leak and a failing check can show
 * which part got through.
 */
export const headerLeakedInto = (text: string): string[] => FORBIDDEN_IN_BIBLE.filter((part) => text.includes(part));
