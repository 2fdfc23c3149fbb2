import type { BibleActor } from '../../../../shared/types/facts/bible';
import type { VariantRuling } from '../../../../shared/types/records/variants';
import { getCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import { listVariantRulings } from '../../../db/queries/records/variants/entityVariants';
import { variantOperations } from '../variants/variantOperations';
import {
  clearEntityVariantRuling,
  linkEntityVariantPair,
  listVariantRecords,
  ruleEntityVariantPair,
  unlinkEntityVariantPair,
} from '../variants/variantRecords';
import { characterNodes } from './characters';

// Characters that are versions of one figure, each in a reality of its own.

export const linkVariantPair = (nameA: string, nameB: string, actor: BibleActor): [string, string] =>
  linkEntityVariantPair('character', nameA, nameB, actor);

/** As `linkVariantPair`, for whoever waits for it as for the other writes of characters. */
export async function linkCharacterVariants(nameA: string, nameB: string, actor: BibleActor): Promise<void> {
  linkVariantPair(nameA, nameB, actor);
}

export const {
  createCore: createCharacterVariantCore,
  createRows: createCharacterVariantRows,
  create: createCharacterVariant,
  list: listCharacterVariants,
  unlink: unlinkCharacterVariants,
} = variantOperations('character', { get: getCharacterProfile, nodes: characterNodes });

// Characters that are faces of one person, all in the same reality.

export const linkPersonaPair = (nameA: string, nameB: string, actor: BibleActor): [string, string] =>
  linkEntityVariantPair('character', nameA, nameB, actor, 'persona');

export const unlinkPersonaPair = (nameA: string, nameB: string): void =>
  unlinkEntityVariantPair('persona', nameA, nameB);

export const listCharacterPersonas = (name: string): string[] => listVariantRecords('character', name, 'persona');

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
