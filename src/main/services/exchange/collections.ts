import { basename } from 'node:path';
import { isCollectionLicense } from '../../../shared/exchange/shelfIndex';
import type { CollectionSettings, SavedCollection } from '../../../shared/types/exchange/exchange';
import { readSeriesReadFacts } from '../../db/queries/exchange/seriesTexts';
import { sha256File } from '../../files/filePieces';
import { type BundleOptions, type WrittenBundle, writeBundle } from './bundle/writeBundle';

export interface CollectionOptions extends Omit<BundleOptions, 'collection'> {
  name: string;
  license: string;
}

/** A bundle with a name, a licence and the record of who read it; with it, the entry that lists it on a shelf. */
export async function writeCollection(options: CollectionOptions): Promise<WrittenBundle & SavedCollection> {
  const { license, sourceDbPath, appVersion } = options;
  if (!isCollectionLicense(license)) {
    throw new Error(`A collection's license must be MIT or Commercial, not ${JSON.stringify(license)}`);
  }
  const name = options.name.trim();
  if (name === '') throw new Error('A collection needs a name');

  const facts = readSeriesReadFacts(sourceDbPath);
  const savedAt = new Date().toISOString();
  const settings: CollectionSettings = { name, license, ...facts, savedAt, savedBy: appVersion };
  const bundle = await writeBundle({ ...options, collection: settings });
  const indexEntry = {
    file: basename(bundle.destFile),
    name,
    license,
    models: facts.models,
    texts: facts.texts.map(({ title, contentHash }) => ({ title, contentHash })),
    bytes: bundle.bytes,
    sha256: await sha256File(bundle.destFile),
    savedAt,
  };
  return { ...bundle, settings, indexEntry };
}
