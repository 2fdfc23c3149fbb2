import { eq, type SQL } from 'drizzle-orm';
import { decodeList } from '../../../../../shared/common/storedValues';
import { serializeFieldValue } from '../../../../../shared/facts/fieldValues';
import type { MintedEntry, VariantMint } from '../../../../../shared/types/records/variants';
import { getDatabase, schema } from '../../../database';

const { variantMints } = schema;

/** The versions that a mint made or found. What names no record is left out. */
const parseMinted = (json: unknown): MintedEntry[] =>
  decodeList(json)
    .map((entry) => {
      const { kind, ref, sourceRef } = Object(entry) as Partial<MintedEntry>;
      return {
        kind: serializeFieldValue(kind),
        ref: serializeFieldValue(ref),
        sourceRef: serializeFieldValue(sourceRef),
      };
    })
    .filter(({ kind, ref }) => kind !== '' && ref !== '');

/**
 * Keeps what a meeting made. Minted again, it grows in place and stays the act that it was; its scene may be another one
 * by then, since what is derived anew from the text can take the first away.
 */
export function upsertMint(mint: Omit<VariantMint, 'createdAt' | 'updatedAt'>): void {
  const { minted, variantEventId, inCanon, canonWhy, label, ...act } = mint;
  const values = {
    variantEventId,
    mintedJson: JSON.stringify(minted.map(({ kind, ref, sourceRef }) => ({ kind, ref, sourceRef }))),
    inCanon,
    canonWhy,
    label,
    updatedAt: new Date().toISOString(),
  };
  getDatabase()
    .insert(variantMints)
    .values({ ...act, ...values })
    .onConflictDoUpdate({ target: variantMints.sourceEventId, set: values })
    .run();
}

const mints = (where?: SQL): VariantMint[] =>
  getDatabase()
    .select()
    .from(variantMints)
    .where(where)
    .orderBy(variantMints.sourceEventId)
    .all()
    .map(({ mintedJson, ...mint }) => ({ ...mint, minted: parseMinted(mintedJson) }));

export const listMints = (): VariantMint[] => mints();
export const getMintByEvent = (eventId: string): VariantMint | null =>
  mints(eq(variantMints.sourceEventId, eventId))[0] ?? null;
export const getMintById = (mintId: string): VariantMint | null => mints(eq(variantMints.mintId, mintId))[0] ?? null;

/** Every record that a mint made or found, as `kind:name`. */
export const listMintedRefs = (): Map<string, Pick<VariantMint, 'inCanon' | 'sourceEventId'>> =>
  new Map(
    listMints().flatMap(({ minted, inCanon, sourceEventId }) =>
      minted.map(({ kind, ref }) => [`${kind}:${ref}`, { inCanon, sourceEventId }] as const),
    ),
  );

export function deleteMint(mintId: string): void {
  getDatabase().delete(variantMints).where(eq(variantMints.mintId, mintId)).run();
}
