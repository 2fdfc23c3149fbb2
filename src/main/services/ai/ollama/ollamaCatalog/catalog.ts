import { LIBRARY_SITE } from '../../../../../shared/ai/constants';
import { asList, asRecord, asText, parseJson } from '../../../../../shared/common/unknownValues';
import type { CatalogEntry, ModelCatalog } from '../../../../../shared/types/ai/localModels';
import { getSettingIfReadable, setSetting } from '../../../../db/queries/app/settings';
import { LIBRARY_PAGE, type LibraryModel, manifestBytes, parseLibrary, readLibraryPage } from './library';

const CATALOG_KEY = 'ollama_catalog';
const TOP_MODELS = 14;
const MANIFESTS_AT_ONCE = 6;

export const SHIPPED_CATALOG: CatalogEntry[] = [
  { model: 'llama3.1:8b', bytes: 4920753328 },
  { model: 'llama3.2:3b', bytes: 2019393189 },
  { model: 'llama3.2:1b', bytes: 1321098329 },
  { model: 'qwen2.5:14b', bytes: 8988124069 },
  { model: 'qwen2.5:7b', bytes: 4683087332 },
  { model: 'qwen2.5:3b', bytes: 1929912432 },
  { model: 'qwen2.5:1.5b', bytes: 986061892 },
  { model: 'qwen2.5:0.5b', bytes: 397821319 },
  { model: 'gemma3:12b', bytes: 8149190253 },
  { model: 'gemma3:4b', bytes: 3338801804 },
  { model: 'gemma3:1b', bytes: 815319791 },
  { model: 'qwen3:14b', bytes: 9276198565 },
  { model: 'qwen3:8b', bytes: 5225388164 },
  { model: 'qwen3:4b', bytes: 2497293931 },
  { model: 'mistral:7b', bytes: 4372824384 },
  { model: 'phi4:14b', bytes: 9053116391 },
];

const isEntry = (entry: unknown): entry is CatalogEntry =>
  typeof asRecord(entry).model === 'string' && typeof asRecord(entry).bytes === 'number';

/** The list in use: the last one refreshed, else the one that came with the application. */
export function readStoredCatalog(): ModelCatalog {
  const catalog = asRecord(parseJson(getSettingIfReadable(CATALOG_KEY) ?? ''));
  const entries = asList(catalog.entries).filter(isEntry);
  return entries.length > 0
    ? { source: asText(catalog.source), refreshedAt: asText(catalog.refreshedAt) || null, entries }
    : { source: 'shipped', refreshedAt: null, entries: SHIPPED_CATALOG };
}

/** A tag whose size can't be had is left out. */
async function sizeTags(models: LibraryModel[]): Promise<CatalogEntry[]> {
  const tags = models.flatMap(({ name, sizes, capabilities }) =>
    sizes.map((size) => ({ model: `${name}:${size}`, capabilities })),
  );
  const entries: CatalogEntry[] = [];
  for (let start = 0; start < tags.length; start += MANIFESTS_AT_ONCE) {
    const sized = tags.slice(start, start + MANIFESTS_AT_ONCE).map(async ({ model, capabilities }) => {
      const bytes = await manifestBytes(model);
      return bytes === null ? [] : [{ model, bytes, capabilities }];
    });
    entries.push(...(await Promise.all(sized)).flat());
  }
  return entries;
}

const showing = ({ refreshedAt }: ModelCatalog): string =>
  refreshedAt
    ? `Showing the list refreshed on ${refreshedAt.slice(0, 10)}.`
    : 'Showing the list that came with Taleweft.';

/** Reads the library's most used models anew. When that fails, the list in use stays and the notice says why. */
export async function refreshCatalog(): Promise<{ catalog: ModelCatalog; notice: string | null }> {
  const page = await readLibraryPage();
  const models = parseLibrary(page)
    .filter(({ capabilities, sizes }) => !capabilities.includes('embedding') && sizes.length > 0)
    .slice(0, TOP_MODELS);
  if (models.length === 0) {
    const catalog = readStoredCatalog();
    const reason = page ? `${LIBRARY_PAGE} has changed shape` : `${LIBRARY_SITE} could not be reached`;
    return { catalog, notice: `The list could not be refreshed: ${reason}. ${showing(catalog)}` };
  }
  const entries = await sizeTags(models);
  if (entries.length === 0) {
    return {
      catalog: readStoredCatalog(),
      notice: 'The list could not be refreshed: Ollama’s registry did not answer.',
    };
  }
  const catalog = { source: LIBRARY_SITE, refreshedAt: new Date().toISOString(), entries };
  try {
    setSetting(CATALOG_KEY, JSON.stringify(catalog));
  } catch {
    // The new list is still worth showing; it only has to be fetched again next time.
  }
  return { catalog, notice: null };
}
