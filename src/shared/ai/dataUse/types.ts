export type DataUseVerdict = 'not-trained' | 'trained' | 'depends' | 'unknown';

export interface CompanyPage {
  label: string;
  url: string;
}

/** `quote` holds the page's exact words, never a summary. */
export interface DataUseSource extends CompanyPage {
  quote: string;
}

export interface DataUseExtra {
  explain: string;
  sources: DataUseSource[];
  /** Where the company says it, when we have no quotation. */
  pages?: CompanyPage[];
}

export interface DataUseCase extends DataUseExtra {
  account: string;
  verdict: DataUseVerdict;
}

export interface ProviderDataUse {
  title: string;
  /** One line; what stands before its first colon names the provider. */
  short: string;
  verdict: DataUseVerdict;
  cases: DataUseCase[];
}

export interface OwnAiAppDataUse extends DataUseExtra {
  app: string;
  verdict: DataUseVerdict;
}
