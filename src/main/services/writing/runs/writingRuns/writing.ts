/*
 * Keeps one generation on disk, in a folder named by its run id under a given root. The brief and
 * the prose are scored first, because the word count from that verdict goes into the prose file's
 * header and the whole verdict into the manifest. The prose file comes next, then the brief, then
 * the manifest, which names both. Without prose the run is still recorded, only with no prose file
 * and null in its place.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { BriefCastDepth } from '../../../../../shared/types/writing/brief';
import type {
  WritingRunCall,
  WritingRunManifest,
  WritingRunSite,
  WritingUnit,
  WritingVerdict,
} from '../../../../../shared/types/writing/writingRun';
import { writeWhole } from '../../../../files/writeWhole';
import type { ProseResult } from '../../../lanes/proseWriter';
import { writingVerdict } from '../writingVerdict';
import { slug, WRITING_RUN_BRIEF_FILE, WRITING_RUN_MANIFEST_FILE } from './folders';

export interface GenerationHeader {
  /**
   * Each becomes an HTML comment on a line of its own above the heading.
   */
  comments: string[];
  heading: string;
  writtenBy: 'a model' | 'a local model';
}

export const siteComment = ({ series, book, sectionTitle }: WritingRunSite): string =>
  `${series} / ${book} / target "${sectionTitle}"`;

/** A title with line breaks could hold the rule, and the rest of the header would then be read in as prose. */
const oneLine = (text: string): string => text.replace(/[\r\n]+/g, ' ');

/**
 * Blank lines part the blocks, and the rule stands between the header and the prose. Comments and
 * heading are put on one line each, while the prose goes in as it came.
 */
export function writeGenerationFile(path: string, header: GenerationHeader, prose: string): void {
  const parts = [
    header.comments.map((comment) => `<!-- ${oneLine(comment)} -->`).join('\n'),
    `# ${oneLine(header.heading)}`,
    `_Written by ${header.writtenBy}. A PROPOSAL, not canon. Nothing here has been ingested._`,
    `---\n${prose}\n`,
  ];
  writeWhole(path, parts.join('\n\n'));
}

/** A run's last file: a folder without it is one whose run was cut short. */
export const writeManifest = (dir: string, manifest: WritingRunManifest): void =>
  writeWhole(join(dir, WRITING_RUN_MANIFEST_FILE), JSON.stringify(manifest, null, 2));

export interface WritingRunInput {
  root: string;
  runId: string;
  instruction: string;
  site: WritingRunSite;
  depth: BriefCastDepth;
  unit: WritingUnit;
  brief: string;
  targetWords: number;
  /** Both are null where the model's window wasn't read. */
  numCtx: number | null;
  /**
   * Null is printed as 'not-checked' in the header and leaves fitsOnPaper null in the manifest;
   * with a number, fitsOnPaper is true.
   */
  floor: number | null;
  numPredict: number;
  temperature: number;
  systemChars: number;
  result: ProseResult;
}

/**
 * The word count is taken from the verdict, so that header and manifest can't disagree. A null
 * window is put into words here, whereas the manifest keeps the null.
 */
function headerOf(input: WritingRunInput, { wordsWritten }: WritingVerdict): GenerationHeader {
  const { runId, site, depth, unit, temperature, numCtx, numPredict, floor, targetWords } = input;
  const { model, promptChars, durationMs, usage } = input.result;
  return {
    comments: [
      `57-04 writing run ${runId}`,
      siteComment(site),
      `depth=${depth} unit=${unit}`,
      `model=${model} temperature=${temperature} num_ctx=${numCtx ?? 'not-readable'} num_predict=${numPredict}`,
      `floor(est)=${floor ?? 'not-checked'} promptChars=${promptChars} ms=${durationMs}`,
      `in=${usage.inputTokens} out=${usage.outputTokens} words=${wordsWritten} of ${targetWords}`,
    ],
    heading: `${site.book} — ${unit} (${depth})`,
    writtenBy: 'a model',
  };
}

/**
 * Sizes of brief and instruction are string lengths, not tokens. A token count of 0 is stored as
 * null, though the header prints it as 0.
 */
const callOf = (input: WritingRunInput, file: string | null, verdict: WritingVerdict): WritingRunCall => ({
  depth: input.depth,
  unit: input.unit,
  rep: 1,
  probe: false,
  briefChars: input.brief.length,
  systemChars: input.systemChars,
  instructionChars: input.instruction.length,
  floor: input.floor,
  fitsOnPaper: input.floor === null ? null : true,
  numCtx: input.numCtx,
  numPredict: input.numPredict,
  promptChars: input.result.promptChars,
  promptEvalCount: input.result.usage.inputTokens || null,
  evalCount: input.result.usage.outputTokens || null,
  truncation: 'clear',
  outputTruncated: input.result.outputTruncated,
  durationMs: input.result.durationMs,
  charsPerToken: null,
  error: input.result.error,
  file,
  verdict,
});

/** The folder of a run from the window: one generation, and the brief as it was sent. */
export function writeWritingRun(input: WritingRunInput) {
  const { root, runId, site, instruction, brief, targetWords, temperature, numCtx } = input;
  const { text: prose, model, outputTruncated, durationMs } = input.result;
  const dir = join(root, runId);
  // Makes the root too if need be, and accepts a folder that is already there: a run id used twice
  // writes into the same one.
  mkdirSync(dir, { recursive: true });
  const verdict = writingVerdict({ brief, prose, targetWords, outputTruncated });
  let file: string | null = null;
  // Only null means no prose. An empty string still gets its file, with a header and nothing under
  // the rule.
  if (prose !== null) {
    file = `01-${input.depth}-${input.unit}-${slug(site.book)}.md`;
    writeGenerationFile(join(dir, file), headerOf(input, verdict), prose);
  }
  writeWhole(join(dir, WRITING_RUN_BRIEF_FILE), brief);
  writeManifest(dir, {
    runId,
    model,
    temperature,
    numCtx,
    tree: root,
    site,
    instruction,
    briefFile: WRITING_RUN_BRIEF_FILE,
    wallMs: durationMs,
    calls: [callOf(input, file, verdict)],
  });
  // The manifest's calls hold a single entry, so index 0 is this generation.
  return { runId, dir, callIndex: 0, file, verdict };
}
