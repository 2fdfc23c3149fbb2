/*
 * Walks the AI providers one by one, fetches the model list each offers and prints how the models
 * in use and the suggested first-run models stand against it. runModelLinksCensus does this inside
 * withCopyOfRegistry, because settings and tiers are read during that callback. reportProvider
 * collects key source, tiers and list, then passes the list down to the tier, suggestion and
 * family reports, which print while they work. The rows they build up end in one closing JSON
 * line.
 */
import {
  AI_PROVIDER_FIRST_RUN_SUGGESTIONS,
  AI_PROVIDER_LABELS,
  AI_PROVIDERS,
  type AiProvider,
  MODEL_TIER_ROLES,
  type ModelTiers,
  modelTiersMetaKey,
  providerNeedsApiKey,
} from '../../../shared/ai/constants';
import { groupBy } from '../../../shared/common/groupBy';
import type { ListedModel, ModelLink } from '../../../shared/types/ai/ai';
import { getSetting } from '../../db/queries/app/settings';
import { registryPathIn } from '../../db/registry';
import { getKeyStatus, resolveModelTiers } from '../../services/ai/apiKey';
import { testApiKey } from '../../services/ai/connectionTest';
import {
  batchCapable,
  checkModelLinks,
  isPreview,
  newerInFamily,
  proposeSuccessor,
} from '../../services/ai/modelLinks';
import { getInstallation } from '../../services/app/installation';
import { withCopyOfRegistry } from '../kit/realSeries';

/** Asks the real providers whether the author's chosen models are still offered. It spends and stores nothing. */

const orDash = (model: string | null): string => model ?? '—';

/**
 * Works out both successor rules whatever the status, so the returned row lets R1 and R2 be
 * compared even where the printed line shows only the newer model. R3 leaves the choice to a
 * person, so its proposal is null.
 */
function reportTier(provider: AiProvider, link: ModelLink, list: ListedModel[]) {
  const { job, model, status } = link;
  const newer = newerInFamily(provider, model, list);
  const R1 = proposeSuccessor(provider, model, list, 'R1');
  const R2 = proposeSuccessor(provider, model, list, 'R2');
  const outlook =
    status === 'listed' ? `newer in family: ${orDash(newer)}` : `R1→${orDash(R1)}  R2→${orDash(R2)}  R3→(pick another)`;
  console.log(`  ${job.padEnd(32)} ${model.padEnd(34)} ${status.padEnd(9)} ${outlook}`);
  return { ...link, newer, proposals: { R1, R2, R3: null } };
}

function reportTiers(provider: AiProvider, tiers: ModelTiers, list: ListedModel[]) {
  const { tiers: links, message } = checkModelLinks(provider, tiers, list);
  const entries = links.map((link) => reportTier(provider, link, list));
  if (message) console.log(`  door would say : ${message}`);
  return entries;
}

function reportSuggestion(provider: AiProvider, suggestion: ModelTiers, list: ListedModel[]) {
  return MODEL_TIER_ROLES.map(({ role, label: job }) => {
    const model = suggestion[role];
    const onList = list.some(({ id }) => id === model);
    const R1 = proposeSuccessor(provider, model, list, 'R1');
    const newer = newerInFamily(provider, model, list);
    const verdict = `${onList ? 'listed' : 'GONE'}  R1→${orDash(R1)} newer→${orDash(newer)}`;
    console.log(`  default ${job.padEnd(24)} ${model.padEnd(34)} ${verdict}`);
    return { job, model, onList, R1, newer };
  });
}

function reportRetiringFlash(list: ListedModel[]): void {
  const flash = list.find(({ id }) => id === 'gemini-2.5-flash');
  const found = flash ? `listed, methods ${JSON.stringify(flash.methods)}` : 'not listed';
  console.log(`  gemini-2.5-flash (shuts down 2026-10-16): ${found}`);
}

