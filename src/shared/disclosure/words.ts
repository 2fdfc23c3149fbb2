import { beginningOf } from '../common/codePoints';
import { type AssembledDisclosures, type DisclosurePosition, POSITION_RUNGS } from '../types/disclosure/disclosure';

const MOST_OF_A_VALUE = 60;

export function factLabelOf({ field, assertedValue }: { field: string; assertedValue: string }): string {
  const shown = beginningOf(assertedValue, MOST_OF_A_VALUE);
  return `${field}: ${shown}${shown === assertedValue ? '' : '…'}`;
}

export function placeInWords(
  { rung, ref, offset }: DisclosurePosition,
  chapterLabel: ReadonlyMap<string, string>,
): string {
  if (rung === 'chapter') return chapterLabel.get(ref) ?? 'a chapter no longer here';
  if (rung === 'authored') return ref || 'a position you wrote';
  return offset === null ? 'somewhere in the text' : `the text, at ${offset.toLocaleString('en-US')}`;
}

export const rungTallyInWords = (tally: AssembledDisclosures['rungTally']): string =>
  POSITION_RUNGS.filter((rung) => tally[rung] > 0)
    .map((rung) => `${tally[rung]} ${rung}`)
    .join(' · ') || 'no rung';
