/*
 * Holds the names that the reach checks share, and sets or clears the links between them.
 */
import type { VariantKind } from '../../../../../shared/types/records/variants';
import { getRawDatabase } from '../../../../db/database';
import { linkEntityVariantPair } from '../../../../services/records/variants/variantRecords';

export const VAULTS = ['The Vault', 'The Vault (1973 NYC)'];
export const DOCKS = ['The Docks', 'The Docks (1973 NYC)'];
export const TOWERS = ['Tower', 'Tower (alt)'];

export const ADAS = ['Ada', 'Ada (1973 NYC)'];
export const CARAS = ['Cara', 'Cara (b)', 'Cara (c)'];
export const KELLOWS = ['Kellow', 'Kellow (1973 NYC)'];
export const FIGURES = [ADAS, CARAS, ['Ghost', 'Ghost (alt)'], KELLOWS];

/** Links each name to the next of its chain only. */
export function linkChains(kind: VariantKind, ...chains: string[][]): void {
  for (const chain of chains) {
    // `at` counts from the shortened list, so chain[at] is the name before `name`: Cara with Cara
    // (b), then Cara (b) with Cara (c). A chain of one name links nothing.
    for (const [at, name] of chain.slice(1).entries()) linkEntityVariantPair(kind, chain[at] ?? '', name, 'human');
  }
}

/**
 * Clears the links of every kind, not just those of one chain.
 */
export const unlinkAll = () => getRawDatabase().exec('DELETE FROM entity_variants');
