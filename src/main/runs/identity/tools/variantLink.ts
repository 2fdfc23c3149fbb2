/*
 * Links two characters named by environment variables, on a backed-up series, and reads the links
 * back for the report.
 */
import { messageOf } from '../../../../shared/common/unknownValues';
import { listVariantLinks, listVariantLinksFor } from '../../../db/queries/records/characters/characterVariants';
import { linkCharacterVariants } from '../../../services/records/characters/characterVariants';
import { printLines, withBackedUpSeries } from '../../kit/realSeries';

/**
 * Caps the listed links; the row count in the report is that of all of them.
 */
const LINKS_SHOWN = 12;

/** Answers the lines of the report. */
async function link(nameA: string, nameB: string): Promise<string[]> {
  // Awaited first, so the lists read below already hold the new link. If it is refused, nothing
  // below runs.
  await linkCharacterVariants(nameA, nameB, 'human');
  const variants = listVariantLinksFor(nameA).map((name) => `"${name}"`);
  const links = listVariantLinks();
  return [
    `linked: "${nameA}" <-> "${nameB}"`,
    `variants of "${nameA}": ${variants.join(', ') || '(none)'}`,
    `entity_variants(character) rows = ${links.length}`,
    ...links.slice(0, LINKS_SHOWN).map(({ refA, refB, linkedBy }) => `  "${refA}" ~ "${refB}" [${linkedBy}]`),
  ];
}

/** Links two characters of a series file as variants of one another, without the window. */
export async function runVariantLink(dbPath: string): Promise<0 | 1> {
  // An unset variable becomes an empty name and is passed on as such; whether it will do is left
  // to the linking.
  const { KELMO_VARIANT_A: nameA = '', KELMO_VARIANT_B: nameB = '' } = process.env;
  try {
    // The heading is printed together with the result, so a failed run shows the failure line
    // alone.
    printLines([`VARIANT_LINK db=${dbPath}`, ...(await withBackedUpSeries(dbPath, () => link(nameA, nameB)))]);
    return 0;
  } catch (failure) {
    console.error(`VARIANT_LINK_FAIL: ${messageOf(failure)}`);
    return 1;
  }
}
