import {
  AI_PROVIDER_LABELS,
  type AiProvider,
  DATA_USE_PLAIN_POINTER,
  PROVIDER_CHOICE_PLACE,
  providerBillsMoney,
} from '../../../../shared/ai/constants';
import type { SpendAmount, SpendWork } from '../../../../shared/types/ai/ai';

export const spendFor = (lane: string, extra: Omit<SpendWork, 'lane'> = {}): SpendWork => ({ lane, ...extra });

export function renderAmount({ count, basis, noun = 'item', nounPlural = `${noun}s` }: SpendAmount): string {
  const units = `${count} ${count === 1 ? noun : nounPlural}`;
  return {
    exact: `It will send ${units}.`,
    atLeast: `It will send at least ${units}. How much more depends on what the first pass finds worth reading closely, which cannot be known until it has answered.`,
    atMost: `It will send no more than ${units} — fewer if some turn out to have too little in your book to work with.`,
  }[basis];
}

export const unknownAmount = (): string =>
  'How much it will send is not known before the run — this lane is sized by how much manuscript and story bible you have, so it may be large.';

const CHOSEN_IN_SETTINGS = `This run will use the model already chosen in ${PROVIDER_CHOICE_PLACE}. To use a different one, cancel and change it there. If you can run a model on your own computer, Taleweft will use it: nothing is sent to a service and nothing is billed.`;
const CHOSEN_FOR_RUN =
  'This run will use the AI and the models that you chose for it just now, whatever Settings has saved.';

/** Null when nothing will be billed: the provider is free, or there is nothing to send. */
export function spendQuestion(
  provider: AiProvider,
  { lane, model, amount, note }: SpendWork,
  { isChosenForRun = false } = {},
): string | null {
  if (!providerBillsMoney(provider) || (amount && amount.count <= 0)) return null;
  const payer = AI_PROVIDER_LABELS[provider];
  return [
    `“${lane}” calls ${model ? `${model} (${payer})` : payer}, which is a paid service: this run will be billed to your account.`,
    amount ? renderAmount(amount) : unknownAmount(),
    ...(note ? [note] : []),
    isChosenForRun ? CHOSEN_FOR_RUN : CHOSEN_IN_SETTINGS,
    DATA_USE_PLAIN_POINTER,
  ].join('\n\n');
}

export const rescanSpendWork = (model: string | undefined, claimCount: number): SpendWork => ({
  lane: 'Re-scan the passages you flagged',
  model,
  amount: { count: claimCount, basis: 'exact', noun: 'passage from your book', nounPlural: 'passages from your book' },
  note: 'Nothing will be quoted in your story bible as a result — every answer waits for you to confirm a passage yourself.',
});

export const rescanSpendQuestion = (provider: AiProvider, model: string, claimCount: number): string | null =>
  spendQuestion(provider, rescanSpendWork(model, claimCount));
