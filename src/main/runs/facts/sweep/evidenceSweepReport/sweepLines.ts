/*
 * Turns the tallies of the two evidence sweeps into text for a report. Each sweep has a banner, a
 * line for one series and closing totals, and the functions answer strings or arrays of strings
 * without printing or writing anything. The totals are added up afresh from the list of tallies,
 * so they don't depend on the series lines. Both totals end in a line of bare numbers after a
 * fixed word, where position alone tells what a number counts.
 */
import { totalsBy } from '../../../../../shared/common/totalsBy';
import type { ResweepTallies, SweepTallies } from '../../../../services/facts/evidenceSweep';
import { percentOf } from '../../../kit/realSeries';
import type { Swept } from './sweepSeries';

const FREE = '$0 (no model, no network, no GPU)';
const DRY_RUN = 'READ-ONLY, DRY RUN';

const share = (part: number, whole: number): string => percentOf(part, whole, '—');
/**
 * Pads but never cuts: a value wider than its column pushes the rest of the line to the right.
 */
const right = (value: number | string, width: number): string => String(value).padStart(width);
const backupNote = (backup: string | null): string => (backup ? `  backup ${backup}` : '');

/**
 * Takes the list first and the counter second, so one list can be summed by many counters. An
 * empty list gives 0.
 */
const totalOver =
  <Tallies>(all: Tallies[]) =>
  (count: (tallies: Tallies) => number): number =>
    all.reduce((total, tallies) => total + count(tallies), 0);

/**
 * Takes the rows that came from split claims out of the recovered rows. With recovered 10 and
 * tier2Rows 4 it gives 6, the claims placed in one piece.
 */
const placedWhole = ({ recovered, tier2Rows }: SweepTallies): number => recovered - tier2Rows;

export const sweepBanner = (seriesCount: number, apply: boolean): string =>
  `EVIDENCE SWEEP REPORT — ${seriesCount} series, ${apply ? '🔴 APPLY (writes)' : DRY_RUN}, ${FREE}`;

export function sweepLine(slug: string, swept: Swept<SweepTallies>): string {
  const withShare = (count: number) => `${right(count, 4)} (${right(share(count, swept.seen), 6)})`;
  // Gives pairs such as no-match=1; without reasons the brackets in the line stay empty.
  const reasons = Object.entries(swept.reasons).map(([reason, count]) => `${reason}=${count}`);
  return [
    `  ${slug.padEnd(20)} chunk=${right(swept.seen, 5)}`,
    `recovered=${withShare(placedWhole(swept))}`,
    `tier2=${right(swept.tier2Claims, 4)}→${right(swept.tier2Rows, 4)}`,
    `human_review=${withShare(swept.humanReview)}`,
    `stranded=${swept.strandedFacts} (rev ${swept.strandedRevealed})`,
    `[${reasons.join(' · ')}]${backupNote(swept.backup)}`,
  ].join('  ');
}

export function sweepTotalLines(all: SweepTallies[]): string[] {
  const total = totalOver(all);
  // The shares below set claims against chunk rows, so tier2 uses its claims. With 4 rows seen,
  // and 2 claims split into 4 rows, the share is taken of 2, not of 4.
  const [seen, whole] = [total((t) => t.seen), total(placedWhole)];
  const [tier2Claims, humanReview] = [total((t) => t.tier2Claims), total((t) => t.humanReview)];
  return [
    '',
    `  TOTAL  chunk rows ${seen} → recovered ${whole} (${share(whole, seen)}) + tier2 ${tier2Claims} claims → ${total((t) => t.tier2Rows)} rows (${share(tier2Claims, seen)}) + human_review ${humanReview} (${share(humanReview, seen)})`,
    `  🔴 FACTS LEFT WITH NO CITATION: ${total((t) => t.strandedFacts)} (${total((t) => t.strandedRevealed)} revealed) — reported, never repaired: repairing one means INVENTING a citation.`,
    `SWEEP_REPORT_OK ${seen} ${whole} ${tier2Claims} ${humanReview}`,
  ];
}

export const resweepBanner = (seriesCount: number, apply: boolean, backupFolder: string): string =>
  `RE-SWEEP OF REFUSED QUOTES (84-01) — ${seriesCount} series, ${apply ? `🔴 APPLY (writes; backups to ${backupFolder})` : DRY_RUN}, ${FREE}`;

/**
 * Without apply the queue part is an empty spread, so the join leaves no separator behind.
 */
export const resweepLine = (slug: string, swept: Swept<ResweepTallies>, apply: boolean): string =>
  [
    `  ${slug.padEnd(24)} refused=${right(swept.seen, 4)}`,
    `settled-by-a-person (skipped)=${right(swept.skippedSettled, 3)}`,
    `recovered=${right(swept.recoveredClaims, 3)} → ${swept.rowsWritten} citations ${JSON.stringify(swept.byRung)}`,
    `still refused=${swept.stillRefused}`,
    ...(apply ? [`queue rows moved to 'recovered'=${swept.queueMoved}${backupNote(swept.backup)}`] : []),
  ].join('  ');

export function resweepTotalLines(all: ResweepTallies[], apply: boolean): string[] {
  const total = totalOver(all);
  const [seen, skipped, refused] = [total((t) => t.seen), total((t) => t.skippedSettled), total((t) => t.stillRefused)];
  const [claims, rows] = [total((t) => t.recoveredClaims), total((t) => t.rowsWritten)];
  // Flattens the objects of all series into pairs of rung and count, then sums by rung, so a rung
  // met in two series becomes one entry.
  const byRung = totalsBy(
    all.flatMap((tallies) => Object.entries(tallies.byRung)),
    ([rung]) => rung,
    ([, count]) => count,
  );
  const written = apply ? `queue rows moved ${total((t) => t.queueMoved)}` : 'nothing written';
  return [
    '',
    `  TOTAL  refused ${seen} · skipped (a person settled them) ${skipped} · recovered ${claims} claims → ${rows} citations ${JSON.stringify(byRung)} · still refused ${refused} · ${written}`,
    `RESWEEP_OK ${seen} ${skipped} ${claims} ${rows} ${refused}`,
  ];
}
