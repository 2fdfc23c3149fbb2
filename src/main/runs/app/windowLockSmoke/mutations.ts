/*
 * Tests the static checks by breaking a build on purpose and looking at which of them notice. The
 * altered texts are prepared first, then each goes into its own copy of the build, and `turnsRed`
 * runs `judgeBuild` on that copy and compares the failing numbers with the predicted ones. A
 * mutation passes only when the two agree exactly, so a check that fails without cause is caught
 * like one that stays green. The changes are made in memory, each starting from the given build,
 * so they never add up.
 */
import type { EffectivePreferences } from '../../../../../desktop';
import { DEV_ONLY_RELAXED_CSP, PACKAGED_CSP, type Policy, withRelaxation } from '../../../../shared/app/csp';
import { withPolicyFirst } from '../builtPage';
import { BRIDGE_SCRIPT, type Build, CSP_META, ENTRY_PAGE, judgeBuild, textOf, type Verdict } from './staticChecks';

/** What a development server would want. It stands in while a development build needs no relaxation. */
const DEV_AS_92_READ: Policy = {
  'script-src': ["'unsafe-inline'"],
  'connect-src': ['ws://localhost:*', 'http://localhost:*'],
};

/** Breaks each guarantee in turn: the checks that guard it have to turn red, and no others. */
export function judgeMutations(build: Build, unsandboxed: EffectivePreferences): Record<string, Verdict> {
  // Spreads both levels into new objects. Writing into `build.shipped` directly would carry one
  // mutation over into the next.
  const withFile = (path: string, text: string): Build => ({ ...build, shipped: { ...build.shipped, [path]: text } });
  // `CSP_META` is a global pattern, so this removes every policy meta. Check 1 then counts zero
  // metas and check 2 finds no policy, which is why M1 predicts both.
  const barePage = textOf(build, ENTRY_PAGE).replace(CSP_META, '');
  // An empty relaxation would leave the packaged policy as it is, and M2 would have nothing to
  // turn red.
  const relaxation = Object.keys(DEV_ONLY_RELAXED_CSP).length > 0 ? DEV_ONLY_RELAXED_CSP : DEV_AS_92_READ;
  // Starts from the bare page so that the relaxed policy replaces the packaged one. On the full
  // page there would be two metas, and check 1 would fail for their number and not for the
  // policy's text.
  const relaxedPage = withPolicyFirst(barePage, withRelaxation(PACKAGED_CSP, relaxation));
  // The line break keeps the added call out of a line comment that may end the script.
  const widerBridge = `${textOf(build, BRIDGE_SCRIPT)}\nrequire('fs');`;
  return {
    M1: turnsRed('the CSP meta removed', withFile(ENTRY_PAGE, barePage), [1, 2]),
    M2: turnsRed('the dev-relaxed policy in its place', withFile(ENTRY_PAGE, relaxedPage), [1, 2, 3]),
    M3: turnsRed('sandbox: false', { ...build, window: unsandboxed }, [4]),
    M4: turnsRed('the bridge script also loads the file system', withFile(BRIDGE_SCRIPT, widerBridge), [7]),
  };
}

/**
 * The ids are compared as joined text, so `expected` has to be in ascending order.
 * `Object.entries` lists number keys that way: checks 1, 2 and 3 failing give `1, 2, 3`, which
 * `[1, 2, 3]` matches and `[2, 1, 3]` wouldn't.
 */
function turnsRed(description: string, mutated: Build, expected: number[]): Verdict {
  const failing = Object.entries(judgeBuild(mutated)).filter(([, { passes }]) => !passes);
  const [red, predicted] = [failing.map(([id]) => id).join(', '), expected.join(', ')];
  return { passes: red === predicted, detail: `${description}: red {${red}}, predicted {${predicted}}` };
}
