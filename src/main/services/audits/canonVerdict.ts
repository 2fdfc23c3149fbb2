import { convergingFiguresIn } from '../../../shared/records/variantGroups';
import { groupTitle } from '../../../shared/records/variantNames';
import type { CanonVerdict, ConvergingFigure, VariantKind } from '../../../shared/types/records/variants';
import { hasSeries } from '../../db/database';
import { resolveAuthorship } from '../../db/queries/facts/authorship';
import { listFactsForSubject } from '../../db/queries/facts/bibleFacts';
import { listMintedRefs } from '../../db/queries/records/variants/variantMints';
import { listEntityVariants } from '../records/variants/variantRecords';

/** Which variants of one figure meet in a scene, and whether what comes of that meeting is canon. */

export interface Participant {
  kind: VariantKind;
  ref: string;
}

export function subjectIsCanon(kind: VariantKind, ref: string): boolean {
  if (!hasSeries()) return true;
  // A variant that was minted without copied fields has no facts that could say so.
  if (listMintedRefs().get(`${kind}:${ref}`)?.inCanon === false) return false;
  const facts = listFactsForSubject(kind, ref);
  return facts.length === 0 || facts.some((fact) => fact.inCanon);
}

export function mintCanonVerdict(participants: readonly Participant[]): CanonVerdict {
  const { isOriginalAuthor, declared } = resolveAuthorship();
  const verdict = (inCanon: boolean, why: string): CanonVerdict => ({ inCanon, why, authorshipDeclared: declared });
  if (!isOriginalAuthor) {
    return verdict(
      false,
      'the series authorship declaration says this material is not your own work, so a convergence you mint produces new variants rather than canon (any other author mints variants by their very nature).',
    );
  }
  const nonCanonCast = participants.filter(({ kind, ref }) => !subjectIsCanon(kind, ref));
  if (nonCanonCast.length === 0) {
    return verdict(true, 'the canonical author minted a convergence in which every participant was already canon.');
  }
  const names = nonCanonCast.map(({ kind, ref }) => `${kind} "${ref}"`).join(', ');
  return verdict(
    false,
    `a canon figure met something that is not canon — ${names} — so everyone who was in the room is minted non-canon.`,
  );
}

export function detectConvergences(cast: readonly Participant[]): ConvergingFigure[] {
  const assigned = new Set<Participant>();
  const groups = cast.flatMap((member) => {
    if (assigned.has(member)) return [];
    const variants = [member.ref, ...listEntityVariants(member.kind, member.ref)];
    const present = cast.filter(({ kind, ref }) => kind === member.kind && variants.includes(ref));
    for (const participant of present) assigned.add(participant);
    const memberRefs = present.map(({ ref }) => ref);
    return { title: groupTitle(memberRefs), memberRefs };
  });
  return convergingFiguresIn(
    cast.map(({ ref }) => ref),
    groups,
  );
}
