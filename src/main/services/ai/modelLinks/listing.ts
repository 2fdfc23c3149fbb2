import type { AiProvider } from '../../../../shared/ai/constants';
import type { ListedModel } from '../../../../shared/types/ai/ai';
import { testApiKey } from '../connectionTest';

type Listing = ListedModel[] | null;
type Lister = (provider: AiProvider) => Listing | Promise<Listing>;

let listerForGates: Lister | null = null;

/** Lets a self-check list in the providers' place, until it passes null. */
export function setModelListerForGates(lister?: Lister | null): void {
  listerForGates = lister ?? null;
}

/** What the provider offers now; null when that can't be learnt, which is no reason to refuse a run. */
export async function listModelsForCheck(provider: AiProvider): Promise<Listing> {
  if (listerForGates) return listerForGates(provider);
  return (await testApiKey(provider)).listed ?? null;
}
