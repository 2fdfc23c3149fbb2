/*
 * Takes one snapshot of the environment for an anchoring pass, then derives from it the banner to
 * print and, where needed, a reason not to start. bannerLines and objectionTo both work from the
 * object that readSettings returns, so what is announced and what is judged are the same values.
 * An empty model stands for the preflight, which prints no sampling line and can't be objected to
 * for its tag.
 */
import { DEFAULT_LOOKBACK } from '../../../services/disclosure/proseAnchors';
import { when } from '../../kit/realSeries';
import { armFrom, isFloatingTag, readerFrom, targetLines } from '../passFrame';

export const WRITE_VARIABLE = 'KELMO_ANCHOR_PROSE_WRITE';

export type Settings = ReturnType<typeof readSettings>;

export function readSettings(dbPath: string) {
  const { env } = process;
  // Kept as text beside its number so that an objection can quote what was typed. Unset or empty
  // text gives undefined, while "0" is a non-empty string and so becomes a real 0.
  const temperatureText = env.KELMO_ANCHOR_PROSE_TEMPERATURE;
  return {
    dbPath,
    write: env[WRITE_VARIABLE] === '1',
    /** Empty for the preflight. */
    model: env.KELMO_ANCHOR_PROSE_MODEL ?? '',
    host: env.KELMO_ANCHOR_PROSE_HOST || undefined,
    arm: armFrom(env.KELMO_ANCHOR_PROSE_ARM),
    reader: readerFrom(env.KELMO_ANCHOR_PROSE_READER),
    lookback: Number(env.KELMO_ANCHOR_PROSE_LOOKBACK ?? DEFAULT_LOOKBACK),
    temperatureText,
    temperature: temperatureText ? Number(temperatureText) : undefined,
    counterfactual: env.KELMO_ANCHOR_COUNTERFACTUAL === '1',
    files: {
      refusals: env.KELMO_ANCHOR_REFUSALS,
      counterfactuals: env.KELMO_ANCHOR_COUNTERFACTUALS,
      progress: env.KELMO_ANCHOR_PROGRESS,
      runRecord: env.KELMO_ANCHOR_RUN_RECORD,
    },
  };
}

export function bannerLines(settings: Settings): string[] {
  const { model, arm, reader, lookback, temperature } = settings;
  // Compared with undefined and not by truthiness, because 0 is a valid temperature and must not
  // be announced as the default.
  const sampling =
    temperature === undefined
      ? 'daemon default (unrecorded) — no temperature is sent, as in runs 1–7'
      : `temperature ${temperature}   ← 39-09, and it is on the record with the run`;
  // The citation's own window is asked too, hence the added one: a lookback of 3 prints at most 4
  // asks.
  return [
    'ANCHOR PASS',
    ...targetLines(settings),
    `  model    : ${model || '$0 — NO MODEL (deterministic quotes only; this is the preflight)'}`,
    ...when(
      model,
      `  arm      : ${arm}${arm === 'control' ? "   ← 39-04: run 1's wording, FROZEN" : '   ← 39-04: delete-the-echo'}`,
      `  reader   : ${reader}   ← R4, and it varies ONE clause, on the 'recognized' ask only`,
      `  lookback : ${lookback} window(s) back from the citation ⇒ at most ${lookback + 1} asks per value`,
      `  sampling : ${sampling}`,
    ),
  ];
}

/** Why a run can't be made with these settings, and what to do instead. */
export function objectionTo({ model, temperature, temperatureText }: Settings): [string, ...string[]] | null {
  if (model && isFloatingTag(model)) {
    return [
      `"${model}" is a FLOATING tag and cannot be recorded as a model identity.`,
      '   `latest` (and a bare name, which resolves to it) means something different next month,',
      '   so a row stamped with it can never say what produced it. Pass a pinned tag instead —',
      '   `ollama list` shows what is installed, e.g. --model qwen2.5:7b. Nothing was run; $0 spent.',
    ];
  }
  // Both ends of the range are allowed. Text such as "warm" became NaN, which fails both
  // comparisons and so reaches the objection below.
  if (temperature === undefined || (temperature >= 0 && temperature <= 2)) return null;
  return [
    `"${temperatureText}" is not a usable sampling temperature.`,
    '   Pass a number between 0 and 2 — `--temperature 0` is greedy decoding, which is the',
    '   setting this seam has never used. Omit the flag entirely to sample at the daemon',
    '   default, exactly as runs 1–7 did. Nothing was run; $0 spent.',
  ];
}
