import { messageOf } from '../../../../shared/common/unknownValues';
import { closeDatabase, initDatabase } from '../../../db/database';
import { listVariantLinks, listVariantLinksFor } from '../../../db/queries/records/characters/characterVariants';
import { linkCharacterVariants } from '../../../services/records/characters/characterVariants';
import { requireDatabaseAt } from '../../kit/realSeries';

const LINKS_SHOWN = 12;

/** Links two characters of a series file as variants of one another, without the window. */
export async function runVariantLink(dbPath: string): Promise<0 | 1> {
  const { KELMO_VARIANT_A: nameA = '', KELMO_VARIANT_B: nameB = '' } = process.env;
  try {
    requireDatabaseAt(dbPath);
    initDatabase(dbPath);
    await linkCharacterVariants(nameA, nameB, 'human');
    const variants = listVariantLinksFor(nameA).map((name) => `"${name}"`);
    const links = listVariantLinks();
    console.log(`VARIANT_LINK db=${dbPath}`);
    console.log(`linked: "${nameA}" <-> "${nameB}"`);
    console.log(`variants of "${nameA}": ${variants.join(', ') || '(none)'}`);
    console.log(`entity_variants(character) rows = ${links.length}`);
    for (const { refA, refB, linkedBy } of links.slice(0, LINKS_SHOWN)) {
      console.log(`  "${refA}" ~ "${refB}" [${linkedBy}]`);
    }
    return 0;
  } catch (failure) {
    console.error(`VARIANT_LINK_FAIL: ${messageOf(failure)}`);
    return 1;
  } finally {
    closeDatabase();
  }
}
