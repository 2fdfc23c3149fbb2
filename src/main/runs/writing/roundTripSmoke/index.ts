/*
 * Writes a fixture run into a temporary folder and drives its first generation through ingestion,
 * recording numbered checks on the way. The text is resolved first, then read into a series with a
 * graph, and the document id that `checkProposals` answers is what the chapter checks start from.
 * The later steps work on the series the earlier ones filled, so their order matters. Network
 * requests are refused throughout, and the list of attempts must still be empty once the text has
 * been read in.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { resolveGenerationForIngest } from '../../../services/writing/runs/writingRunIngest';
import { readWritingGeneration } from '../../../services/writing/runs/writingRuns';
import { refuseNetwork, withSeriesAndGraph } from '../../ingestion/kit';
import { type Closing, stackOf } from '../../kit/closings';
import { pairs, type Recorder, selfCheck } from '../../kit/selfCheck';
import { withTemporaryFolder } from '../../kit/series';
import { matches } from '../../kit/verdicts';
import { writeFixtureRun } from '../runFolderFixture';
import { checkChapter } from './chapter';
import { GENERATION_PROSE, headerLeakedInto, RUN_ID, SITE } from './fixture';
import { checkProposals } from './proposals';
import { checkChapterDoor, checkProfile, checkReadingDoor } from './sourceChecks';

/** Answers the generation as it is handed over for reading. */
function checkHandOver({ ok }: Recorder, root: string) {
  const asked = { root, runId: RUN_ID, callIndex: 0, openSeries: SITE.series };
  // An accepted request comes back as 'ACCEPTED', which holds none of the phrases looked for
  // below, so a refusal that fails to come fails its check and is visible in the details.
  function refusalOf(change: Partial<typeof asked>): string {
    const answer = resolveGenerationForIngest({ ...asked, ...change });
    return answer.ok ? 'ACCEPTED' : answer.why;
  }
  const generation = resolveGenerationForIngest(asked);
  // Thrown and not recorded as a failed check, because the read-in that follows can't start
  // without this text.
  if (!generation.ok) throw new Error(`the fixture generation did not resolve: ${generation.why}`);

  const leaked = headerLeakedInto(generation.text);
  ok(
    "1. ★★ the seam hands over the BODY — none of the run's own header reaches the ingest",
    generation.text !== '' && leaked.length === 0,
    pairs({ leaked }),
  );
  // Compared with the reader's trimmed body and with the prose the fixture wrote: the first
  // comparison alone would still pass if both sides split the file wrongly in the same way.
  ok(
    "2. the resolved text is the reader's OWN split, not a second one spelled here",
    generation.text === readWritingGeneration(root, RUN_ID, 0).body.trim() && generation.text === GENERATION_PROSE,
  );
  const [mismatch, none] = [refusalOf({ openSeries: 'Another Series' }), refusalOf({ openSeries: '' })];
  ok(
    '3. ★★ a series mismatch refuses and NAMES BOTH — and "none open" is a different sentence',
    mismatch.includes(SITE.series) && mismatch.includes('Another Series') && none.includes('no series is open'),
    pairs({ mismatch, none }),
  );
  // The index counts from 0. Call 1 has no file and is marked as having no prose; call 2 names
  // `03-gone.md`, which the fixture lists in `run.json` but doesn't write.
  const [refused, vanished] = [refusalOf({ callIndex: 1 }), refusalOf({ callIndex: 2 })];
  ok(
    "4. a generation with no prose refuses IN THE READER'S OWN WORDS — never a generic failure",
    refused.includes('the model returned no prose') && vanished.includes('no longer on disk'),
    pairs({ refused, vanished }),
  );
  const [id, index] = [refusalOf({ runId: '../escape' }), refusalOf({ callIndex: 99 })];
  ok(
    '5. an unsafe run id and an out-of-range generation both refuse before touching the filesystem',
    id.includes('not a directory name') && index.includes('there is no #99'),
    pairs({ id, index }),
  );
  return generation;
}

async function checkRoundTrip(recorder: Recorder, root: string, requests: string[]): Promise<void> {
  const file = writeFixtureRun(root, RUN_ID, SITE, GENERATION_PROSE);
  const generation = checkHandOver(recorder, root);
  await withSeriesAndGraph(async (graph) => {
    const documentId = await checkProposals(recorder, graph, generation);
    // Comes after both read-ins, so a file they left beside the fixture's would show. Sorting
    // makes the listing comparable: the generation's file begins with a digit and so precedes
    // `run.json`.
    recorder.ok(
      '13. no network request, and the seam wrote NOTHING to disk — it resolves and refuses only',
      ...matches(
        { requests, folders: readdirSync(root), files: readdirSync(join(root, RUN_ID)).sort() },
        { requests: [], folders: [RUN_ID], files: [file, 'run.json'] },
      ),
    );
    checkReadingDoor(recorder);
    await checkProfile(recorder);
    checkChapter(recorder, documentId);
    checkChapterDoor(recorder);
  });
}

const closing: Closing = {
  passed: ({ passed }) => `\nROUND_TRIP — ${passed} passed, 0 failed\nROUND_TRIP_OK ${passed}`,
  failed: ({ passed, failed, labels }) =>
    `\nROUND_TRIP — ${passed} passed, ${failed} failed\n  failed: ${labels.join('\n          ')}`,
  escaped: { line: (failure) => `UNCAUGHT: ${stackOf(failure)}`, label: 'UNCAUGHT', onStderr: true },
};

export const runRoundTripSmoke = () =>
  selfCheck({ name: 'ROUND_TRIP', banner: '\nROUND_TRIP — the charter loop, driven (31-08)\n', closing }, (recorder) =>
    refuseNetwork('verify:round-trip', (requests) =>
      withTemporaryFolder((root) => checkRoundTrip(recorder, root, requests)),
    ),
  );
