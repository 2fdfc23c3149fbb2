import { beginningOf } from '../common/codePoints';

/**
 * Versions of one record share a base name and are told apart by a short label behind it: "Ada" and "Ada (older)". The
 * label is read back from the name, so the two directions have to agree.
 */

/** One group of parentheses at the very end that holds no others. */
const VARIANT_SUFFIX_RE = /\([^()]*\)$/;

export function variantBaseName(name: string): string {
  const whole = name.trim();
  return whole.replace(VARIANT_SUFFIX_RE, '').trim() || whole;
}

export const variantLabelOf = (name: string): string =>
  name.trim().slice(variantBaseName(name).length).trim().slice(1, -1).trim();

/** The name of another version. A version of "Ada (older)" stands beside it: "Ada (young)". */
export function composeVariantKey(sourceName: string, label: string): string {
  const short = label.trim();
  return short && `${variantBaseName(sourceName)} (${short})`;
}

export const composeSceneVariantTitle = (sourceTitle: string, label: string, siblingCount: number): string =>
  composeVariantKey(sourceTitle, label.trim() || `reality ${siblingCount + 1}`);

/** What to call all versions together: the name without a label, where one has none. */
export const groupTitle = (members: readonly string[]): string =>
  members.find((name) => variantLabelOf(name) === '') ?? variantBaseName(members[0] ?? '');

export function validateVariantLabel(label: string): { ok: boolean; problem: string } {
  if (label.trim() === '') return { ok: false, problem: 'the variant label is empty.' };
  if (!/[()]/.test(label)) return { ok: true, problem: '' };
  return {
    ok: false,
    problem: `the variant label may not contain parentheses. A variant is read back from a single trailing "(…)", so a label with its own parentheses composes a name whose badge cannot be parsed. Use a short label and record the full explanation as the variant's reason.`,
  };
}

export const CONVERGENCE_LABEL_MAX = 40;

const withoutParentheses = (text: string): string => text.replace(/[()\s]+/g, ' ').trim();

/** The label of the version that somebody became by meeting another reality in a scene; always the same for the same. */
export function composeConvergenceLabel(sourceRef: string, sceneTitle: string, sceneId: string): string {
  const place = withoutParentheses(sceneTitle) || `scene ${sceneId.slice(0, 8)}`;
  const ownLabel = withoutParentheses(variantLabelOf(sourceRef));
  const label = `${ownLabel && `${ownLabel}, `}converged at ${place}`;
  return beginningOf(label, CONVERGENCE_LABEL_MAX).trimEnd();
}
