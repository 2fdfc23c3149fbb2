/*
 * Judges the program by its source text and runs none of it. `checkFactory` reads the registry of
 * prose writers, and `checkDoor` reads the generation function and compares the positions of
 * certain calls to prove their order. The patterns depend on spelling and layout, so renaming a
 * function or reshaping a statement can turn a check red while behaviour stays the same. A
 * position of -1 means that the text was not found, and several checks guard against it.
 */
import { AI_PROVIDERS } from '../../../../shared/ai/constants';
import { pairs, type Recorder } from '../../kit/selfCheck';
import { findModule, listSourceFiles, readSource } from '../../kit/sourceText';

export function checkFactory({ ok }: Recorder): void {
  const { text: registry, files } = findModule('ingestEngines');
  // Takes the declaration up to its first semicolon. If it is not found, the empty string lacks
  // every provider and check 1 fails, so a renamed factory cannot pass unnoticed.
  const factory = /export const proseWriterFor\b[^;]*;/.exec(registry)?.[0] ?? '';
  const missing = AI_PROVIDERS.filter((provider) => !factory.includes(`${provider}: () => new `));
  ok(
    `1. the prose seam handles every provider in AI_PROVIDERS (${AI_PROVIDERS.length - missing.length} of ${AI_PROVIDERS.length})`,
    missing.length === 0,
    `missing: ${missing.join(', ')}`,
  );
  ok(
    '1b. its default branch REFUSES rather than returning an engine — no silent Anthropic inheritance',
    factory.includes("engineOf<ProseWriter>('prose', provider") &&
      /const engineOf\b[^;]*: unreachable\(provider, lane\);/.test(registry),
  );
  // The registry's own files are skipped, since they are the one place where these constructors
  // may be called.
  const builders = listSourceFiles().filter(
    (file) => !files.includes(file) && /\bnew\s+(?:Claude|Gemini|Ollama)ProseWriter\s*\(/.test(readSource(file)),
  );
  ok(
    '2. ★★ no file outside the registry constructs a prose writer — the policy cannot be bypassed',
    builders.length === 0,
    builders.join(', '),
  );
}

export function checkDoor({ ok }: Recorder): void {
  const handlers = findModule('ipc-handlers/writingRuns').text;
  // Keeps what follows the opening of `generateScene`, so calls written above it do not count.
  // With no such function `door` is empty and the positions below are -1.
  const [, door = ''] = findModule('generateScene').text.split('export async function generateScene(');
  // Gives the first occurrence in the text, which stands for order of execution only while the
  // door reads from top to bottom.
  const placeOf = (call: string): number => door.indexOf(`${call}(`);
  const [fit, auth, send] = [placeOf('writingFit'), placeOf('authoriseRun'), placeOf('proseWriterFor')];
  const declined = door.indexOf('if (!authorisation.ok) return');
  const unfit = door.search(/if \(fit && !fit\.fits\) return/);
  // The prompt module is searched along with the door because the brief passes through both, and a
  // cut in either would shorten it.
  const cutsText = /\.(?:slice|substring)\(|beginningOf\(/.test(door + findModule('writingLane/prompt').text);
  const callsLaneWindow = /const numCtx = [^;]*laneWindow\(/.test(door);
  const sendsRawCeiling = /numCtx: (?:fit\.)?window\b/.test(door);
  // The pattern refuses to cross another `handle(`, so the call to `generateScene` has to belong
  // to this very handler and not to a later one.
  ok(
    '4. the generation door exists and is one handler',
    /handle\('writing:generate'(?:(?!handle\()[\s\S])*\.generateScene\(/.test(handlers) && send >= 0,
  );
  // The test on `fit` is needed because a missing call gives -1, which would count as coming
  // first.
  ok(
    '4b. ★★ the fit check precedes the money question, which precedes the model call',
    fit >= 0 && fit < auth && auth < send,
    `fit@${fit} auth@${auth} send@${send}`,
  );
  ok(
    '4c. ★★ it uses the SHARED prelude, not the Anthropic-only one — this lane serves every provider',
    auth >= 0 && !door.includes('authoriseSingleVendorLane'),
  );
  // If the guard is missing, `declined` is -1 and cannot exceed `auth`, so the check fails. The
  // return must stand between the authorisation and the writing of the run.
  ok(
    '4d. ★★ a decline returns a refusal and never writes a run — `writeWritingRun` is below the guard',
    auth < declined && declined < placeOf('writeWritingRun'),
  );
  ok(
    "4e. ★★ the window sent is sized from the DEMAND via `laneWindow`, never the model's ceiling",
    callsLaneWindow && !sendsRawCeiling,
    pairs({ callsLaneWindow, sendsRawCeiling }),
  );
  ok(
    '4e. it hands the AUTHORISED tiers to the seam, never re-reading the registry after the sheet',
    door.includes('proseWriterFor(authorisation.provider, authorisation.tiers'),
  );
  ok(
    '4f. 🔴 the brief reaches the prompt whole — never sliced, never summarised (57-03 CP-2)',
    door.includes('writingPrompt({ brief: brief.text,') && !cutsText,
  );
  ok(
    '4g. 🔴 and the prompt reaches the writer whole — `writingLane` REFUSES, it does not trim',
    door.includes('.write({ ...prompt,') && !cutsText,
  );
  // The return has to lie between the fit check and the authorisation. Below that point, a brief
  // that is too long would already have raised the question of cost.
  ok(
    '4h. ★★ a brief that does not fit RETURNS — it never falls through to the money question',
    fit < unfit && unfit < auth,
  );
}
