import type { AiProvider, LocalRunDevice, ModelTierRole, ModelTiers } from '../../ai/constants';

export type { AiProvider, LocalRunDevice, ModelTiers };

/** All that the page ever learns of a provider's key. */
export interface KeyStatus {
  provider: AiProvider;
  label: string;
  source: 'stored' | 'environment' | 'none';
  hasStoredKey: boolean;
  hasEnvKey: boolean;
  maskedKey: string | null;
  envVars: string[];
  /** The address that the local server is asked at; null for a provider with a key. */
  host: string | null;
}

/** A model as its provider lists it. Anthropic tells when it was made, Gemini what it can do. */
export interface ListedModel {
  id: string;
  created?: string;
  methods?: string[];
}

export interface KeyTestResult {
  ok: boolean;
  detail: string;
  /** The models that can read, sorted. Like `listed`, absent when there are none. */
  models?: string[];
  listed?: ListedModel[];
}

/** A provider can read when it has `accessReady` and `hasModels`: the local one never has a key. */
export interface IngestProviderDescription {
  provider: AiProvider;
  label: string;
  hasKey: boolean;
  accessReady: boolean;
  hasModels: boolean;
}

/** A provider that the author picked for one run. */
export interface RunProviderRequest {
  provider: AiProvider;
  tiers?: ModelTiers;
}

export interface IngestProviderResolution {
  /** The provider that a run would use now: the default whenever a choice is refused. */
  provider: AiProvider;
  storedChoice: AiProvider | null;
  forcedByEnv: AiProvider | null;
  /** Somebody has chosen, even if it is something that can't run. */
  chosen: boolean;
  chosenForRun: Required<RunProviderRequest> | null;
  /** There is a choice, and it isn't honoured. */
  overridden: boolean;
  reason: string | null;
  refusedChoice: { provider: AiProvider | null; source: 'run' | 'env' | 'stored' } | null;
  fallbackUsable: boolean;
}

/** The choice of the reading provider as Settings shows it. */
export interface IngestChoice
  extends Pick<IngestProviderResolution, 'storedChoice' | 'overridden' | 'reason' | 'forcedByEnv' | 'chosen'> {
  selected: AiProvider;
  /** Why a run would be refused now. */
  refusal: string | null;
}

export interface IngestProviderSettings extends IngestChoice {
  usable: AiProvider[];
  providers: IngestProviderDescription[];
}

export interface LocalRunSetting {
  device: LocalRunDevice;
  forcedByEnv: boolean;
}

export interface CoTenancySetting {
  allowed: boolean;
  forcedByEnv: boolean;
}

/** Whether the provider still offers the model chosen for one job. */
export interface ModelLink {
  role: ModelTierRole;
  job: string;
  model: string;
  status: 'listed' | 'gone' | 'not-batch';
  /** Only for a model that can't be used any more. */
  successor: string | null;
  /** Only for a model that is still listed. */
  newer: string | null;
}

export interface ModelLinkReport {
  provider: AiProvider;
  tiers: ModelLink[];
  /** Null when all three are listed. */
  message: string | null;
}

/** A check where models are chosen, a suggestion where none are, and neither when the list can't be read. */
export interface ModelsCheck {
  readable: boolean;
  check: ModelLinkReport | null;
  suggestion: Partial<ModelTiers> | null;
}

interface ProbeAttempt {
  ok: boolean;
  detail: string;
}

/** Two tiny Gemini batches tell an account that may run none from a request of ours that is refused. */
export interface BatchAccessProbe {
  minimal: ProbeAttempt;
  structured: ProbeAttempt;
  verdict: 'ok' | 'account' | 'our-request';
}

/** What a model is told of the book that it reads. */
export interface BookContext {
  title: string;
  logline: string;
}

export interface BookIdentity {
  book: BookContext;
  source: 'bible-title' | 'registry-name' | 'none';
  concern: 'placeholder' | 'differs-from-extracted' | 'no-identity' | null;
  note: string | null;
}

export interface SpendAmount {
  count: number;
  basis: 'exact' | 'atLeast' | 'atMost';
  noun?: string;
  nounPlural?: string;
}

/** What a run declares before it may be billed. */
export interface SpendWork {
  /** The work in the author's words. */
  lane: string;
  model?: string;
  /** Absent when the work can't be sized beforehand. */
  amount?: SpendAmount;
  note?: string;
}

export interface RunConsent {
  accepted: boolean;
}

/** The three questions before a run, put by the window or answered for a run without one. */
export interface RunAsks {
  /** No answer: nobody has consented. */
  askOverride(resolution: IngestProviderResolution): Promise<RunConsent | undefined>;
  askSpend(question: string, work: SpendWork): Promise<boolean>;
  /** Undefined when no question was needed. `tiers` are the run's own models, where it has any. */
  askCoTenancy(provider: AiProvider, tiers?: ModelTiers): Promise<RunConsent | undefined>;
}

export interface RunAuthorisationInput {
  book?: BookContext;
  run?: RunProviderRequest;
  spend: SpendWork;
}

/** The engines of a run are built from this answer and from nothing else. */
export type RunAuthorisation =
  | { ok: true; resolution: IngestProviderResolution; provider: AiProvider; tiers: ModelTiers; consent?: RunConsent }
  | { ok: false; cancelled: true };

/** What takes one of these can't be called before the door has said yes. */
export type GrantedAuthorisation = Extract<RunAuthorisation, { ok: true }>;
