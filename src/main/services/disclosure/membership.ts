/*
 * Writes an "exposed" disclosure for each character name listed on a secret, unless an authored
 * one already stands for that name. The secrets and the told order are read once, then each secret
 * leads to its anchoring fact, the fact to its document's position, and the names to
 * setDisclosure. All of it runs in one transaction, and the returned report joins the conversion
 * counts with a check of the names against the character profiles.
 */
import { byCodeUnits } from '../../../shared/common/collator';
import type { MembershipConversionReport } from '../../../shared/types/disclosure/anchoring';
import type { BibleActor } from '../../../shared/types/facts/bible';
import { inTransaction } from '../../db/database';
import { listDisclosuresForFact } from '../../db/queries/disclosure/factDisclosures';
import { listCharacterProfiles } from '../../db/queries/records/characters/characterProfiles';
import { listSecretProfiles } from '../../db/queries/records/secretProfiles';
import { anchoringFact } from './anchoringFact';
import { loadToldOrder, setDisclosure } from './disclosures';

const UNRESOLVED_SAMPLE_CAP = 25;

/** Only for the report: a name that is no character's is converted all the same. */
function resolveKnowers(listedNames: string[]) {
  const characterNames = new Set(listCharacterProfiles().flatMap(({ name, aliases }) => [name, ...aliases]));
  // Counts distinct names over all secrets, whereas the conversion counts go by listing: one
  // character named by two secrets is one knower here but two conversions.
  const knowers = [...new Set(listedNames)];
  // Sorted before it is cut, so 30 unknown names give the first 25 in code unit order and set
  // unresolvedTruncated.
  const unresolved = knowers.filter((name) => !characterNames.has(name)).sort(byCodeUnits);
  return {
    knowersResolved: knowers.length - unresolved.length,
    knowersUnresolved: unresolved.length,
    unresolvedSample: unresolved.slice(0, UNRESOLVED_SAMPLE_CAP),
    unresolvedTruncated: unresolved.length > UNRESOLVED_SAMPLE_CAP,
  };
}

const authoredKnowersOf = (factId: string): string[] =>
  listDisclosuresForFact(factId)
    .filter(
      ({ knower, eventKind, source }) =>
        knower.kind === 'character' && eventKind === 'exposed' && source === 'authored',
    )
    .map(({ knower }) => knower.ref);

/**
 * Everyone whom a secret lists as knowing it becomes exposed to it, in the document that cites it. The list doesn't say
 * where in it, so the position has no offset and is never ordered.
 */
export const convertMembershipDisclosures = (actor: BibleActor): MembershipConversionReport =>
  inTransaction(() => {
    const toldOrder = loadToldOrder();
    // A blank entry turns into an empty array, which flatMap drops: ['Ann ', ' '] becomes ['Ann'].
    const secrets = listSecretProfiles().map(({ name, knownBy }) => ({
      name,
      knowers: knownBy.flatMap((listed) => String(listed).trim() || []),
    }));
    const counts = { converted: 0, skippedNoFact: 0, skippedNoDocument: 0, skippedAuthoredStands: 0 };
    for (const { name, knowers } of secrets) {
      const fact = anchoringFact(name);
      const position = toldOrder.positionOf(fact?.documentId);
      if (!fact || !position) {
        // Counts names, not secrets: three knowers on a secret without a fact add 3 to
        // skippedNoFact. A fact whose document has no position counts as skippedNoDocument.
        counts[fact ? 'skippedNoDocument' : 'skippedNoFact'] += knowers.length;
        continue;
      }
      const authored = authoredKnowersOf(fact.id);
      const openKnowers = knowers.filter((ref) => !authored.includes(ref));
      for (const ref of openKnowers) {
        setDisclosure({ factId: fact.id, knower: { kind: 'character', ref }, eventKind: 'exposed', position }, actor);
      }
      counts.converted += openKnowers.length;
      counts.skippedAuthoredStands += knowers.length - openKnowers.length;
    }
    return { ...counts, ...resolveKnowers(secrets.flatMap(({ knowers }) => knowers)), secretsExamined: secrets.length };
  });
