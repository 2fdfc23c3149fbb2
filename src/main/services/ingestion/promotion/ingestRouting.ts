import type { CataloguedKind } from '../../../../shared/facts/bibleFields';
import { composeVariantKey, variantBaseName, variantLabelOf } from '../../../../shared/records/variantNames';
import { stampSubjectCanon } from '../../../db/database';
import { listDecided } from '../../../db/queries/ingestion/candidates';
import { characterRefExists } from '../../../db/queries/records/characters/characterRefs';
import { listVariantLinksFor } from '../../../db/queries/records/characters/characterVariants';
import type { GraphClient } from '../../graph/GraphClient';
import { createCharacterVariantRows } from '../../records/characters/characterVariants';
import { listEntityVariants } from '../../records/variants/variantRecords';
import { storedRowOf } from '../findings/recordFields';
import { dispositionMayOverwriteCanon, resolveIngestDisposition } from '../ingestDisposition';
import { latestName } from '../names/currentNames';
import { CREATED, firstDraftOf, isUnruled, type Source, worldLabelOf, worldOf } from '../otherWorlds';

/**
 * What a text of another world may write. Its people are variants of the author's, and what her books tell of a place or a
 * secret is not its to change.
 */

/** Whether the bible has a record from that world's texts alone. Once she has ruled on it, it is hers. */
function isOnlyOf(world: string, kind: CataloguedKind, ref: string): boolean {
  if (!isUnruled(kind, ref)) return false;
  return listDecided(kind, ref).every((one) => !one.promotedAt || worldOf(one) === world);
}

/** What another world tells of these always goes to records of its own. */
const LED_TO_ITS_OWN: readonly CataloguedKind[] = ['character', 'relationship', 'skill', 'scene'];

/** Whether she has merged that world's version of a character into her own. */
function isMergedIntoHers(ref: string, world: string): boolean {
  const variant = composeVariantKey(ref, world);
  return (
    storedRowOf('character', ref)?.inCanon === true &&
    !characterRefExists(variant) &&
    latestName('character', variant) === ref
  );
}

/** Whether a text may replace what a record says. What it may not is proposed. */
export function mayWriteOver(source: Source, kind: CataloguedKind, ref: string): boolean {
  const world = worldOf(source);
  if (world === null) return dispositionMayOverwriteCanon(resolveIngestDisposition(source));
  if (kind === 'character' && isMergedIntoHers(ref, world)) return false;
  return LED_TO_ITS_OWN.includes(kind) || isOnlyOf(world, kind, ref);
}

/** The record to which a finding about a character goes: the one of that name, another world's version of it, or none. */
export type CharacterRoute =
  | { kind: 'canon'; ref: string; why: 'canon-source' | 'proposal' | 'no-base' | 'composes-onto-itself' }
  | { kind: 'variant'; ref: string; base: string; label: string; exists: boolean }
  | { kind: 'decline'; ref: string; reason: string };

/**
 * What another world's version of a character is called, as in "Mara (The Salt Road)". An older version keeps the label that it was
 * given, and whom she has renamed or merged is who they are today. But where she has renamed her own Mara, the version still has the old
 * name.
 */
function variantFor(name: string, documentId: string | null): { label: string; key: string } {
  const world = worldLabelOf(documentId);
  const label = characterRefExists(composeVariantKey(name, world)) ? world : worldLabelOf(firstDraftOf(documentId));
  const key = composeVariantKey(name, label);
  if (characterRefExists(key)) return { label, key };
  const hasOldName = (ref: string): boolean =>
    variantLabelOf(ref) === label && characterRefExists(ref) && !characterRefExists(variantBaseName(ref));
  return { label, key: listVariantLinksFor(name).find(hasOldName) ?? latestName('character', key) };
}

/**
 * Decides to which record a finding about a character goes. What another world's text says goes onto one variant for that text, and never
 * onto her own character.
 */
export function decideCharacterRoute(name: string, documentId: string | null, disposition: string): CharacterRoute {
  if (disposition !== 'variant') {
    return { kind: 'canon', ref: name, why: disposition === 'proposal' ? 'proposal' : 'canon-source' };
  }
  const { label, key } = variantFor(name, documentId);
  if (key === name) return { kind: 'canon', ref: name, why: 'composes-onto-itself' };
  const exists = characterRefExists(key);
  // The variant is taken also where she has deleted her own character: it isn't for another world to bring them back. It counts as that
  // world's if nobody else has told of it, though she has made another heroine of the name since.
  if (exists && (isOnlyOf(label, 'character', key) || listEntityVariants('character', key).includes(name))) {
    return { kind: 'variant', ref: key, base: name, label, exists };
  }
  if (!characterRefExists(name) || isOnlyOf(label, 'character', name)) {
    return { kind: 'canon', ref: name, why: 'no-base' };
  }
  if (!exists) return { kind: 'variant', ref: key, base: name, label, exists };
  return {
    kind: 'decline',
    ref: name,
    reason: `a character named "${key}" already exists but is NOT a variant of "${name}" — routing this non-canonical source onto them would write a third party's facts onto a different character. Link the two in /identity (LINK-AS-VARIANT) if they are one figure, or rename one.`,
  };
}

export const routeOf = (candidate: Source, name: string): CharacterRoute =>
  decideCharacterRoute(name, candidate.documentId, resolveIngestDisposition(candidate));

/**
 * Creates the variant that a route leads to, unless it exists. Only for whoever writes something about it: a finding that is refused
 * leaves none behind.
 */
export function makeVariant(graph: GraphClient, route: CharacterRoute): void {
  if (route.kind !== 'variant' || route.exists) return;
  createCharacterVariantRows(graph, route.base, route.label, { copyFields: false }, 'tool');
  stampSubjectCanon('character', route.ref, false, CREATED);
}
