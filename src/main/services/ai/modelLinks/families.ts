import { type AiProvider, providerNeedsApiKey, rankModelChoices } from '../../../../shared/ai/constants';
import type { ListedModel } from '../../../../shared/types/ai/ai';

/** R1: the newest stable model of the same family. R2: the same, previews allowed. R3: never a successor. */
export type SuccessorRule = 'R1' | 'R2' | 'R3';
export const SUCCESSOR_RULE: SuccessorRule = 'R1';

/** The parts of an id that mark a model which is no stable release. */
const QUALIFIERS = ['preview', 'exp', 'experimental', 'latest'];
const NOT_OF_A_FAMILY = ['claude', 'gemini', ...QUALIFIERS];
/** A number of this many digits is a date. */
const DATE_LENGTH = 8;

const partsOf = (id: string): string[] => id.toLowerCase().split(/[-_:.]/);

export const isPreview = (id: string): boolean => partsOf(id).some((part) => QUALIFIERS.includes(part));

/** "claude-sonnet-4-6" is a "sonnet", "gemini-3.6-flash-lite" a "flash-lite". */
const familyOf = (id: string): string =>
  partsOf(id)
    .filter((part) => /^[a-z]+$/.test(part) && !NOT_OF_A_FAMILY.includes(part))
    .join('-');

/** 4.6 for "claude-sonnet-4-6" and for "gemini-4.6-flash". */
function releaseNumberOf(id: string): number {
  const [first, second] = id.split(/[-_:]/).filter((part) => /^\d+(\.\d+)?$/.test(part) && part.length < DATE_LENGTH);
  if (!first) return 0;
  return Number.parseFloat(second && !first.includes('.') ? `${first}.${second}` : first);
}

const inTextOrder = (a: string, b: string): number => (a < b ? -1 : Number(a > b));

function newerFirst(a: ListedModel, b: ListedModel): number {
  if (a.created && b.created && a.created !== b.created) return inTextOrder(b.created, a.created);
  return releaseNumberOf(b.id) - releaseNumberOf(a.id) || inTextOrder(a.id, b.id);
}

export const batchCapable = (provider: AiProvider, { methods = [] }: ListedModel): boolean =>
  provider !== 'google' || (methods.includes('generateContent') && methods.includes('batchGenerateContent'));

/** The other models of the id's family that could do its job, the newest first. */
function familyCandidates(
  provider: AiProvider,
  id: string,
  list: readonly ListedModel[],
  rule: SuccessorRule = SUCCESSOR_RULE,
): ListedModel[] {
  const family = familyOf(id);
  if (!family) return [];
  const offeredIds = new Set(rankModelChoices(list.map((model) => model.id)));
  return list
    .filter((model) => model.id !== id && offeredIds.has(model.id) && familyOf(model.id) === family)
    .filter((model) => batchCapable(provider, model) && (rule === 'R2' || !isPreview(model.id)))
    .sort(newerFirst);
}

/** Never a model of another family, however new: it would read differently, at another price. */
export function proposeSuccessor(
  provider: AiProvider,
  id: string,
  list: readonly ListedModel[],
  rule: SuccessorRule = SUCCESSOR_RULE,
): string | null {
  if (!providerNeedsApiKey(provider) || rule === 'R3') return null;
  return familyCandidates(provider, id, list, rule)[0]?.id ?? null;
}

/** Anthropic lists some models only with their date, and answers to the name without it as well. */
export const findListed = (provider: AiProvider, id: string, list: readonly ListedModel[]): ListedModel | undefined =>
  list.find((model) => model.id === id) ??
  list.find((model) => provider === 'anthropic' && model.id.replace(/-\d{8}$/, '') === id);

export function newerInFamily(provider: AiProvider, id: string, list: readonly ListedModel[]): string | null {
  const model = findListed(provider, id, list);
  if (!model || !providerNeedsApiKey(provider)) return null;
  const [newest] = familyCandidates(provider, model.id, list, 'R1');
  return newest && newerFirst(newest, model) < 0 ? newest.id : null;
}
