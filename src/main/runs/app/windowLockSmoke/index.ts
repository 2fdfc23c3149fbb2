/*
 * Judges the built window in three ways and records a verdict for each check. `checkWindow` first
 * gathers the shipped files and the window's preferences into one `Build` for the static checks,
 * then walks the built page and a copy of it under a stricter policy, and last hands the same
 * `Build` to the mutations, which test the static checks themselves. Every verdict passes through
 * `record`, which both counts and prints it. The pages that it writes go into a temporary folder,
 * which `runWindowLockSmoke` makes beforehand and removes afterwards.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { messageOf } from '../../../../shared/common/unknownValues';
import { CHANNELS, methodPathOf } from '../../../../shared/types/ipc';
import { mainWindowPreferences } from '../../../mainWindow';
import { type Closing, stackOf } from '../../kit/closings';
import { type Recorder, selfCheck } from '../../kit/selfCheck';
import { builtBridgeScript, builtEntryPage, copyPageUnder, STRICT_92 } from '../builtPage';
import { isUnanswered, lastWebPreferences, type Walk, walkRenderer } from '../rendererWalk';
import { judgeMutations } from './mutations';
import { judgeBuild, readShipped, type Verdict } from './staticChecks';

/** Proves on the built application that its window can run the application's own code and no other. */

/** The groups of the contract's methods, and `on`. */
function bridgeMembers(): number {
  // The first part of a method's path is its group. A channel without a method path adds nothing,
  // because `?? []` lets `flatMap` drop it.
  const groups = Object.entries(CHANNELS).flatMap(([name, { options }]) => methodPathOf(name, options)?.[0] ?? []);
  // The set counts a group once however many methods it has: paths that begin with `a`, `a` and
  // `b` make 2, and `on` makes 3.
  return new Set([...groups, 'on']).size;
}

/**
 * Not all that is printed decides the result: the dialog's state and the number of other console
 * errors are only reported, while a single policy violation is enough to fail.
 */
function judgeWalk(walk: Walk): Verdict {
  const { bridge, preloadError, violations, styleApplied, dataImg, mediaNotRefused } = walk;
  // Shortened for the report to 120 characters and the first route. There is still one entry for
  // each violation, so its length can serve as the count.
  const heard = violations.map(({ message, routes }) => `${message.slice(0, 120)} @ ${routes[0]}`);
  // The number has to match exactly, so a bridge member too many fails as surely as one too few.
  const isBridged = bridge === bridgeMembers() && preloadError === '';
  return {
    passes: isBridged && heard.length === 0 && styleApplied && dataImg && mediaNotRefused && walk.sandbox,
    detail: [
      `bridge ${bridge} keys`,
      ...(preloadError ? [`preload-error ${preloadError}`] : []),
      `CSP violations ${heard.length}${heard.length > 0 ? ` ${JSON.stringify(heard)}` : ''}`,
      `<style> ${styleApplied}`,
      `data: ${dataImg}`,
      `kelmo-media: ${mediaNotRefused ? 'not refused' : 'REFUSED'}`,
      `Ctrl+N dialog ${walk.dialogOpen}`,
      `other console errors ${walk.errors.filter((error) => !isUnanswered(error)).length}`,
    ].join(' · '),
  };
}

/**
 * The opposite of `judgeWalk`: here a violation is wanted. Without this control, a walk with no
 * violations might only mean that none can be heard.
 */
const judgeControlWalk = ({ violations }: Walk): Verdict => ({
  passes: violations.length > 0,
  detail: `STRICT beside it: ${violations.length} violation(s) — the listener hears a refusal`,
});

async function checkWindow({ ok }: Recorder, folder: string): Promise<void> {
  function record(id: string | number, { passes, detail }: Verdict): void {
    ok(String(id), passes);
    console.log(`${passes ? 'PASS' : 'FAIL'}  ${id}  ${detail}`);
  }

  const preferences = mainWindowPreferences(builtBridgeScript());
  // The preferences are read on an empty page, so the application itself needn't load for it.
  const emptyPage = join(folder, 'empty.html');
  writeFileSync(emptyPage, '');
  // The bridge is taken out because the empty page has no use for it. `changes` is spread last so
  // that `sandbox: false` wins over the window's own setting.
  const findWith = (changes: { sandbox?: false }) =>
    lastWebPreferences({ target: emptyPage, preferences: { ...preferences, bridge: undefined, ...changes } });

  // This one object feeds both the static checks and the mutations, so the two judge the same
  // files and preferences.
  const build = { shipped: readShipped(), window: await findWith({}) };
  const verdicts = judgeBuild(build);
  // `as const` keeps the ids as literal numbers, which the keys of `verdicts` need. Check 7 is
  // already judged here as well, but waits until 5 and 6 are recorded so that the output stays in
  // order.
  for (const id of [1, 2, 3, 4] as const) record(id, verdicts[id]);
  record(5, judgeWalk(await walkRenderer({ target: builtEntryPage(), preferences })));
  const control = copyPageUnder(STRICT_92, join(folder, 'control'));
  record(6, judgeControlWalk(await walkRenderer({ target: control, preferences })));
  record(7, verdicts[7]);

  const mutations = Object.entries(judgeMutations(build, await findWith({ sandbox: false })));
  // A mutation that doesn't turn exactly the predicted checks red is a failed assertion of this
  // run, not just a note.
  for (const [id, verdict] of mutations) record(id, verdict);
  const asPredicted = mutations.filter(([, { passes }]) => passes).length;
  console.log(`NOTE  mutations  ${mutations.length} mutations, ${asPredicted} red alone as predicted`);
}

/**
 * A good run prints the total alone. A bad one prints the failures out of `passed + failed`, so 2
 * failures beside 9 passes read as `2 of 11`.
 */
const closing: Closing = {
  passed: ({ name, count }) => `${name}_OK ${count} assertions`,
  failed: ({ name, failed, passed }) => `${name}_FAIL ${failed} of ${passed + failed}`,
  escaped: { line: (failure) => `FAIL  threw  ${stackOf(failure)}`, label: 'threw' },
};

export const runWindowLockSmoke = (): Promise<number> =>
  selfCheck(
    { name: 'WINDOW_LOCK_SMOKE', banner: '═══ KELMO_WINDOW_LOCK_SMOKE (96-01) ═══', lines: 'none', closing },
    async (recorder) => {
      // `mkdtempSync` adds random characters to the prefix, so two runs at once don't share a
      // folder.
      const folder = mkdtempSync(join(tmpdir(), 'window-lock-'));
      // The folder is removed whether the checks finish or throw, and a failure of the checks
      // still travels on to `selfCheck`.
      await checkWindow(recorder, folder).finally(() => {
        // An error thrown inside `finally` would take the place of the checks' own result. A
        // folder that can't be removed is therefore only noted.
        try {
          rmSync(folder, { recursive: true, force: true });
        } catch (failure) {
          console.log(`NOTE  cleanup  ${messageOf(failure)}`);
        }
      });
    },
  );
