import type Anthropic from '@anthropic-ai/sdk';
import type { InferenceDossier } from '../../../../shared/types/ingestion/inference';
import { BATCH_CUSTOM_ID_RE } from '../../../services/ai/batchRun';
import { batchCustomId, ClaudeInferenceEngine } from '../../../services/lanes/inference';
import { establishGateModelTiers } from '../../kit/gateEnvNeutral';
import { pairs, type Recorder } from '../../kit/selfCheck';
import { CASE_BOOK } from './inferenceFixture';

/** Only the last would do as the key of a request. */
const NAMES = [
  'Ambrose Thorne',
  "Pell (the landlady's son)",
  'The Twins (Ada/Ida)',
  'Dr. J. Marsh',
  'Zoë Ångström',
  'Wick',
];

const isLegal = (id: string): boolean => BATCH_CUSTOM_ID_RE.test(id);

/** Answers a batch at once and backwards, each request with its own key. */
function reversingClient(sent: string[]): Anthropic {
  const batch = { id: 'batch_fake', processing_status: 'ended' };
  const entryFor = (custom_id: string, place: number) => {
    const field = { field: 'coreMotivation', value: `answer-for-${custom_id}`, confidence: 'medium' };
    const input = { fields: [{ ...field, reasoning: `reasoning ${place}`, passage_indices: [0] }] };
    const message = { stop_reason: 'tool_use', content: [{ type: 'tool_use', input }] };
    return { custom_id, result: { type: 'succeeded', message } };
  };
  const batches = {
    async create({ requests }: Anthropic.Messages.BatchCreateParams) {
      sent.push(...requests.map(({ custom_id }) => custom_id));
      return batch;
    },
    retrieve: async () => batch,
    results: async () => sent.toReversed().map(entryFor),
  };
  // A model that nobody knows gets a trial request before its first batch.
  const create = async () => ({ usage: {} });
  return { messages: { batches, create } } as unknown as Anthropic;
}

function engineOver(client: Anthropic): ClaudeInferenceEngine {
  const restore = establishGateModelTiers('anthropic');
  try {
    return new ClaudeInferenceEngine(client);
  } finally {
    restore();
  }
}

export async function checkBatchKeys({ ok }: Recorder, dossier: InferenceDossier): Promise<void> {
  const minted = NAMES.map((_, index) => batchCustomId(index));
  const namesInvalidAsIds = NAMES.filter((name) => !isLegal(name)).length;
  ok(
    '15. ★ BATCH custom_id: every minted id is API-legal and DISTINCT, for names that would 400 as themselves (5 of these 6 do)',
    minted.every(isLegal) && new Set(minted).size === NAMES.length && namesInvalidAsIds === 5,
    pairs({ minted, namesInvalidAsIds }),
  );

  const sent: string[] = [];
  const dossiers = NAMES.map((subjectRef) => ({ ...dossier, subjectRef }));
  const proposals = await engineOver(reversingClient(sent)).infer(dossiers, CASE_BOOK);
  const legal = sent.length === NAMES.length && sent.every(isLegal);
  const noNameLeaked = !sent.some((id) => NAMES.includes(id));
  const rejoined = proposals.every(
    ({ subjectRef, fields }) => fields[0]?.value === `answer-for-${batchCustomId(NAMES.indexOf(subjectRef))}`,
  );
  ok(
    '16. ★★ THE LIVE ENGINE: every custom_id it sends is API-legal (no prose name leaks), and REVERSED results still re-join by custom_id — never by position',
    legal && noNameLeaked && proposals.length === NAMES.length && rejoined,
    pairs({ sent, legal, noNameLeaked, n: proposals.length, rejoined }),
  );
}
