import { INGEST_PROVIDER_ENV_VAR, MODEL_TIERS_ENV_VAR } from '../../../../shared/ai/constants';
import type { IngestPreflight } from '../../../../shared/types/ingestion/preflight';
import { computeIngestPreflight, type PreflightInput } from '../../../services/ingestion/preflight';
import { withVariables } from '../../kit/gateEnvNeutral';

/** A book of like entries, a worthy chunk each. A tag makes it another text. */
export function hallowayLedger(entries: number, tag?: string): string {
  const mark = tag ? ` (${tag})` : '';
  const entry = (n: number): string =>
    `## Entry ${n}\n\nEliza walked the sea wall at dusk and counted the lamps${mark}. The keeper's daughter told her that the ${n}th lamp was never lit. The harbour kept its own accounts, and the ledger in the tower recorded them all.`;
  const sections = Array.from({ length: entries }, (_, index) => entry(index + 1));
  return `${[`# The Ledger of Halloway${mark}`, ...sections].join('\n\n')}\n`;
}

/** The price sheet for that provider and those three models, named with commas between them. */
export const sheetUnder = (provider: string, tiers: string, input: PreflightInput): Promise<IngestPreflight> =>
  withVariables({ [INGEST_PROVIDER_ENV_VAR]: provider, [MODEL_TIERS_ENV_VAR]: tiers }, () =>
    computeIngestPreflight(input),
  );
