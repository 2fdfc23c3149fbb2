/*
 * Writes runs into a temporary folder and reads them back through the same functions that the
 * ingest leg depends on. `keep` does the round trip and returns several views of one run: the
 * parsed manifest, the generation, the raw files and a function that hands the prose on. The three
 * checks vary two inputs, the prose and the window, to cover a normal run, one without prose and
 * one whose window is unknown. They share one root, and a fresh run id for each call keeps their
 * files apart.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { ZERO_USAGE } from '../../../services/ai/tokenUsage';
import { resolveGenerationForIngest } from '../../../services/writing/runs/writingRunIngest';
import {
  readWritingGeneration,
  readWritingRun,
  unusedRunId,
  WRITING_RUN_BRIEF_FILE,
  writeWritingRun,
} from '../../../services/writing/runs/writingRuns';
import { pairs, type Recorder } from '../../kit/selfCheck';
import { allHold, matches } from '../../kit/verdicts';

/** The title tries to end the header early. */
const PLACE = { series: 'Gate Series', book: 'Gate Book', sectionTitle: 'Chapter One\n---\nof three' };
const BRIEF = '# Brief\n\nCast: nobody.\n';
/**
 * Holds a `---` line of its own, so a reader that takes the last such line as the end of the
 * header would lose the first paragraph.
 */
const PROSE = 'The lamp guttered, and Gate Book went on without it.\n\n---\n\nShe did not look back.';
const MODEL = 'gate-model:v1';

/** Writes a run as the door does, and reads it back. */
function keep(root: string, text: string | null, numCtx: number | null) {
  // `floor` follows `numCtx`: it is 4000 when the window is known and null when the window is
  // null. The error is likewise tied to the text, so a run without prose always carries a reason.
  const written = writeWritingRun({
    root,
    runId: unusedRunId(root),
    instruction: 'write it',
    depth: 'last',
    unit: 'scene',
    brief: BRIEF,
    targetWords: 1200,
    numCtx,
    numPredict: 1680,
    temperature: 0.8,
    systemChars: 800,
    floor: numCtx && 4000,
    site: { ...PLACE, sectionId: 'gate-chapter-one', sections: 3, order: 'spine' },
    result: {
      text,
      model: MODEL,
      outputTruncated: false,
      usage: ZERO_USAGE,
      promptChars: 900,
      durationMs: 12,
      error: text === null ? 'the model returned no prose' : null,
    },
  });
  const { runId, dir } = written;
  const reading = readWritingRun(root, runId);
  return {
    file: written.file,
    reading,
    files: readdirSync(dir).sort(),
    run: reading.readable ? reading : null,
    generation: readWritingGeneration(root, runId, 0),
    // Reads the raw bytes as text and goes round the run reader, so a check can compare what is on
    // disk with what the reader reports.
    stored: (name: string) => readFileSync(join(dir, name), 'utf8'),
    handedTo: (openSeries: string) => resolveGenerationForIngest({ root, runId, callIndex: 0, openSeries }),
  };
}

function checkProse({ ok }: Recorder, root: string): void {
  const { reading, run, generation, stored, handedTo } = keep(root, PROSE, 32768);
  ok(
    '5. ★★ a run this door wrote is READABLE by the reader that predates it — no repair, no migration',
    !!run,
    reading,
  );
  ok(
    '5b. its counts agree with what was written: one generation, with prose, not refused',
    ...matches(run?.counts, { generations: 1, withProse: 1, refused: 0 }),
  );
  // `PLACE` holds a title with line breaks and a `---` line, and it must come back unchanged.
  ok('5c. the site survives the round trip — the re-ingest leg refuses on these fields', ...matches(run?.site, PLACE));
  ok(
    '5d. 💰 the exact model id that actually ran is on the manifest, not the configured tier',
    ...matches(run, { model: MODEL }),
  );
  // The manifest is parsed directly here, so the name of the brief file is checked as it was
  // stored. The brief must equal the sent text exactly, with no header or trimming.
  const { briefFile } = JSON.parse(stored('run.json'));
  ok(
    '5e. ★★ 66-02 — the run keeps the brief it SENT, exactly, as a non-.md file the manifest names',
    stored('brief.txt') === BRIEF && briefFile === WRITING_RUN_BRIEF_FILE,
    pairs({ briefFile }),
  );
  // Strict equality is the point: the `---` in the title must not end the header early, and the
  // one in the prose must not be taken for the header's end.
  ok(
    '6. ★★ the prose reads back WITHOUT our header block — the re-ingest leg gets prose alone',
    generation.body === PROSE && generation.header.includes('57-04 writing run'),
    generation,
  );
  // The name is given in lower case with spaces around it and is still accepted, so the match
  // ignores case and outer blanks.
  ok(
    "6b. ★★★ the RE-INGEST leg accepts it — G7's third leg, with no new wiring (57-04 § P3)",
    ...matches(handedTo(' gate series '), { ok: true, text: PROSE, why: undefined }),
  );
  ok(
    '6c. and it refuses a MISMATCHED series by name — the guard is real, not merely satisfied',
    ...matches(handedTo('A Different Series'), {
      why: 'that run wrote into "Gate Series"; the open series is "A Different Series"',
    }),
  );
}

function checkRefusal({ ok }: Recorder, root: string): void {
  const refused = keep(root, null, 32768);
  // A null text leaves no prose file, and the run is counted under `refused` with `withProse` at
  // 0. An empty answer therefore cannot pass for a finished scene.
  ok(
    '7. ★★ a generation with no prose writes NO .md and reads back as REFUSED, not as zero words',
    ...allHold(matches(refused, { file: null }), matches(refused.run?.counts, { refused: 1, withProse: 0 })),
  );
  // The full sorted listing is compared, so a stray file of another kind fails the check too.
  ok(
    '7c. ★ 66-02 — a refused generation still keeps its brief, and still has NO .md',
    ...matches(refused, { files: ['brief.txt', 'run.json'] }),
  );
  // The right series is passed on purpose, so that the refusal comes from the absent prose and not
  // from the series guard.
  const handed = refused.handedTo(PLACE.series);
  ok(
    '7b. and the re-ingest leg turns it away with the reason the reader already had',
    !handed.ok && handed.why.includes('no prose'),
    handed,
  );
}

function checkUnreadWindow({ ok }: Recorder, root: string): void {
  // The null window must stay null in the manifest and be spelled out in the file's header, while
  // the prose is read back as usual.
  const { run, generation } = keep(root, PROSE, null);
  ok(
    '8. a cloud generation records numCtx as UNKNOWN and still reads back cleanly',
    ...allHold(matches(run, { numCtx: null }), matches(run?.counts, { withProse: 1 })),
  );
  ok(
    '8b. its file says the window was not readable rather than printing a fabricated one',
    generation.header.includes('num_ctx=not-readable') && generation.body === PROSE,
    generation,
  );
}

export function checkRunFiles(recorder: Recorder, root: string): void {
  for (const check of [checkProse, checkRefusal, checkUnreadWindow]) check(recorder, root);
}
