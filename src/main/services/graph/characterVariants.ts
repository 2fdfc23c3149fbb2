import type { BibleActor } from '../../../shared/types/bible';
import type { CharacterRecord } from '../../../shared/types/character';
import type { VariantCreation, VariantOptions, VariantRuling } from '../../../shared/types/variants';
import { getCharacterProfile } from '../../db/queries/characterProfiles';
import { listVariantRulings } from '../../db/queries/entityVariants';
import type { GraphClient } from '../GraphClient';
import { characterNodes } from './characters';
import { mirror } from './mirroredRecords';
import {
  clearEntityVariantRuling,
  createEntityVariantCore,
  linkEntityVariantPair,
  listEntityVariants,
  ruleEntityVariantPair,
  unlinkEntityVariantPair,
} from './variantRecords';

// Characters that are versions of one figure, each in a reality of its own.

export const linkVariantPair = (nameA: string, nameB: string, actor: BibleActor): [string, string] =>
  linkEntityVariantPair('character', nameA, nameB, actor);

/** As `linkVariantPair`, for whoever waits for it as for the other writes of characters. */
export async function linkCharacterVariants(nameA: string, nameB: string, actor: BibleActor): Promise<void> {
  linkVariantPair(nameA, nameB, actor);
}

export async function unlinkCharacterVariants(nameA: string, nameB: string): Promise<void> {
  unlinkEntityVariantPair('character', nameA, nameB);
}

export const listCharacterVariants = (name: string): string[] => listEntityVariants('character', name);

export const createCharacterVariantCore = (
  sourceName: string,
  label: string,
  options: VariantOptions,
  actor: BibleActor,
): VariantCreation => createEntityVariantCore('character', sourceName, label, options, actor);

export async function createCharacterVariant(
  graph: GraphClient,
  sourceName: string,
  label: string,
  options: VariantOptions,
  actor: BibleActor,
): Promise<VariantCreation> {
  const creation = createCharacterVariantCore(sourceName, label, options, actor);
  const made = getCharacterProfile(creation.key) as CharacterRecord;
  await mirror(() => characterNodes.put(graph, [made]));
  return creation;
}

// Characters that are faces of one person, all in the same reality.

export const linkPersonaPair = (nameA: string, nameB: string, actor: BibleActor): [string, string] =>
  linkEntityVariantPair('character', nameA, nameB, actor, 'persona');

export const unlinkPersonaPair = (nameA: string, nameB: string): void =>
  unlinkEntityVariantPair('persona', nameA, nameB);

export const listCharacterPersonas = (name: string): string[] => listEntityVariants('persona', name);

export const rulePersonaPair = (
  nameA: string,
  nameB: string,
  ruling: string,
  reason: string,
  actor: BibleActor,
): [string, string] => ruleEntityVariantPair('character', nameA, nameB, ruling, reason, actor, 'persona');

export const clearPersonaRuling = (nameA: string, nameB: string): void =>
  clearEntityVariantRuling('persona', nameA, nameB);

export const listPersonaRulings = (): VariantRuling[] => listVariantRulings('persona');
