import { beginningOf } from '../../../../shared/common/codePoints';
import {
  CONVERGENCE_LABEL_MAX,
  composeConvergenceLabel,
  composeVariantKey,
} from '../../../../shared/records/variantNames';
import type { StoryEvent } from '../../../../shared/types/timeline/timeline';
import { listMintedRefs } from '../../../db/queries/records/variants/variantMints';
import { sha256 } from '../../../files/sha256';
import { entityRowExists } from '../../records/variants/variantRecords';
import type { Participant } from '../canonVerdict';

function withMark(label: string, sceneId: string, ref: string): string {
  const mark = ` #${sha256(`${sceneId}\0${ref}`).slice(0, 4)}`;
  return beginningOf(label, CONVERGENCE_LABEL_MAX - mark.length).trimEnd() + mark;
}

/**
 * Labels are cut short, so another scene, or somebody else of this cast, can come out under the same name. The later one
 * gets a mark: a variant that two mints shared would go with the undo of either.
 */
export function variantLabeller({ id, title }: StoryEvent): (participant: Participant) => string {
  const ofOtherScenes = [...listMintedRefs()].filter(([, { sourceEventId }]) => sourceEventId !== id);
  const takenKeys = new Set(ofOtherScenes.map(([key]) => key));
  return ({ kind, ref }) => {
    const plain = composeConvergenceLabel(ref, title, id);
    const marked = withMark(plain, id, ref);
    const name = composeVariantKey(ref, plain);
    const key = `${kind}:${name}`;
    if (name === ref || takenKeys.has(key) || entityRowExists(kind, composeVariantKey(ref, marked))) return marked;
    takenKeys.add(key);
    return plain;
  };
}
