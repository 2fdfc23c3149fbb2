/*
 * Decides which section the run writes for and assembles its brief at each cast depth. resolveTree
 * picks the data folder, seriesToSearch lists the databases in it, and findSite opens them one at
 * a time until siteIn finds a target; the first series that has one wins. The queries in siteIn
 * take no database argument, so it has to run inside the callback of readSeriesFile. A series that
 * fails to read is reported and passed over, and null means that none of them served.
 */
import { existsSync } from 'node:fs';
import { resolve } from 'node:path';
import { messageOf } from '../../../../shared/common/unknownValues';
import {
  type AssembledBrief,
  BRIEF_NO_TARGET,
  type BriefCastDepth,
  DEFAULT_BRIEF_OPTIONS,
} from '../../../../shared/types/writing/brief';
import type { WritingRunSite } from '../../../../shared/types/writing/writingRun';
import { openReadOnlyDatabase, readSeriesFile } from '../../../db/database';
import { listBooks } from '../../../db/queries/sections/books';
import { listSectionsForBook } from '../../../db/queries/sections/sections';
import { listSeries } from '../../../db/queries/series/series';
import { registryPathIn } from '../../../db/registry';
import { currentPaths } from '../../../services/series/seriesFolders';
import { assembleBriefFor } from '../../../services/writing/brief';
import { CAST_DEPTH_ORDER } from '../../../services/writing/runs/writingLane';
import { print, type Settings } from './settings';

/** Finds what to write for. Every series is opened for reading only. */

export interface FoundSite {
  site: WritingRunSite;
  /**
   * One brief per depth for the same target, so that they differ in cast depth alone.
   */
  briefs: Record<BriefCastDepth, AssembledBrief>;
}

interface SeriesFile {
  name: string;
  dbPath: string;
}

export function resolveTree(userDataDir: string) {
  const named = process.env.KELMO_WRITING_LANE_TREE;
  // A blank variable counts as unset.
  const dir = named?.trim() ? named : userDataDir;
  // Compares the paths as text. The same folder spelled another way counts as foreign, and its
  // series are then read from the registry file and not through listSeries.
  return { dir, registryPath: registryPathIn(dir), foreign: dir !== userDataDir };
}

type Tree = ReturnType<typeof resolveTree>;

/** Null, after saying why, when there is nothing to look through. */
function seriesToSearch({ database }: Settings, { dir, foreign, registryPath }: Tree): SeriesFile[] | null {
  if (database && !existsSync(database)) {
    print(`  🔴 KELMO_WRITING_RUN_DB does not exist: ${database}`);
    return null;
  }
  // A named database comes before the tree: the registry is neither opened nor required.
  if (database) {
    print(`  📌 EXPLICIT DB (registry bypassed): ${database}`, '     This serves the case of a blank target.');
    return [{ name: '(explicit db)', dbPath: database }];
  }
  if (!foreign) return listSeries();
  if (!existsSync(registryPath)) {
    print('  🔴 no registry at that path — nothing to read');
    return null;
  }
  const registry = openReadOnlyDatabase(registryPath);
  // all() has fetched every row before the registry is closed, and the finally closes it even if
  // the query throws.
  try {
    const listed = registry
      .prepare<[], SeriesFile & { slug: string }>(
        'SELECT name, slug, db_path AS dbPath FROM series ORDER BY created_at',
      )
      .all();
    // currentPaths is spread last, so the paths it gives for this folder win over the ones stored
    // in the registry.
    return listed.map((series) => ({ ...series, ...currentPaths(resolve(dir), series) }));
  } finally {
    registry.close();
  }
}

/**
 * Assembles all three depths up front, so they can be shown and priced before a call is made. The
 * draft is withheld from all of them or from none.
 */
function briefsFor(chapterId: string, { noDraft }: Settings): FoundSite['briefs'] {
  const briefAt = (castDepth: BriefCastDepth) =>
    assembleBriefFor(chapterId, null, { ...DEFAULT_BRIEF_OPTIONS, castDepth, includeDraft: !noDraft });
  return { last: briefAt('last'), recent3: briefAt('recent3'), book: briefAt('book') };
}

