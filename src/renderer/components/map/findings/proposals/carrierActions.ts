/*
 * Turns the author's actions on carrier proposals and names into calls to the main process or the
 * writing store, and words the result as an Outcome for the panel. An answer that refuses comes
 * back in refused instead of being thrown, and linkName and createProfiles also catch failed
 * writes. In the other actions a rejected call passes on to the caller. Where names are matched,
 * nameKey leaves case and outer spaces out of account.
 */
import { unwrapIpcMessage } from '../../../../../shared/ai/runOutcome';
import { counted } from '../../../../../shared/common/counted';
import { EMPTY_CHARACTER } from '../../../../../shared/records/blankRecords';
import type { CarrierApproval, CarrierProposal } from '../../../../../shared/types/map/mapProposals';
import type { FindingDismissals } from '../../../../hooks/useFindingDismissals';
import { useWritingStore } from '../../../../stores/writingStore';
import type { Outcome } from './useProposals';

/** What the author can make of the proposals of who travels together. */

const nameKey = (name: string): string => name.trim().toLowerCase();

/**
 * The summary sentence leads done even when no approval went through.
 */
export async function approve(approvals: CarrierApproval[]): Promise<Outcome> {
  const { sentence, outcomes } = await taleweft.map.approveCarrierProposals(approvals);
  return {
    done: [sentence, ...outcomes.filter(({ ok }) => ok).map((outcome) => outcome.sentence)],
    refused: outcomes.filter(({ ok }) => !ok).map(({ reason }) => reason),
  };
}

export async function undoApproval(proposalId: string): Promise<Outcome> {
  const { ok, sentence } = await taleweft.map.undoCarrierProposal(proposalId);
  return ok ? { done: [sentence] } : { refused: [sentence] };
}

/** Counts only those that were stored; the board tells of the others. */
export async function setAside(proposals: readonly CarrierProposal[], board: FindingDismissals): Promise<Outcome> {
  // A proposal of kind ref is dismissed with its name and the word 'character' as well, other
  // kinds by id alone.
  const rulings = proposals.map(({ id, kind, name }) =>
    kind === 'ref' ? board.dismiss(id, 'character', name) : board.dismiss(id),
  );
  const count = (await Promise.all(rulings)).filter(Boolean).length;
  // Three rulings with one not stored read “2 set aside”; with none stored the Outcome is empty
  // and no line appears.
  return count === 0 ? {} : { done: [`${count} set aside. They are listed below, and each can be put back.`] };
}

export async function linkName(name: string, character: string): Promise<Outcome> {
  try {
    // The profile is read just before the write: it may have gone since the list was shown, and
    // the patch below carries the whole alias list, so it has to start from the current one.
    const record = await taleweft.writing.getCharacter(character);
    if (!record) return { refused: [`${character} no longer has a profile, so “${name}” was not linked.`] };
    if (record.aliases.some((alias) => nameKey(alias) === nameKey(name))) {
      return { done: [`“${name}” is already one of ${character}’s other names.`] };
    }
    await useWritingStore.getState().updateCharacter(character, { aliases: [...record.aliases, name] });
    return {
      done: [
        `“${name}” is now another name for ${character}, kept in ${character}’s Other names (Writer’s Room), where you can remove it. The map still draws “${name}” as its own mover.`,
      ],
    };
  } catch (problem) {
    return { refused: [`“${name}” was not linked: ${unwrapIpcMessage(problem)}`] };
  }
}

export async function createProfiles(names: readonly string[]): Promise<Outcome> {
  const characters = await taleweft.writing.getCharacters();
  const knownNames = new Set(characters.flatMap(({ name, aliases }) => [name, ...aliases]).map(nameKey));
  const profiles: string[] = [];
  const refused: string[] = [];
  for (const name of names) {
    if (knownNames.has(nameKey(name))) {
      refused.push(`${name} already has a profile (or is another name for one), so it was not created again.`);
      continue;
    }
    try {
      await useWritingStore.getState().createCharacter({ ...EMPTY_CHARACTER, name });
      // Added at once so that a repeat within the same call is caught: “Mara” is created, then
      // “mara ” is refused. This needs the names to be worked through one after another. A failed
      // create adds nothing, so a later repeat is still tried.
      knownNames.add(nameKey(name));
      profiles.push(name);
    } catch (problem) {
      refused.push(`${name} was not created: ${unwrapIpcMessage(problem)}`);
    }
  }
  const created = `Created ${counted(profiles.length, 'profile')}: ${profiles.join(', ')}. Each is in Writer’s Room → Characters.`;
  return { done: profiles.length > 0 ? [created] : [], refused };
}
