import { participantKindOf } from '../../../../shared/audits/convergence';
import { counted } from '../../../../shared/common/counted';
import { isOneOf } from '../../../../shared/common/unknownValues';
import { participantKey } from '../../../../shared/timeline/sceneCast';
import type { MintUndoReport } from '../../../../shared/types/audits/convergence';
import { MERGE_SUBJECT_KINDS } from '../../../../shared/types/identity/identity';
import type { EventParticipant, StoryEvent } from '../../../../shared/types/timeline/timeline';
import { hasSeries, inTransaction } from '../../../db/database';
import { listFactsForSubject } from '../../../db/queries/facts/bibleFacts';
import { hasAbsorbedAnother } from '../../../db/queries/identity/ledger';
import { listVariantLinksFor } from '../../../db/queries/records/variants/entityVariants';
import { deleteMint, getMintById } from '../../../db/queries/records/variants/variantMints';
import { getEvent, listEventHistory, setParticipants } from '../../../db/queries/timeline/storyEvents';
import {
  deleteEntityRow,
  entityRowExists,
  isCopiedFact,
  unlinkEntityVariantPair,
} from '../../records/variants/variantRecords';
import { deleteEventAndLinks } from '../../timeline/eventAuthoring';
import { assertDatabase } from '../../timeline/eventAuthoring/guards';
import type { Participant } from '../canonVerdict';
import { deleteToolReason } from './toolReasons';

type MintedRecord = Participant & { sourceRef: string };

/** The records that a mint lists; none for an id that nobody knows. */
export function listMintedRecords(mintId: string): MintedRecord[] {
  const minted = (hasSeries() && getMintById(mintId)?.minted) || [];
  return minted.flatMap(({ kind, ...names }) => (isOneOf(MERGE_SUBJECT_KINDS, kind) ? [{ kind, ...names }] : []));
}

/** Why a record stays; null for one that is only what the mint made of it. */
function whyKept({ kind, ref }: Participant): string | null {
  // The ledger follows a variant into whatever it is merged with, which may be somebody who was there long before.
  if (hasAbsorbedAnother(kind, ref)) {
    return 'kept: another record has been merged with it since it was minted, so it is more than what this convergence made.';
  }
  const newFactCount = listFactsForSubject(kind, ref).filter((fact) => !isCopiedFact(fact)).length;
  return newFactCount > 0
    ? `kept: this variant has been edited since it was minted (${counted(newFactCount, 'fact')} this convergence did not write). Undoing would destroy your work; delete it by hand if that is what you want.`
    : null;
}

/** Answers how many links went with it. */
function removeVariant({ kind, ref }: Participant): number {
  const partners = listVariantLinksFor(kind, ref);
  for (const partner of partners) unlinkEntityVariantPair(kind, ref, partner);
  deleteToolReason(kind, ref);
  deleteEntityRow(kind, ref);
  return partners.length;
}

const SCENE_KEPT =
  'kept: you have written in this scene since it was minted. Delete it by hand if that is what you want.';
const HER_CHANGES = new Set<string | null>(['edited', 'drop']);

/** Whether the author has made the scene of the meeting her own, in its editor or by a place that she dropped on it. */
const isWrittenByAuthor = (sceneId: string): boolean =>
  listEventHistory(sceneId).some(({ who, act }) => who === 'author' && HER_CHANGES.has(act));

/** A scene that stays is told of the originals again, whose variants go. They are written as they are: one may be gone. */
function recast({ id, participants }: StoryEvent, removedVariants: readonly MintedRecord[]): void {
  const originals = new Map(
    removedVariants.map(({ kind, ref, sourceRef }) => [
      participantKey({ entityKind: participantKindOf(kind), entityRef: ref }),
      sourceRef,
    ]),
  );
  const cast = new Map<string, EventParticipant>();
  for (const participant of participants) {
    const present = { ...participant, entityRef: originals.get(participantKey(participant)) ?? participant.entityRef };
    if (!cast.has(participantKey(present))) cast.set(participantKey(present), present);
  }
  setParticipants(id, [...cast.values()]);
}

/** Takes a mint back whole, but for what the author has worked on since. The History of records is the caller's to write. */
export function undoMint(mintId: string): MintUndoReport {
  assertDatabase('undo a mint');
  const mint = getMintById(mintId);
  if (!mint) {
    throw new Error(
      `Cannot undo a mint: no recorded convergence with id "${mintId}". It may already have been undone.`,
    );
  }
  return inTransaction<MintUndoReport>(() => {
    const retained: MintUndoReport['retained'] = [];
    let linksRemoved = 0;
    const removedVariants: MintedRecord[] = [];
    for (const record of listMintedRecords(mintId)) {
      const { kind, ref } = record;
      if (!entityRowExists(kind, ref)) continue;
      const reason = whyKept(record);
      if (reason !== null) {
        retained.push({ kind, ref, reason });
      } else {
        linksRemoved += removeVariant(record);
        removedVariants.push(record);
      }
    }
    const scene = getEvent(mint.variantEventId);
    const isHers = scene !== null && isWrittenByAuthor(scene.id);
    if (scene) deleteToolReason('event', scene.id);
    if (isHers) {
      recast(scene, removedVariants);
      retained.push({ kind: 'event', ref: scene.title, reason: SCENE_KEPT });
    } else if (scene) {
      linksRemoved += deleteEventAndLinks(scene.id).linksRemoved;
    }
    deleteMint(mintId);
    return {
      mintId,
      sourceEventId: mint.sourceEventId,
      rowsRemoved: removedVariants.length,
      linksRemoved,
      factsRemoved: 0,
      sceneRemoved: scene !== null && !isHers,
      retained,
      graphRebuildRequired: removedVariants.length > 0,
    };
  });
}
