/*
 * Formats the banner, the notices and the verdict that a repair prints around its own counts.
 */
import { countBareFacts } from '../../../db/queries/facts/evidenceRepairs';

/** What the two repairs of evidence say alike. */

export const bannerOf = (name: string, dbPath: string, isDryRun: boolean): string =>
  `${name} db=${dbPath}${isDryRun ? '  [DRY RUN — nothing will be written]' : ''}`;

export const NOTHING_WRITTEN = 'DRY RUN — no rows written.';

export const bareFactsLine = (): string => `facts with no evidence at all: ${countBareFacts()} (reported, not assumed)`;

/**
 * One flag gives both the printed verdict and the exit code, so the two cannot disagree.
 */
export function closeWith(name: string, isSound: boolean): 0 | 1 {
  console.log(isSound ? `${name} OK` : `${name} UNSOUND — see the violated invariant above`);
  return isSound ? 0 : 1;
}
