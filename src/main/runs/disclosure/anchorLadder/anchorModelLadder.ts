/*
 * Prices candidate models against one anchor ask. The ask is rendered and measured into a context
 * demand, and from that come a floor in tokens and, for each installed model, a window, a cache
 * size, a footprint and a verdict for each memory budget. Candidates that are not installed get a
 * row of nulls instead of a guess. The result carries the caller's description of the ask along
 * with the rows, so a report can be printed from it alone.
 */
import type { ContextDemand, ModelContextProbe, ModelGeometry } from '../../../../shared/types/ai/localModels';
import {
  coTenancyWarning,
  estimateFootprint,
  estimateKvCacheBytes,
  laneWindow,
  listModelSizes,
  nextStandardWindow,
  probeModelContext,
  probeResidentModels,
  requiredContext,
  VRAM_8GB_BYTES,
} from '../../../services/ai/ollama/ollamaContext';
import {
  ANCHOR_TOOL,
  type AnchorAsk,
  instructionsFor,
  MAX_TOKENS,
  renderAsk,
} from '../../../services/lanes/anchorResolver';
import { demandOf } from '../../../services/lanes/localPass';
import { when } from '../../kit/realSeries';
import { isFloatingTag } from '../passFrame';

/** Estimates what graphics memory each local model needs for one anchor ask. It loads none of them and chooses none. */

interface VramBudget {
  label: string;
  bytes: number;
}
/**
 * At least one budget is required by the type, because the report takes the first one as the card
 * it judges by.
 */
type Budgets = readonly [VramBudget, ...VramBudget[]];

const DEFAULT_VRAM_BUDGETS: Budgets = [
  { label: '12 GB (3080 Ti)', bytes: 12 * 1024 ** 3 },
  { label: '8 GB (Mint 3070)', bytes: VRAM_8GB_BYTES },
];
/**
 * A footprint above this share of a budget still fits but is marked tight. For 12 GB the line is
 * at 10.2 GB: 10 GB fits, 11 GB is tight and 12.5 GB spills.
 */
const TIGHT_FRACTION = 0.85;

type Fit = 'fits' | 'tight' | 'spills' | 'unknown';

export interface LadderRow {
  model: string;
  pulled: boolean;
  floatingTag: boolean;
  weightsBytes: number | null;
  /**
   * Empty both for a model that is not pulled and for one whose daemon declared nothing; the
   * pulled flag tells the two apart.
   */
  capabilities: string[];
  canComplete: boolean;
  geometry: ModelGeometry | null;
  /**
   * Null when the model is not pulled or its manifest states no context length.
   */
  trainedContext: number | null;
  /** The window that it would be run with. */
  numCtx: number | null;
  kvBytes: number | null;
  footprint: ReturnType<typeof estimateFootprint> | null;
  /** One for each budget. */
  fits: Fit[];
  note: string | null;
}

/**
 * Only the candidates, the demand, the budgets and the host take part in the pricing. The window's
 * size and label and the length of the ask are passed through to the result for the report.
 */
interface LadderInput {
  candidates: string[];
  demand: ContextDemand;
  windowChars: number;
  windowLabel: string;
  askChars: number;
  budgets?: Budgets;
  host?: string;
}

export type Ladder = Awaited<ReturnType<typeof priceAnchorModelLadder>>;

/** Of the ask about a revelation, which is the longer one by the reader's sentence. */
export function anchorContextDemand(ask: Omit<AnchorAsk, 'eventKind'>): { askChars: number; demand: ContextDemand } {
  const user = renderAsk({ ...ask, eventKind: 'recognized' });
  const demand = demandOf({ system: instructionsFor(ask.arm), user, tool: ANCHOR_TOOL, maxTokens: MAX_TOKENS });
  // The length covers the user text alone, while the demand also counts the instructions, the tool
  // schema and the tokens reserved for the answer.
  return { askChars: user.length, demand };
}

/**
 * Both limits are exclusive: a total equal to the budget is tight, not spilled. An unknown total
 * is settled first, since null would compare as zero and pass for a fit.
 */
