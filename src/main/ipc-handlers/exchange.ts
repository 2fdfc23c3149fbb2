/*
 * Carries series out of and into the program as files, and looks after the followed shelves. An
 * export finds its series, settles on a destination, writes the file, logs the size and answers
 * with a summary. An import is two separate requests, a preview that may open the file dialog and
 * the import itself, which must be given a path. A dialog closed without a choice is answered with
 * cancelled: true, not with an error, so the page has to check for that first.
 */
import { join } from 'node:path';
import type { FileFilter } from '../../../desktop';
import { APP_VERSION } from '../../shared/app/appVersion';
import { asList, asText } from '../../shared/common/unknownValues';
import { BUNDLE_EXTENSION, COLLECTION_EXTENSION } from '../../shared/exchange/bundleFormat';
import { countRecords, READABLE_EXTENSION } from '../../shared/exchange/readable/format';
import { HEX64 } from '../../shared/exchange/shelfIndex';
import { listFollowedShelves, unfollowShelf } from '../db/queries/exchange/followedShelves';
import { readSeriesReadFacts } from '../db/queries/exchange/seriesTexts';
import { requireSeries } from '../db/queries/series/series';
import { createLogger } from '../services/app/logger';
import { type ImportedBundle, importBundle, previewBundle } from '../services/exchange/bundle/importBundle';
import { bundleOptionsOf, writeBundle } from '../services/exchange/bundle/writeBundle';
import { writeCollection } from '../services/exchange/collections';
import { writeReadable } from '../services/exchange/readable/readableFile';
import { importReadable } from '../services/exchange/readable/readableImport';
import { assembleReadablePreview } from '../services/exchange/readable/readablePreview';
import { alreadyHave } from '../services/exchange/shelves/alreadyHave';
import { discardFetched } from '../services/exchange/shelves/fetchShelfFile';
import { followShelf } from '../services/exchange/shelves/followShelf';
import { fetchFromShelf, openShelf } from '../services/exchange/shelves/shelves';
import { shelfHistoryForApp } from '../services/ingestion/readHistory';
import { getHandlerContext, handle } from './frame';

const log = createLogger('IPC');

/**
 * Limits how many model names one history request may pass on to the shelves.
 */
const MOST_CHOSEN_MODELS = 10;

/**
 * The extension constants are written with their dot, as the proposed file names need them, but
 * the dialog's filters take them without: '.abc' becomes 'abc'.
 */
const filterOf = (name: string, ...extensions: string[]): FileFilter => ({
  name,
  extensions: extensions.map((extension) => extension.slice(1)),
});

function registerExports(): void {
  handle('series:exportBundle', async (id, destination) => {
    const series = requireSeries(id);
    // A destination sent with the request skips the dialog. The ?? falls through on null and
    // undefined only, so an empty string opens no dialog and ends as cancelled at the check below.
    const destFile =
      destination ??
      (await getHandlerContext().window.chooseSaveFile({
        title: `Export "${series.name}" as a bundle`,
        proposedName: series.slug + BUNDLE_EXTENSION,
        filter: filterOf('Taleweft bundle', BUNDLE_EXTENSION),
      }));
    if (!destFile) return { cancelled: true };
    const { bytes, manifest } = await writeBundle(bundleOptionsOf(series, destFile));
    const entryCount = manifest.entries.length;
    log.info(`series:exportBundle wrote ${bytes} bytes (${entryCount} entries) → ${destFile}`);
    return { destFile, bytes, entryCount, counts: manifest.counts };
  });

  // Reads from the database file of the series with this id, which needn't be the open one:
  // channels that begin with 'series:' aren't switched to the series that the page shows.
  handle('series:readOfSeries', (id) => readSeriesReadFacts(requireSeries(id).dbPath));

  // Unlike the two exports, this one takes no destination and asks for a file on each request.
  handle('series:saveCollection', async (id, name, license) => {
    const series = requireSeries(id);
    const destFile = await getHandlerContext().window.chooseSaveFile({
      title: `Save "${series.name}" as a collection`,
      proposedName: series.slug + COLLECTION_EXTENSION,
      filter: filterOf('Taleweft collection', COLLECTION_EXTENSION),
    });
    if (!destFile) return { cancelled: true };
    // The name follows the spread, so the collection bears the name typed by the author even if
    // the bundle options hold one. It arrives as an unknown value, hence asText.
    const options = { ...bundleOptionsOf(series, destFile), name: asText(name), license };
    const { bytes, settings, indexEntry } = await writeCollection(options);
    const holds = `${license}, ${settings.models.length} model(s), ${settings.texts.length} text(s)`;
    log.info(`series:saveCollection wrote ${bytes} bytes (${holds}) → ${destFile}`);
    return { destFile, bytes, settings, indexEntry };
  });

  // Follows the same steps as the bundle export, but the proposed name gets '-readable' before its
  // extension: the slug 'my-book' gives 'my-book-readable' plus READABLE_EXTENSION.
  handle('series:exportReadable', async (id, destination) => {
    const series = requireSeries(id);
    const destFile =
      destination ??
      (await getHandlerContext().window.chooseSaveFile({
        title: `Export "${series.name}" as a readable file`,
        proposedName: `${series.slug}-readable${READABLE_EXTENSION}`,
        filter: filterOf('Markdown', READABLE_EXTENSION),
      }));
    if (!destFile) return { cancelled: true };
    const madeBy = `Taleweft ${APP_VERSION}`;
    const { bytes, records } = await writeReadable({ series, sourceDbPath: series.dbPath, destFile, madeBy });
    log.info(`series:exportReadable wrote ${bytes} bytes, ${countRecords(records)} records → ${destFile}`);
    return { destFile, bytes, records };
  });
}

