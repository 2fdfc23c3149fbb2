import { LIBRARY_SITE } from '../../../../../shared/ai/constants';
import { asList, asRecord, parseJson } from '../../../../../shared/common/unknownValues';
import { providerFetch } from '../../providerFetch';
import { withDeadline } from '../deadline';

/** The public model library, which has no interface for programs: its page is read as text. */

export const LIBRARY_PAGE = `${LIBRARY_SITE}/library`;
const REGISTRY = 'https://registry.ollama.ai';
const PAGE_TIMEOUT_MS = 15_000;
const MANIFEST_TIMEOUT_MS = 10_000;

const CAPABILITY_WORDS = ['tools', 'thinking', 'vision', 'embedding', 'cloud', 'audio', 'insert'];
const MODEL_NAME = /^[a-z0-9][\w.-]*$/i;
const CHIP = />\s*([\d.]+[mbk]|[a-z]+)\s*<\/span>/gi;
/** In lower case only: "119.9M" is a count of downloads. */
const SIZE_TAG = /^\d+(?:\.\d+)?[mb]$/;
const CARD_CHARS = 4000;

export interface LibraryModel {
  name: string;
  capabilities: string[];
  sizes: string[];
}

export function parseLibrary(html: string): LibraryModel[] {
  const models = new Map<string, LibraryModel>();
  for (const card of html.split('href="/library/').slice(1)) {
    const [name = ''] = card.split('"', 1);
    if (!MODEL_NAME.test(name) || models.has(name)) continue;
    const chips = [...card.slice(0, CARD_CHARS).matchAll(CHIP)].map(([, chip = '']) => chip);
    const words = chips.map((chip) => chip.toLowerCase());
    models.set(name, {
      name,
      capabilities: [...new Set(words.filter((word) => CAPABILITY_WORDS.includes(word)))],
      sizes: [...new Set(chips.filter((chip) => SIZE_TAG.test(chip)))],
    });
  }
  return [...models.values()];
}

type CatalogFetch = (url: string, init: RequestInit) => Promise<Response>;

const fetchFromSite: CatalogFetch = (url, init) => providerFetch(LIBRARY_SITE, url, init);
let catalogFetch = fetchFromSite;

export function setCatalogFetchForGates(replacement: CatalogFetch | null): void {
  catalogFetch = replacement ?? fetchFromSite;
}

/** Empty when it can't be had, whatever the reason. */
function readText(url: string, limitMs: number, headers?: Record<string, string>): Promise<string> {
  return withDeadline(limitMs, undefined, async ({ signal }) => {
    const response = await catalogFetch(url, { headers, signal });
    return response.ok ? response.text() : '';
  }).catch(() => '');
}

export const readLibraryPage = (): Promise<string> => readText(`https://${LIBRARY_PAGE}`, PAGE_TIMEOUT_MS);

/** The size of a model's download; null when the registry doesn't tell. */
export async function manifestBytes(model: string): Promise<number | null> {
  const [name, size] = model.split(':');
  const manifest = await readText(`${REGISTRY}/v2/library/${name}/manifests/${size}`, MANIFEST_TIMEOUT_MS, {
    Accept: 'application/vnd.docker.distribution.manifest.v2+json',
  });
  const { layers, config } = asRecord(parseJson(manifest));
  const bytes = [...asList(layers), config].reduce<number>((sum, part) => sum + (Number(asRecord(part).size) || 0), 0);
  return bytes > 0 ? bytes : null;
}
