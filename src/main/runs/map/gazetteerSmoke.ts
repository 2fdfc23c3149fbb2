/*
 * Checks the app-wide list of place names in a temporary registry: seeding, credits, lookups by
 * name and a second, imported list. The order of the steps is part of the test. Seeding must find
 * the tables empty, the credits are counted while just the shipped sources exist, and the lookups
 * run before the imported list adds another Suez. That last step removes its own source again and
 * confirms that the shipped list is still whole. Results go to a recorder, whose labels tell in
 * the closing lines what failed.
 */
import { existsSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { messageOf } from '../../../shared/common/unknownValues';
import { COUNTRY_BASEMAP_SOURCE, MARINE_BASEMAP_SOURCE } from '../../../shared/map/frames/basemapSources';
import { resolvableName } from '../../../shared/map/places/decoratedNames';
import { normaliseGazetteerName } from '../../../shared/map/places/gazetteer';
import type { GazetteerLookup } from '../../../shared/types/map/gazetteer';
import {
  deleteAttributedSource,
  getAttributedSource,
  listAttributedSources,
  upsertAttributedSource,
} from '../../db/queries/map/attributedSources';
import {
  countAllGazetteerEntries,
  countGazetteerEntries,
  lookupGazetteerName,
  replaceGazetteerEntries,
} from '../../db/queries/map/gazetteer';
import { getRegistry, registryPathIn } from '../../db/registry';
import { isInside } from '../../files/isInside';
import {
  CITIES_EXPECTED_ENTRIES,
  CITIES_SOURCE_ID,
  seedBasemapCredits,
  seedBundledGazetteer,
} from '../../services/map/gazetteer/gazetteerSeed';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../kit/selfCheck';
import { withTemporaryRegistry } from '../kit/series';

const OPTIONS: SelfCheckOptions = {
  name: 'GAZETTEER',
  banner: 'GAZETTEER smoke — an attributed place-name corpus, app-wide (55-02 / G3 + G4)',
  closing: {
    passed: ({ name, passed }) => `\n${name}_OK ${passed}`,
    failed: ({ name, passed, failed, labels }) =>
      [`\n${name}_FAIL ${failed} of ${passed + failed}`, ...labels].join('\n  '),
    escaped: { line: (failure) => `  ✗ THREW: ${messageOf(failure)}`, label: 'threw' },
  },
};

const FICTION = 'smoke-fiction';

/**
 * Runs on whatever registry is open at the time and gives the first column of each row; values are
 * bound to the placeholders in order.
 */
const column = (query: string, ...values: string[]): unknown[] => getRegistry().prepare(query).pluck().all(values);
const hasTable = (name: string): boolean => column('SELECT name FROM sqlite_master WHERE name = ?', name).length > 0;
const isShippedListWhole = (): boolean => countGazetteerEntries(CITIES_SOURCE_ID) === CITIES_EXPECTED_ENTRIES;
/**
 * Keeps the order of the hits, which F1 relies on.
 */
const sourcesOf = (name: string): string[] => lookupGazetteerName(name).hits.map(({ source }) => source.id);

async function checkSeed({ ok }: Recorder): Promise<void> {
  ok('A1 the registry has a table of sources', hasTable('attributed_sources'));
  ok('A2 and one of entries', hasTable('gazetteer_entries'));
  // Has to come before the seed, as it is what proves that the seed starts from nothing.
  ok('A3 a new registry holds no entry', countAllGazetteerEntries() === 0);
  const first = await seedBundledGazetteer();
  ok('B1 the first seed writes the list', first.outcome === 'seeded', first);
  ok(`B2 with the declared ${CITIES_EXPECTED_ENTRIES} entries`, first.entries === CITIES_EXPECTED_ENTRIES, first);
  // The count stored with the source is a copy, so it is compared with the rows themselves and not
  // with the declared number.
  const recorded = getAttributedSource(CITIES_SOURCE_ID)?.entryCount;
  ok('B3 the source records the live count', recorded === countGazetteerEntries(CITIES_SOURCE_ID), recorded);
  // The outcome alone would not show damage, so the number of entries is checked again afterwards.
  ok('B4 a second seed does nothing', (await seedBundledGazetteer()).outcome === 'already-current');
  ok('B5 and the list is still whole', isShippedListWhole());
}

function checkCredits({ ok }: Recorder): void {
  const cities = listAttributedSources().find(({ id }) => id === CITIES_SOURCE_ID);
  ok('C1 the shipped list is a source', cities !== undefined);
  ok('C2 with a credit', !!cities?.credit);
  ok('C3 a licence in words and as an SPDX id', !!cities?.licence && !!cities.licenceSpdx);
  ok('C4 and an address on the web', /^https?:/.test(cities?.url ?? ''));
  ok('C5 it is credited although its licence does not ask for that', cities?.attributionRequired === false);
  const credited = "SELECT id FROM attributed_sources WHERE credit <> ''";
  // A NULL credit does not pass the comparison in the inner query, so entries of such a source
  // would be listed here too.
  const uncredited = column(`SELECT name FROM gazetteer_entries WHERE source_id NOT IN (${credited})`);
  ok('C6 no entry is without a credit', uncredited.length === 0);

  // Comes after the checks on the list, because from here on the registry holds sources of two
  // roles.
  seedBasemapCredits();
  const basemaps = listAttributedSources('basemap');
  const ids = basemaps.map(({ id }) => id).sort();
  ok('C7 there are two basemap sources', basemaps.length === 2, ids);
  ok(
    'C8 under the ids that their terrain bears',
    ids.join() === `${COUNTRY_BASEMAP_SOURCE},${MARINE_BASEMAP_SOURCE}`,
    ids,
  );
  ok(
    'C9 each with credit and licence',
    basemaps.every(({ credit, licence }) => credit && licence),
  );
  const lists = listAttributedSources('gazetteer').map(({ id }) => id);
  // The shipped list and the two basemaps make 3. This holds only while no imported list has been
  // added.
  ok('C10 a source has one role', lists.join() === CITIES_SOURCE_ID && listAttributedSources().length === 3, lists);
  ok(
    'C11 a basemap has no entries',
    basemaps.every(({ entryCount, role }) => entryCount === 0 && role === 'basemap'),
  );
  // Seeding again must update the same two rows, since the terrain refers to them by id.
  seedBasemapCredits();
  ok('C12 seeding them again adds none', listAttributedSources('basemap').length === 2);
}

const HEDGED_SUEZ = 'Suez (location unspecified)';
const HEDGED_GERMANY = 'Germany (location unspecified)';

/**
 * Each row passes only if all its names get the verdict. The missing numbers D2, D3, D5 and D7
 * need more than a verdict and follow in checkLookups.
 */
const VERDICTS: [label: string, names: string[], verdict: GazetteerLookup['verdict']][] = [
  ['D1 Suez is one place', ['Suez'], 'one'],
  ['D4 case and blanks fold', ['  sUeZ  '], 'one'],
  ['D6 London is several, and none is picked', ['London'], 'ambiguous'],
  ['D8 a former name is not the present one', ['Benares'], 'none'],
  ['D9 which is found', ['Varanasi'], 'one'],
  ['D10 a lookup strips no note', [HEDGED_SUEZ], 'none'],
  ['D10b nor from a country', [HEDGED_GERMANY], 'none'],
  ['D10c resolving drops a note that only hedges', [resolvableName(HEDGED_SUEZ)], 'one'],
  ['D10d a country is no populated place', [resolvableName(HEDGED_GERMANY), 'Germany'], 'none'],
  ['D10e a note that qualifies stays', [resolvableName('Suez (the old quarter)')], 'none'],
  ['D11 two names in one are not taken apart', ['Nagasaki and Yokohama'], 'none'],
  ['D12 though each is found', ['Nagasaki', 'Yokohama'], 'one'],
  ['D13 blanks are no name', ['   '], 'none'],
];

function checkLookups({ ok }: Recorder): void {
  for (const [label, names, verdict] of VERDICTS) {
    const found = names.map((name) => lookupGazetteerName(name).verdict);
    ok(
      label,
      found.every((each) => each === verdict),
      found,
    );
  }
  // Looks at the first hit alone and allows half a degree either way. A name without hits counts
  // as not near.
  const isFirstNear = (name: string, lat: number, lon: number): boolean => {
    const { entry } = lookupGazetteerName(name).hits[0] ?? {};
    return !!entry && Math.abs(entry.lat - lat) < 0.5 && Math.abs(entry.lon - lon) < 0.5;
  };
  ok('D2 Suez is where it should be', isFirstNear('Suez', 29.9668, 32.5498));
  ok('D3 a hit carries its credit', !!lookupGazetteerName('Suez').hits[0]?.source.credit);
  ok('D5 names are normalised by the shared rule', normaliseGazetteerName('  sUeZ  ') === 'suez');
  // Although the verdict is ambiguous, the hits are ordered, and the first must be the London at
  // about 51.5, -0.13.
  ok('D7 the largest London comes first', isFirstNear('London', 51.5074, -0.1278));
}

function checkImportedList({ ok }: Recorder): void {
  // Kept apart from the call so that the same entry can be written again later, then without a
  // class.
  const velmoor = { extId: 'f2', name: 'Velmoor', lat: 5, lon: 5 };
  const licence = { credit: 'Courtesy of nobody', licence: 'Public domain', licenceSpdx: 'CC0-1.0' };
  // The source is written before the entries that refer to it.
  upsertAttributedSource({ id: FICTION, title: 'A curated fictional set', origin: 'imported', ...licence });
  // The shipped list spells each class one way, so the second spelling comes from here.
  replaceGazetteerEntries(FICTION, [
    { extId: 'f1', name: 'Suez', classRaw: 'invented', lat: -10, lon: -10 },
    { ...velmoor, classRaw: 'Populated Place' },
  ]);
  const classes = column('SELECT DISTINCT class_raw FROM gazetteer_entries WHERE source_id = ?', CITIES_SOURCE_ID);
  ok('E1 the list keeps its own class words', classes.length >= 8, classes);
  const populated = "FROM gazetteer_entries WHERE class_raw IN ('Populated place', 'Populated Place')";
  // The comparison in SQL minds the case, so the two spellings count as 2, while the normalised
  // column has to give one value for both.
  ok('E2 each as it is spelt', column(`SELECT DISTINCT class_raw ${populated}`).length === 2);
  ok('E3 beside one normalised form', column(`SELECT DISTINCT class_norm ${populated}`).join() === 'populated-place');

  ok(
    'F1 two lists answer for one name',
    sourcesOf('Suez').join() === `${CITIES_SOURCE_ID},${FICTION}`,
    sourcesOf('Suez'),
  );
  ok('F2 an imported source comes after those that ship', listAttributedSources().at(-1)?.id === FICTION);
  // Replacing swaps the whole set of a source: f1 is not in the new list, so the invented Suez
  // must vanish while Velmoor stays.
  replaceGazetteerEntries(FICTION, [velmoor]);
  ok('F3 replaced entries are gone', sourcesOf('Suez').join() === CITIES_SOURCE_ID, sourcesOf('Suez'));
  ok('F4 and the shipped list is whole', isShippedListWhole());
  // Taken before the deletion, so that the 0 afterwards shows entries removed and not entries that
  // never existed.
  const before = countGazetteerEntries(FICTION);
  deleteAttributedSource(FICTION);
  ok('F5 a deleted source takes its entries along', before === 1 && countGazetteerEntries(FICTION) === 0);
  ok('F6 and no others', isShippedListWhole());
  ok('F7 its credit is gone', !listAttributedSources().some(({ id }) => id === FICTION));
}

export const runGazetteerSmoke = (): Promise<number> =>
  selfCheck(OPTIONS, (recorder) =>
    withTemporaryRegistry(async (folder) => {
      const path = registryPathIn(folder);
      // Printed before anything is seeded, so that a wrong path can be noticed in time.
      console.log(`  registry opened at: ${path}`);
      console.log('  ⚠️  if that path is not under a temp directory, STOP — this gate must never');
      console.log('      touch <userData>/taleweft-registry.db.\n');
      await checkSeed(recorder);
      checkCredits(recorder);
      checkLookups(recorder);
      checkImportedList(recorder);
      // Place tables belong to the author's series; finding one here would mean that the two
      // databases had been mixed.
      recorder.ok('G1 the registry holds nothing of the author’s map', !hasTable('map_places'));
      // Asks the open connection for its file instead of reusing the path computed above, so the
      // check covers the registry that was really used. It must exist on disk and lie under the
      // temporary directory.
      const opened = getRegistry().name;
      recorder.ok('G2 and was a temporary one', existsSync(opened) && isInside(tmpdir(), opened), opened);
    }),
  );