/** Not the rule of the successors: this one shows where that rule would draw a wrong line. */
const displayFamily = ({ id }: ListedModel): string =>
  id
    .toLowerCase()
    .replace(/^(claude|gemini)-/, '')
    .replace(/[\d.]+|-\d{8}$/g, '')
    .replace(/-+/g, '-');

/**
 * displayFamily drops the provider prefix and the digits and squeezes repeated hyphens:
 * gemini-3.6-flash-lite is filed under "-flash-lite", claude-opus-5-5 under "opus-".
 */
function reportFamilies(list: ListedModel[]): void {
  const shown = ({ id, created }: ListedModel) =>
    `${id}${isPreview(id) ? ' (preview)' : ''}${created ? ` @${created.slice(0, 10)}` : ''}`;
  for (const [family, members] of [...groupBy(list, displayFamily)].sort(([a], [b]) => (a < b ? -1 : 1))) {
    console.log(`    ${family.padEnd(28)} ${members.map(shown).join(', ')}`);
  }
}

/**
 * The stored setting is looked for first, because resolveModelTiers also returns tiers when
 * nothing is stored; those are then put down to the environment.
 */
function originOfTiers(provider: AiProvider): 'stored' | 'environment' | 'none' {
  if (getSetting(modelTiersMetaKey(provider)) !== null) return 'stored';
  return resolveModelTiers(provider) ? 'environment' : 'none';
}

async function reportProvider(provider: AiProvider) {
  const key = getKeyStatus(provider).source;
  const tiers = resolveModelTiers(provider);
  const tiersFrom = originOfTiers(provider);
  const suggestion = AI_PROVIDER_FIRST_RUN_SUGGESTIONS[provider];
  // A result without a list becomes an empty one, and the length tests below then skip the
  // comparisons, which would otherwise find no model on it.
  const { ok, detail, listed: list = [] } = await testApiKey(provider);
  // Stays undefined for other providers, and JSON.stringify drops undefined properties, so their
  // rows carry no batchCapable.
  const forBatches = provider === 'google' ? list.filter((model) => batchCapable(provider, model)).length : undefined;

  console.log(`\n── ${AI_PROVIDER_LABELS[provider]} ──`);
  console.log(`  key            : ${providerNeedsApiKey(provider) ? key : 'not needed'}`);
  console.log(`  list call      : ${ok ? 'ok' : 'failed'} — ${detail}`);
  console.log(`  models in list : ${list.length}${forBatches === undefined ? '' : ` (batch-capable: ${forBatches})`}`);
  console.log(`  shipped default: ${JSON.stringify(suggestion)}`);
  console.log(`  in use         : ${tiersFrom}${tiers ? ` ${JSON.stringify(tiers)}` : ''}`);
  const perTier = tiers && list.length > 0 ? reportTiers(provider, tiers, list) : [];
  // null in the row means the suggestion was not compared, not that it passed.
  const defaultCheck =
    suggestion && tiersFrom === 'stored' && list.length > 0 ? reportSuggestion(provider, suggestion, list) : null;
  if (provider === 'google') reportRetiringFlash(list);
  if (providerNeedsApiKey(provider)) reportFamilies(list);

  const listing = { listOk: ok, listSize: list.length, batchCapable: forBatches };
  return { provider, key, ...listing, tiersFrom, tiers, perTier, defaultCheck, list };
}

export async function runModelLinksCensus(): Promise<number> {
  const registryPath = registryPathIn(getInstallation().userDataFolder);
  console.log(`MODEL LINKS CENSUS · ${new Date().toISOString()} · registry ${registryPath}`);
  const rows: object[] = [];
  // Providers are awaited in turn, so their printed blocks do not mix and the rows keep the order
  // of AI_PROVIDERS.
  await withCopyOfRegistry(registryPath, async () => {
    for (const provider of AI_PROVIDERS) rows.push(await reportProvider(provider));
  });
  console.log(`\nMODEL_LINKS_CENSUS ${JSON.stringify(rows)}`);
  // Gone models do not change the result: the run returns 0 unless something throws.
  return 0;
}
