import { counted } from '../common/counted';
import type { ConvergenceMint, MintUndoReport } from '../types/audits/convergence';
import type { StoryEvent } from '../types/timeline/timeline';
import { whoIsPresent } from './storyEvents';

/** What the author is asked before a scene fractures, and told afterwards. */

const bullets = (lines: string[]): string => lines.map((line) => `  • ${line}`).join('\n');

export const fractureQuestion = (event: StoryEvent) => ({
  title: `FRACTURE THE UNIVERSE AT "${event.title}"?`,
  description: [
    'Variants of a character meeting each other splits this story into a new branch. Everyone present is caught in it: each gets a NEW variant marked as the one who was there, and so does this scene.',
    bullets(whoIsPresent(event).map(({ entityKind, entityRef }) => `${entityKind}: ${entityRef}`)),
    'The originals are not changed, and you can undo the whole set afterwards.',
    'This is not for an ordinary scene — use it only where the multiverse actually forks.',
  ].join('\n\n'),
});

export function mintMessage({ minted, convergences, reused, verdict, skipped, declined }: ConvergenceMint): string {
  const figures = convergences.map(({ figure, members }) => `${figure} (${members.length} variants present)`);
  const skippedLines = skipped.map(({ entityKind, entityRef, reason }) => `${entityKind} "${entityRef}" — ${reason}`);
  const declinedLines = declined.map(({ entityRef, reason }) => `${entityRef} — ${reason}`);
  return [
    `Minted ${counted(minted.length, 'variant')} + this scene.`,
    figures.length > 0
      ? `Converging figures: ${figures.join(', ')}`
      : '⚠ No character here was present as more than one variant, so nothing actually converged — this fractured an ordinary scene. Undo it if that was not what you meant.',
    reused.length > 0 && `Re-used ${reused.length} that already existed.`,
    verdict.inCanon ? 'Result: CANON.' : `Result: NON-CANON — ${verdict.why}`,
    skipped.length > 0 && `\nSkipped ${skipped.length}:\n${bullets(skippedLines)}`,
    declined.length > 0 && `\nDeclined ${declined.length}:\n${bullets(declinedLines)}`,
    !verdict.authorshipDeclared &&
      '\nNote: you have not said whether this series is your own work, so it was ASSUMED to be. Declare it in the ingestion flow if that is wrong.',
  ]
    .filter(Boolean)
    .join('\n');
}

/** Null when everything went: that needs no word. */
export function mintUndoMessage({ rowsRemoved, retained }: MintUndoReport): string | null {
  if (retained.length === 0) return null;
  const keptLines = bullets(retained.map(({ ref, reason }) => `${ref} — ${reason}`));
  return `Removed ${counted(rowsRemoved, 'variant')}.\n\nKEPT ${retained.length} that you have edited since:\n${keptLines}`;
}
