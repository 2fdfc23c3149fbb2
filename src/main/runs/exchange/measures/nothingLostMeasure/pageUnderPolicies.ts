/*
 * Loads the built renderer page three times, under two content security policies and then with the
 * sandbox on, and reports what broke in each pass. Every pass gets its own page copy and its own
 * walk, and they run in sequence. The printed lines are a shortened view; the returned passes
 * carry the full lists of violations and errors.
 */
import { join } from 'node:path';
import { cspString, type Policy } from '../../../../../shared/app/csp';
import { builtBridgeScript, copyPageUnder, STRICT_92 as STRICT } from '../../../app/builtPage';
import { isUnanswered, type Walk, walkRenderer } from '../../../app/rendererWalk';
import type { Stage } from './stage';

/**
 * The spread comes first, so these two directives replace the strict ones whole instead of adding
 * to them; the other directives stay as in `STRICT`.
 */
const PREDICTED: Policy = {
  ...STRICT,
  'style-src': ["'self'", "'unsafe-inline'"],
  'img-src': ["'self'", 'kelmo-media:', 'data:'],
};

/**
 * Neighbouring passes differ in one thing: the policy between 1 and 2, the sandbox between 2 and
 * 3. A new finding can thus be put down to that one change.
 */
const PASSES = [
  { label: '1-strict', policy: STRICT, sandbox: false },
  { label: '2-predicted', policy: PREDICTED, sandbox: false },
  { label: '3-predicted-sandboxed', policy: PREDICTED, sandbox: true },
];

const ERRORS_SHOWN = 15;

/**
 * The policy's name is found by object identity, so `PASSES` has to hold `STRICT` itself and not a
 * copy. With 20 distinct errors of which 3 are unanswered calls, the lines say 20 and 3, then list
 * 15 of the other 17.
 */
function linesOf({ label, policy }: (typeof PASSES)[number], walk: Walk): string[] {
  const { styleApplied, dataImg, loadedUrl, preloadError, violations, errors } = walk;
  const others = errors.filter((error) => !isUnanswered(error));
  const listed = (mark: string, table: Walk['errors']) =>
    table.flatMap(({ message, routes }) => [`    ${mark} ${message}`, `        on ${routes.join(', ')}`]);
  return [
    `  synthetic: injected <style> applied ${styleApplied} · data: image loaded ${dataImg} · loaded ${loadedUrl.slice(0, 60)}…`,
    `\n— pass ${label}: sandbox ${walk.sandbox} · policy ${policy === STRICT ? 'STRICT' : 'PREDICTED'}`,
    `  preload bridge keys: ${walk.bridge}${preloadError && ` · preload-error ${preloadError}`} · Ctrl+N dialog opened: ${walk.dialogOpen}`,
    `  CSP violations (distinct): ${violations.length}`,
    ...listed('✗', violations),
    `  console errors (distinct): ${errors.length} · of which "No handler registered" (no IPC in this harness): ${errors.length - others.length}`,
    ...listed('!', others.slice(0, ERRORS_SHOWN)),
  ];
}

export const walkUnderPolicies: Stage = async ({ folder, say }) => {
  say('\n═══ D — THE BUILT RENDERER UNDER A CSP, THEN SANDBOXED ═══');
  say('(no IPC handlers are registered in this harness: pages render their no-series states)');
  const passes: object[] = [];
  for (const pass of PASSES) {
    const { label, policy } = pass;
    const walk = await walkRenderer({
      target: copyPageUnder(policy, join(folder, label)),
      preferences: { bridge: builtBridgeScript(), sandbox: pass.sandbox },
    });
    for (const line of linesOf(pass, walk)) say(line);
    // `sandbox` is taken from the walk's own answer, not from the pass that asked for it.
    const { sandbox, bridge, preloadError, dialogOpen, styleApplied, dataImg, loadedUrl, violations, errors } = walk;
    const found = { bridge, preloadError, dialogOpen, styleApplied, dataImg, loadedUrl, violations, errors };
    passes.push({ label, sandbox, policy: cspString(policy), ...found });
  }
  return { passes };
};
