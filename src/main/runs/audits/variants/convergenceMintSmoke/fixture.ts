import { composeConvergenceLabel, composeVariantKey } from '../../../../../shared/records/variantNames';
import type { VariantKind } from '../../../../../shared/types/records/variants';
import type { EventParticipant } from '../../../../../shared/types/timeline/timeline';
import { declareAuthorship } from '../../../../db/queries/facts/authorship';
import { upsertFact } from '../../../../db/queries/facts/bibleFacts';
import { upsertCharacterProfile } from '../../../../db/queries/records/characters/characterProfiles';
import { upsertLocationProfile } from '../../../../db/queries/records/locationProfiles';
import { upsertPropProfile } from '../../../../db/queries/records/propProfiles';
import { linkEntityVariantPair } from '../../../../services/records/variants/variantRecords';
import { createAuthoredEvent } from '../../../../services/timeline/eventAuthoring';
import { addStamp } from '../../../identity/namedRows';
import { at, item, who } from '../../../map/movementFixtures';

export const KELLOW = 'Thaddeus Kellow';
export const KELLOW_1973 = 'Thaddeus Kellow (1973 NYC)';
export const RUDDLE = 'John Ruddle';
export const LOMAX = '118D Lomax Street';
export const REVOLVER = 'The service revolver';
/** In the scene, and not in the bible. */
export const GHOST = 'Wren Ashdown';
export const NOT_CANON = 'Gallivan (a continuation)';

export const nameAfter = (title: string, ref: string): string =>
  composeVariantKey(ref, composeConvergenceLabel(ref, title, 'evt-source-1'));

export function state(subjectKind: VariantKind, subjectRef: string, field: string, value: string, inCanon = true) {
  upsertFact({ subjectKind, subjectRef, field, assertedValue: value, origin: 'authored', confidence: 'high', inCanon });
}

export const declareOwnWork = (isOriginalAuthor: boolean) =>
  declareAuthorship({ isOriginalAuthor, declaredBy: 'human', source: 'edit-ask' });

/** Answers its id. */
export const sceneOf = (title: string, seqIndex: number, ...participants: EventParticipant[]): string =>
  createAuthoredEvent({ title, seqIndex, participants }).id;

/** Answers the id of the trial, at which two variants of one figure meet. */
export function seedTrial(): string {
  for (const [name, occupation] of [
    [KELLOW, 'consulting detective'],
    [KELLOW_1973, 'private investigator'],
    [RUDDLE, 'army surgeon'],
    [NOT_CANON, 'professor'],
  ] as const) {
    upsertCharacterProfile({ name, occupation });
    state('character', name, 'occupation', occupation, name !== NOT_CANON);
  }
  for (const [kind, upsert, name, description] of [
    ['location', upsertLocationProfile, LOMAX, 'A first-floor sitting room.'],
    ['prop', upsertPropProfile, REVOLVER, "Ruddle's service revolver."],
  ] as const) {
    upsert({ name, description });
    state(kind, name, 'description', description);
  }
  linkEntityVariantPair('character', KELLOW, KELLOW_1973, 'human');
  declareOwnWork(true);
  const trial = sceneOf('The trial', 10, who(KELLOW), who(KELLOW_1973), who(RUDDLE), at(LOMAX), item(REVOLVER));
  addStamp('ep-ghost', 'character', GHOST, trial);
  return trial;
}
