import { counted } from '../../../../shared/common/counted';
import { isOneOf } from '../../../../shared/common/unknownValues';
import type { MintUndoReport } from '../../../../shared/types/audits/convergence';
import { MERGE_SUBJECT_KINDS } from '../../../../shared/types/identity/identity';
import { hasSeries, inTransaction } from '../../../db/database';
import { listFactsForSubject } from '../../../db/queries/facts/bibleFacts';
import { hasAbsorbedAnother } from '../../../db/queries/identity/ledger';
import { listVariantLinksFor } from '../../../db/queries/records/variants/entityVariants';
import { deleteMint, getMintById } from '../../../db/queries/records/variants/variantMints';
import { getEvent } from '../../../db/queries/timeline/storyEvents';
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

/** The records that a mint lists; none for an id that nobody knows. */
export function listMintedRecords(mintId: string): Participant[] {
  const minted = (hasSeries() && getMintById(mintId)?.minted) || [];
  return minted.flatMap(({ kind, ref }) => (isOneOf(MERGE_SUBJECT_KINDS, kind) ? [{ kind, ref }] : []));
}

/** Why a record stays; null for one that is only what the mint made of it. */
function whyKept({ kind, ref }: Participant): string | null {
  // The ledger follows a variant into whatever it is merged with, which may be somebody who was there long before.
  if (hasAbsorbedAnother(kind, ref)) {
    return 'kept: another record has been merged with it since it was minted, so it is more than what this convergence made.';
  }
  const added = listFactsForSubject(kind, ref).filter((fact) => !isCopiedFact(fact)).length;
  return added > 0
    ? `kept: this variant has been edited since it was minted (${counted(added, 'fact')} this convergence did not write). Undoing would destroy your work; delete it by hand if that is what you want.`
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

/** Takes a mint back whole, but for the variants that were worked on since. Their History is the caller's to write. */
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
    let [rowsRemoved, linksRemoved] = [0, 0];
    for (const { kind, ref } of listMintedRecords(mintId)) {
      if (!entityRowExists(kind, ref)) continue;
      const reason = whyKept({ kind, ref });
      if (reason !== null) {
        retained.push({ kind, ref, reason });
      } else {
        linksRemoved += removeVariant({ kind, ref });
        rowsRemoved += 1;
      }
    }
    const sceneRemoved = getEvent(mint.variantEventId) !== null;
    if (sceneRemoved) {
      deleteToolReason('event', mint.variantEventId);
      linksRemoved += deleteEventAndLinks(mint.variantEventId).linksRemoved;
    }
    deleteMint(mintId);
    return {
      mintId,
      sourceEventId: mint.sourceEventId,
      rowsRemoved,
      linksRemoved,
      factsRemoved: 0,
      sceneRemoved,
      retained,
      graphRebuildRequired: rowsRemoved > 0,
    };
  });
}
