/*
 * Translates between kinds of variant and kinds of participant through one table, and builds the
 * sentences that explain why a variant came out of a convergence. Both sentences quote their cast
 * through the same helper, and each has words of its own for an empty one.
 */
import { PARTICIPANT_KIND } from '../identity/nameSites';
import { MERGE_SUBJECT_KINDS } from '../types/identity/identity';
import type { VariantKind } from '../types/records/variants';
import type { ParticipantKind } from '../types/timeline/timeline';

export const participantKindOf = (kind: VariantKind): ParticipantKind => PARTICIPANT_KIND[kind] as ParticipantKind;

/** Null for a kind of participant that has no versions. */
export const variantedKindOf = (participantKind: string): VariantKind | null =>
  MERGE_SUBJECT_KINDS.find((kind) => PARTICIPANT_KIND[kind] === participantKind) ?? null;

type Cast = readonly { ref: string }[];

const quotedNames = (cast: Cast): string => cast.map(({ ref }) => `"${ref}"`).join(', ');

export function convergenceReason(sceneTitle: string, sourceRef: string, cast: Cast): string {
  // With Ana as the source and a cast of Ana and Bo, only "Bo" is left; a cast of Ana alone gives
  // an empty string, which `||` replaces.
  const company = quotedNames(cast.filter(({ ref }) => ref !== sourceRef)) || 'no one else who could be minted';
  return `This "${sourceRef}" exists because variants converged at "${sceneTitle}" and the universe fractured there. This is the "${sourceRef}" who was present, alongside ${company}.`;
}

export const sceneVariantReason = (sceneTitle: string, newCast: Cast): string =>
  `The scene "${sceneTitle}" as it happened in the reality the convergence fractured off — its cast is the variants minted there: ${quotedNames(newCast) || '(no participants could be minted)'}.`;
