/*
 * Checks wiring that the driven round trip doesn't show, mostly by searching the source text of
 * modules for calls that must, or must not, be there. `checkProfile` is the exception: it runs
 * `applicationName` under chosen environment variables. The searches match spelling, so renaming a
 * function or moving it to another module can fail a check although the behaviour is the same.
 */
import { applicationName } from '../../../applicationName';
import { withVariables } from '../../kit/gateEnvNeutral';
import { pairs, type Recorder } from '../../kit/selfCheck';
import { findModule } from '../../kit/sourceText';
import type { Verdict } from '../../kit/verdicts';

/**
 * Cuts the module at each `handle(` and takes the piece that begins with the quoted channel, which
 * runs on to the next `handle(`. The closing quote keeps a longer channel name with the same
 * beginning from matching.
 */
const handlerOf = (channel: string): string =>
  findModule('ipc-handlers')
    .text.split(/\bhandle\(/)
    .find((handler) => handler.startsWith(`'${channel}'`)) ?? '';

const allTrue = (facts: Record<string, boolean>): Verdict => [Object.values(facts).every(Boolean), pairs(facts)];

export function checkReadingDoor({ ok }: Recorder): void {
  const handler = handlerOf('ingestion:runFunnel');
  const reading = findModule('readingTask').text;
  // The last two facts are about absence and would hold for a handler that wasn't found; the first
  // one can't, so a missing handler still fails the check.
  ok(
    "14. ★★ the DOOR resolves a generation, declares an AI hand THROUGH 27-02's rule, and writes no temp file to do it",
    ...allTrue({
      resolvesGeneration: /resolveGenerationForIngest\([\s\S]*readGeneratedProse\(/.test(handler),
      declaresAiHand: /function readGeneratedProse\([\s\S]*hand: 'ai'/.test(reading),
      callsTheRule: reading.includes('dispositionForHand(hand'),
      spellsNoDisposition: !(handler + reading).includes("'proposal'"),
      writesNoFile: !/\b(?:writeFile|writeWhole|mkdtemp|mkdir)\w*\(/.test(handler + reading),
    }),
  );
}

export async function checkProfile({ ok }: Recorder): Promise<void> {
  // All three are cleared before one is set, so a variable left in the shell can't decide the
  // answer.
  const unset = { KELMO_WRITING_RUN: undefined, KELMO_WRITING_RUN_OUT: undefined, KELMO_WRITING_RUNS: undefined };
  const profileWith = (variables: Record<string, string>) => withVariables({ ...unset, ...variables }, applicationName);
  ok(
    "15. ★★ EVERY writing-run flag that reads the author's tree lands in the REAL profile",
    ...allTrue({
      run: (await profileWith({ KELMO_WRITING_RUN: '1' })) === 'taleweft',
      out: (await profileWith({ KELMO_WRITING_RUN_OUT: 'elsewhere' })) === 'taleweft',
      hermeticStaysApart: (await profileWith({ KELMO_WRITING_RUNS: '1' })) === (await profileWith({})),
    }),
  );
}

export function checkChapterDoor({ ok }: Recorder): void {
  // Takes the text after the function's opening, up to the end of the module. If the function
  // isn't found, `door` is empty and the three searches in it fail.
  const [, door = ''] = findModule('writingRunIngest').text.split('function makeChapterFromGeneration(');
  ok(
    "21. ★★ the promotion door reuses the read-in's resolver, intake's hash and the ONE span writer",
    ...allTrue({
      handlerFound: handlerOf('writing:makeChapterFromGeneration').includes('makeChapterFromGeneration('),
      resolver: door.includes('resolveGenerationForIngest('),
      intakeHash: door.includes('prepareSourceContent('),
      spanWriter: door.includes('makeChapterFromDocument('),
    }),
  );
}
