import {
  AI_PROVIDER_FIRST_RUN_SUGGESTIONS,
  AI_PROVIDER_LABELS,
  type AiProvider,
  jobsOfModel,
  MODEL_TIER_ROLES,
  type ModelTiers,
  providerNeedsApiKey,
} from '../../../../shared/ai/constants';
import type { ListedModel, ModelLink, ModelLinkReport } from '../../../../shared/types/ai/ai';
import { missingModelsMessage, normaliseTag } from '../ollama/ollamaContext/verdicts';
import {
  batchCapable,
  findListed,
  newerInFamily,
  proposeSuccessor,
  SUCCESSOR_RULE,
  type SuccessorRule,
} from './families';
import { MODEL_PICKER_PLACE } from './modelGone';

const MENTION_NEWER = true;

function statusOf(provider: AiProvider, model: string, list: readonly ListedModel[]): ModelLink['status'] {
  const listedModel = providerNeedsApiKey(provider)
    ? findListed(provider, model, list)
    : list.find(({ id }) => normaliseTag(id) === normaliseTag(model));
  if (!listedModel) return 'gone';
  return batchCapable(provider, listedModel) ? 'listed' : 'not-batch';
}

/** Whether the provider still offers the three chosen models. The door, Settings and the health check all ask here. */
export function checkModelLinks(
  provider: AiProvider,
  tiers: ModelTiers,
  list: readonly ListedModel[],
  { rule = SUCCESSOR_RULE, mentionNewer = MENTION_NEWER }: { rule?: SuccessorRule; mentionNewer?: boolean } = {},
): ModelLinkReport {
  const links = MODEL_TIER_ROLES.map(({ role, label }): ModelLink => {
    const model = tiers[role];
    const status = statusOf(provider, model, list);
    return {
      role,
      job: label,
      model,
      status,
      successor: status === 'listed' ? null : proposeSuccessor(provider, model, list, rule),
      newer: status === 'listed' && mentionNewer ? newerInFamily(provider, model, list) : null,
    };
  });
  return { provider, tiers: links, message: modelLinkMessage(provider, tiers, links, list) };
}

function modelLinkMessage(
  provider: AiProvider,
  tiers: ModelTiers,
  links: readonly ModelLink[],
  list: readonly ListedModel[],
): string | null {
  const ids = list.map(({ id }) => id);
  if (!providerNeedsApiKey(provider)) return missingModelsMessage(ids, tiers);
  const label = AI_PROVIDER_LABELS[provider];
  const clauses = links
    .filter(({ status }) => status !== 'listed')
    .map(({ model, status, successor }) => {
      const jobs = jobsOfModel(tiers, model);
      const fault =
        status === 'gone'
          ? `${label} no longer offers ${model}, the model chosen for ${jobs}.`
          : `${label} still lists ${model}, but not for the batch reading Taleweft uses, so it cannot do ${jobs}.`;
      return successor
        ? `${fault} The newest replacement it offers is ${successor}.`
        : `${fault} It offers no replacement in the same family, so pick another model for that job.`;
    });
  if (clauses.length === 0) return null;
  // A model chosen for two jobs gives the same clause twice.
  return `${[...new Set(clauses)].join(' ')} To change it, open ${MODEL_PICKER_PLACE}. Nothing has been read and nothing has been spent.`;
}

/** The shipped suggestion as far as the provider still offers it, or a successor. */
export function firstRunSuggestion(provider: AiProvider, list: readonly ListedModel[]): Partial<ModelTiers> | null {
  const suggested = Object.entries(AI_PROVIDER_FIRST_RUN_SUGGESTIONS[provider] ?? {}).flatMap(([role, shipped]) => {
    const model = list.some(({ id }) => id === shipped) ? shipped : proposeSuccessor(provider, shipped, list, 'R1');
    return model ? [[role, model]] : [];
  });
  return suggested.length > 0 ? Object.fromEntries(suggested) : null;
}
