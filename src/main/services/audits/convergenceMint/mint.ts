import { randomUUID } from 'node:crypto';
import {
  convergenceReason,
  participantKindOf,
  sceneVariantReason,
  variantedKindOf,
} from '../../../../shared/audits/convergence';
import { composeConvergenceLabel, composeVariantKey } from '../../../../shared/records/variantNames';
import type { ConvergenceMint, MintOptions, UnmintedParticipant } from '../../../../shared/types/audits/convergence';
import type { BibleActor } from '../../../../shared/types/facts/bible';
import type { VariantMint, VariantOptions } from '../../../../shared/types/records/variants';
import type { StoryEvent } from '../../../../shared/types/timeline/timeline';
import { hasSeries, inTransaction } from '../../../db/database';
import { setFactRatified } from '../../../db/queries/facts/bibleFacts';
import { getMintByEvent, upsertMint } from '../../../db/queries/records/variants/variantMints';
import { getVariantReason } from '../../../db/queries/records/variants/variantReasons';
import { getEvent } from '../../../db/queries/timeline/storyEvents';
import {
  createEntityVariantCore,
  entityRowExists,
  listEntityVariants,
  variantRefusal,
} from '../../records/variants/variantRecords';
import { updateEvent } from '../../timeline/eventAuthoring';
import { requireEvent } from '../../timeline/eventAuthoring/guards';
import { createEventVariant, listEventVariants } from '../../timeline/eventVariants';
import { detectConvergences, mintCanonVerdict, type Participant } from '../canonVerdict';
import { setToolReason } from './toolReasons';
import { variantLabeller } from './variantLabels';

export type CreateVariant = typeof createEntityVariantCore;

type NewVariant = Participant & { sourceRef: string };

export const getMintForEvent = (sourceEventId: string): VariantMint | null =>
  hasSeries() ? getMintByEvent(sourceEventId) : null;

function castOf({ participants }: StoryEvent): { cast: Participant[]; leftOut: UnmintedParticipant[] } {
  const cast: Participant[] = [];
  const leftOut: UnmintedParticipant[] = [];
  for (const { entityKind, entityRef, role } of participants) {
    const kind = variantedKindOf(entityKind);
    if (kind && role !== 'mentioned') {
      cast.push({ kind, ref: entityRef });
      continue;
    }
    const reason = kind
      ? `"${entityRef}" is only named in this scene, and a convergence is who was in the room.`
      : `"${entityKind}" has no variant axis, so this participant cannot be minted.`;
    leftOut.push({ entityKind, entityRef, reason });
  }
  return { cast, leftOut };
}

/** A second mint finds a variant again by its name. */
function mintCast(
  scene: StoryEvent,
  cast: readonly Participant[],
  options: VariantOptions,
  actor: BibleActor,
  create: CreateVariant,
) {
  const [minted, reused]: [NewVariant[], NewVariant[]] = [[], []];
  const [skipped, declined]: [UnmintedParticipant[], UnmintedParticipant[]] = [[], []];
  const labelFor = variantLabeller(scene);
  for (const { kind, ref } of cast) {
    const label = labelFor({ kind, ref });
    const plannedKey = composeVariantKey(ref, label);
    const variant = { kind, ref: plannedKey, sourceRef: ref };
    const participant = { entityKind: participantKindOf(kind), entityRef: ref };
    const refusal = variantRefusal(kind, ref, label);
    if (refusal === null) {
      const { writtenFactIds } = create(kind, ref, label, options, actor);
      // What the author states is born ratified.
      if (!options.inCanon) for (const id of writtenFactIds) setFactRatified(id, false, actor);
      setToolReason(kind, plannedKey, convergenceReason(scene.title, ref, cast));
      minted.push(variant);
    } else if (!entityRowExists(kind, plannedKey)) {
      skipped.push({ ...participant, reason: refusal });
    } else if (listEntityVariants(kind, ref).includes(plannedKey)) {
      reused.push(variant);
    } else {
      const reason = `a ${kind} named "${plannedKey}" already exists but is NOT a variant of "${ref}" — minting this meeting onto them would write one figure's presence onto a different entity. Link the two in /identity (LINK-AS-VARIANT) if they are one figure, or rename one.`;
      declined.push({ ...participant, reason });
    }
  }
  return { minted, reused, skipped, declined };
}

/** Answers the id of the scene as it happens among the new variants. */
function castSceneVariant(
  scene: StoryEvent,
  oldMint: VariantMint | null,
  variants: readonly NewVariant[],
  actor: BibleActor,
): string {
  const stillStands =
    oldMint && getEvent(oldMint.variantEventId) && listEventVariants(oldMint.variantEventId).includes(scene.id);
  const id = stillStands
    ? oldMint.variantEventId
    : createEventVariant(scene.id, { variantLabel: 'the convergence', copyParticipants: false }, actor).id;
  updateEvent(id, {
    participants: variants.map(({ kind, ref }) => ({
      entityKind: participantKindOf(kind),
      entityRef: ref,
      role: null,
    })),
  });
  setToolReason('event', id, sceneVariantReason(scene.title, variants));
  return id;
}

/**
 * Makes a new variant of everyone who was in a scene, and of the scene with them: all of it or nothing. Who can't have a
 * variant is named in the answer. The graph hears of the new records only through a `create` that tells it.
 */
export function mintConvergence(
  sourceEventId: string,
  { copyFields = true }: MintOptions,
  actor: BibleActor,
  create: CreateVariant = createEntityVariantCore,
): ConvergenceMint {
  const scene = requireEvent(sourceEventId, 'mint a convergence');
  if (scene.participants.length === 0) {
    throw new Error(
      `Cannot mint a convergence at "${scene.title}": the scene has no participants, and a convergence is who was in the room. Stamp presence on the scene first.`,
    );
  }
  return inTransaction(() => {
    const oldMint = getMintByEvent(sourceEventId);
    const { cast, leftOut } = castOf(scene);
    const [verdict, convergences] = [mintCanonVerdict(cast), detectConvergences(cast)];
    const { inCanon, why: canonWhy } = verdict;
    const { minted, reused, skipped, declined } = mintCast(scene, cast, { copyFields, inCanon }, actor, create);
    const variants = [...minted, ...reused];
    const ids = {
      mintId: oldMint?.mintId ?? randomUUID(),
      sourceEventId,
      variantEventId: castSceneVariant(scene, oldMint, variants, actor),
    };
    const label = composeConvergenceLabel('', scene.title, scene.id);
    upsertMint({ ...ids, minted: variants, inCanon, canonWhy, label, actor });
    return {
      ...ids,
      minted,
      reused,
      skipped: [...leftOut, ...skipped],
      declined,
      verdict,
      reasonsRecorded: minted.filter(({ kind, ref }) => getVariantReason(kind, ref)).length,
      label,
      convergences,
    };
  });
}
