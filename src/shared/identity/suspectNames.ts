import { variantLabelOf } from '../records/variantNames';
import type { SuspectName } from '../types/identity/nameTriage';

const CAPITALISED_WORD = /(?<![\p{L}\p{M}\p{N}_])\p{Lu}[\p{L}\p{M}\p{N}_'’-]*/gu;

/** One comma alone is no list: "A hedge by the road, after dark". */
function isCommaList(name: string): boolean {
  const commas = name.split(',').length - 1;
  return commas >= 2 || (commas === 1 && (name.match(CAPITALISED_WORD)?.length ?? 0) >= 3);
}

/** Null for a name that looks like one person or place. `filled` and `stamps` are the caller's to fill in. */
export function classifySuspectName(name: string, recordNames: ReadonlySet<string>): SuspectName | null {
  const ref = name.trim();
  if (isCommaList(ref)) return { ref, shape: 'comma-list', inner: '', innerIsKnown: false, filled: 0, stamps: 0 };
  const inner = variantLabelOf(ref);
  if (inner === '') return null;
  const innerIsKnown = recordNames.has(inner);
  const shape = !innerIsKnown && /^\p{Ll}/u.test(inner) ? 'qualified' : 'parenthetical';
  return { ref, shape, inner, innerIsKnown, filled: 0, stamps: 0 };
}