function fitOf(totalBytes: number | null, budgetBytes: number): Fit {
  if (totalBytes === null) return 'unknown';
  if (totalBytes > budgetBytes) return 'spills';
  return totalBytes > budgetBytes * TIGHT_FRACTION ? 'tight' : 'fits';
}

/**
 * Keeps one verdict for each budget although nothing is known, so the row has as many columns as
 * the others.
 */
const notPulled = (model: string, budgets: Budgets): LadderRow => ({
  model,
  pulled: false,
  floatingTag: isFloatingTag(model),
  weightsBytes: null,
  capabilities: [],
  canComplete: false,
  geometry: null,
  trainedContext: null,
  numCtx: null,
  kvBytes: null,
  footprint: null,
  fits: budgets.map(() => 'unknown'),
  note: `not pulled — \`ollama pull ${model}\` and run this again`,
});

/**
 * The steps depend on each other: the demand and the trained context settle the window, the window
 * and the geometry settle the cache, and the cache and the weights settle the footprint.
 */
function priceModel(
  probe: ModelContextProbe,
  weightsBytes: number,
  demand: ContextDemand,
  budgets: Budgets,
): LadderRow {
  const { model, capabilities, geometry, trainedContext } = probe;
  const { numCtx, floor, sufficient } = laneWindow(demand, trainedContext);
  const kvBytes = estimateKvCacheBytes(geometry, numCtx);
  const footprint = estimateFootprint({ weightsBytes, kvBytes });
  // An empty list counts as capable, because silence is no denial. A note in the row says that
  // this was assumed.
  const canComplete = capabilities.length === 0 || capabilities.includes('completion');
  const floatingTag = isFloatingTag(model);
  // The remarks are independent, so one model can collect several. They are joined into one
  // string, and a row without remarks gets null rather than an empty string.
  const notes = [
    ...(probe.error ? [probe.error] : []),
    ...when(
      !canComplete,
      `🔴 NOT A COMPLETION MODEL — declares [${capabilities.join(', ')}]; it cannot answer this ask`,
    ),
    ...when(capabilities.length === 0, 'the daemon declared no capabilities — assumed capable, not verified'),
    ...when(trainedContext === null, 'the manifest states no context length'),
    ...when(
      !sufficient,
      `🔴 CANNOT HOLD THIS SEAM: ceiling ${numCtx.toLocaleString()} < floor ${floor.toLocaleString()}`,
    ),
    ...when(kvBytes === null, 'KV geometry incomplete — no footprint may be claimed'),
    ...when(floatingTag, '🔴 FLOATING TAG — the anchor runner refuses it (39-03f)'),
  ];
  return {
    model,
    pulled: true,
    floatingTag,
    weightsBytes,
    capabilities,
    canComplete,
    geometry,
    trainedContext,
    numCtx,
    kvBytes,
    footprint,
    fits: budgets.map(({ bytes }) => fitOf(footprint.totalBytes, bytes)),
    note: notes.join(' · ') || null,
  };
}

export async function priceAnchorModelLadder({
  candidates,
  budgets = DEFAULT_VRAM_BUDGETS,
  host,
  ...ask
}: LadderInput) {
  const floorTokens = requiredContext(ask.demand);
  // The two questions do not depend on each other and are asked together.
  const [installed, resident] = await Promise.all([listModelSizes({ host }), probeResidentModels({ host })]);
  const rows: LadderRow[] = [];
  // Models are probed one after another, and the rows keep the order of the candidates. A name
  // must match an installed tag exactly; otherwise it counts as not pulled and is not probed.
  for (const model of candidates) {
    const weightsBytes = installed.sizes.get(model);
    rows.push(
      weightsBytes === undefined
        ? notPulled(model, budgets)
        : priceModel(await probeModelContext(model, { host }), weightsBytes, ask.demand, budgets),
    );
  }
  return {
    ...ask,
    floorTokens,
    standardWindow: nextStandardWindow(floorTokens),
    budgets,
    rows,
    resident,
    coTenancy: coTenancyWarning(resident),
    daemonError: installed.error,
  };
}