/** The last section of the longest book that is wanted. A series that was asked for by name needs no book. */
function siteIn(series: string, settings: Settings): FoundSite | null {
  // Most sections first, and books with equal counts keep the order of listBooks. With books of
  // 12, 30 and 0 sections the target is section 30 of the second. An empty book can only come
  // first when all of them are empty.
  const books = listBooks()
    .filter(({ title }) => settings.series || title === settings.book)
    .map(({ id, title }) => ({ title, sections: listSectionsForBook(id) }))
    .sort((one, other) => other.sections.length - one.sections.length);
  for (const { title, sections } of books) {
    if (sections.length === 0) print(`  🔴 "${title}" has no positioned sections — no brief to assemble from it`);
  }
  const [longest] = books;
  const target = longest?.sections.at(-1);
  if (longest && target) {
    const briefs = briefsFor(target.id, settings);
    const place = { series, book: longest.title, sectionTitle: target.title, sections: longest.sections.length };
    return { site: { ...place, order: briefs.last.report.orderSource, unchaptered: false }, briefs };
  }
  // Searching by book title, null sends findSite on to the next series. A series asked for by name
  // is accepted without a target section, and its briefs are assembled with BRIEF_NO_TARGET.
  if (!settings.series) return null;
  const place = { series, book: '(no book — unchaptered corpus)', sectionTitle: '(no section — BRIEF_NO_TARGET)' };
  return {
    site: { ...place, sections: 0, order: 'none', unchaptered: true },
    briefs: briefsFor(BRIEF_NO_TARGET, settings),
  };
}

const notFoundLines = ({ series, book }: Settings, listed: number): string[] =>
  series
    ? [
        `  🔴 SERIES NOT FOUND OR NOT READABLE: "${series}"`,
        `     ${listed} series were listed; the name must match the registry exactly.`,
      ]
    : [
        `  🔴 BOOK NOT FOUND: "${book}"`,
        '     Set KELMO_WRITING_RUN_BOOK to a title in this data folder,',
        '     or KELMO_WRITING_RUN_SERIES to a series name (which also reaches a series with no book at all),',
        '     or point KELMO_WRITING_LANE_TREE at the profile that holds it.',
      ];

/**
 * Prints where it looks before it looks, so a failed search still shows which folder and registry
 * were used.
 */
export function findSite(settings: Settings, tree: Tree): FoundSite | null {
  const override = tree.foreign ? '  (KELMO_WRITING_LANE_TREE override)' : '';
  print(`  📂 TREE: ${tree.dir}`, `     registry: ${tree.registryPath}${override}`);
  const listed = seriesToSearch(settings, tree);
  if (!listed) return null;
  const wanted = settings.series ? `series "${settings.series}"` : `book "${settings.book}"`;
  print(`  ${listed.length} series in that registry; looking for ${wanted}`);
  for (const { name, dbPath } of listed) {
    // The name must match exactly, letter case and blanks included.
    if (settings.series && name !== settings.series) continue;
    // The try surrounds a single series, so one damaged file doesn't end the search.
    try {
      const found = readSeriesFile(dbPath, () => siteIn(name, settings));
      if (found) return found;
    } catch (failure) {
      print(`  ⚠️ ${name} SKIPPED — ${messageOf(failure)}`);
    }
  }
  // Also reached when the wanted series was found but threw, which is why the message says "not
  // found or not readable".
  print('', ...notFoundLines(settings, listed.length));
  return null;
}

export function printSite({ site, briefs }: FoundSite): void {
  print('', `  ▸ ${site.series} / ${site.book}`);
  print(`    ${site.sections} sections, target "${site.sectionTitle}", order=${site.order}`);
  if (site.unchaptered) {
    print(
      '',
      '    This corpus has no chapters.',
      '    The run cannot be compared with runs over chaptered books.',
      '    There is no target section, no prior chapter and no draft.',
      '    The cast is the whole roster at every depth, so the depth control has no effect.',
      '    A flat curve over the depths is therefore a fact about this corpus.',
    );
  }
  // Shows what each depth adds in characters, cast, prior chapters and facts before any call is
  // made.
  for (const depth of CAST_DEPTH_ORDER) {
    const { characters, castCount, priorChapterCount, factCount } = briefs[depth].report;
    const size = `${depth.padEnd(7)} ${String(characters).padStart(9)}`;
    print(`    ${size} chars  cast=${castCount} prior=${priorChapterCount} facts=${factCount}`);
  }
}