/**
 * Puts one import on one log line, adding a part only when it has something to tell: a changed
 * slug, triggers or views that aren't this build's, rows left out. At most ten foreign names are
 * listed, so of twelve the last two don't show.
 */
function logImport({ series, slugChanged, originalSlug, foreignCode, leftOut }: ImportedBundle): void {
  const { replaced, notOurs } = foreignCode;
  const sentAs = slugChanged ? ` (sender called it "${originalSlug}")` : '';
  const foreign = notOurs.length > 0 ? `; not this build's: ${notOurs.slice(0, 10).join(', ')}` : '';
  const broken = leftOut > 0 ? `; ${leftOut} row(s) left out that broke a rule of their table` : '';
  log.info(
    `series:importBundle created "${series.slug}"${sentAs} · ${replaced} trigger(s)/view(s) replaced with this build's own${foreign}${broken}`,
  );
}

function registerImports(): void {
  // A path that comes with the request goes straight to the bundle preview. Without one the dialog
  // opens, and the extension of the picked file decides between the two previews.
  handle('series:previewBundle', async (bundleFile) => {
    const { window, userDataFolder } = getHandlerContext();
    if (bundleFile) return previewBundle(bundleFile, userDataFolder);
    const file = await window.chooseFile({
      title: 'Import a Taleweft bundle, collection or readable file',
      filters: [
        filterOf(
          'Taleweft bundle, collection or readable file',
          BUNDLE_EXTENSION,
          COLLECTION_EXTENSION,
          READABLE_EXTENSION,
        ),
      ],
    });
    if (!file) return { cancelled: true };
    // The name is lowered first, so capitals in the file's extension make no difference. This
    // holds as long as READABLE_EXTENSION itself is in lower case.
    if (file.toLowerCase().endsWith(READABLE_EXTENSION)) return assembleReadablePreview(file);
    return previewBundle(file, userDataFolder);
  });

  // The page gets only a part of the result. What was found out about foreign triggers and views
  // goes to the log and isn't sent.
  handle('series:importBundle', async (file, nameOverride) => {
    const imported = await importBundle({ file, userDataDir: getHandlerContext().userDataFolder, nameOverride });
    logImport(imported);
    const { series, slugChanged, originalSlug, manifest, leftOut } = imported;
    return { series, slugChanged, originalSlug, counts: manifest.counts, leftOut };
  });

  // Records that await approval are counted apart as queued, and unplaced is handed to the page as
  // it came, so it can tell the author what still needs attention.
  handle('series:importReadable', async (file, nameOverride) => {
    const userDataDir = getHandlerContext().userDataFolder;
    const { series, written: counts, queued, unplaced } = await importReadable({ file, userDataDir, nameOverride });
    const records = countRecords(counts);
    log.info(`series:importReadable created "${series.slug}" · ${records} records · ${queued} waiting for approval`);
    return { series, queued, records, unplaced };
  });

  // The hashes are taken as an unknown value: asList makes a list of them and String turns each
  // entry into text before the lookup.
  handle('series:alreadyHave', (hashes) => alreadyHave(asList(hashes).map(String)));
}

function registerShelves(): void {
  handle('shelves:list', () => listFollowedShelves());
  handle('shelves:follow', (address) => followShelf(asText(address)));

  handle('shelves:followFolder', async () => {
    const folder = await getHandlerContext().window.chooseFolder({ title: 'Follow a shelf: pick its folder' });
    // A picked folder is followed through the same call as a typed address, so followShelf has to
    // cope with both.
    return folder ? followShelf(folder) : { cancelled: true };
  });

  handle('shelves:unfollow', (id) => unfollowShelf(id));
  handle('shelves:open', (id) => openShelf(id));
  // Not the system's temporary folder, where every user of the computer would meet the same one.
  const root = () => join(getHandlerContext().userDataFolder, 'temp');
  // Fetching and discarding must use the same root, or a fetched file would be looked for in the
  // wrong place. The root is a function because the handler context may not be bound yet when the
  // channels are registered.
  handle('shelves:fetch', (id, file) => fetchFromShelf(id, file, root()));
  handle('shelves:discard', (file) => discardFetched(asText(file), root()));

  handle('shelves:readHistory', async (contentHash, chosenModels) => {
    // Refuses anything that isn't a fingerprint of the expected form before a shelf is asked.
    if (!HEX64.test(asText(contentHash))) throw new Error('That text has no fingerprint to look up.');
    // Entries that aren't text are dropped before the limit applies, so they use up no places: of
    // twelve entries with three that aren't text, nine go on; of fifteen names, the first ten.
    const models = asList(chosenModels).filter((model) => typeof model === 'string');
    const history = await shelfHistoryForApp(contentHash, models.slice(0, MOST_CHOSEN_MODELS));
    const { checked, lines, unread } = history;
    log.info(`shelves:readHistory ${checked} shelf/shelves → ${lines.length} line(s), ${unread.length} not read`);
    return history;
  });
}

/**
 * Call this once: registering a channel name a second time throws.
 */
export function registerExchangeChannels(): void {
  registerExports();
  registerImports();
  registerShelves();
}
