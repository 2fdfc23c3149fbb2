import type { ConvergenceMint, MintOptions, MintUndoReport } from '../../../../shared/types/audits/convergence';
import { AUTHOR_ON_TIMELINE } from '../../../db/queries/timeline/eventHistory';
import { withEventActor } from '../../../db/queries/timeline/storyEvents';
import type { GraphClient } from '../../graph/GraphClient';
import { notedWrite } from '../../history/notedWrites';
import { deletedManyWrite } from '../../history/savedWrites';
import { createCharacterVariantRows } from '../../records/characters/characterVariants';
import { createLocationVariantRows } from '../../records/locationGraph';
import { createPropVariantRows } from '../../records/propGraph';
import { type CreateVariant, mintConvergence } from './mint';
import { listMintedRecords, undoMint } from './undo';

/** A mint and its undo as the author does them on the timeline: each one act, with the History of all it touches. */

const CREATE_ROWS = {
  character: createCharacterVariantRows,
  location: createLocationVariantRows,
  prop: createPropVariantRows,
};

const ON_TIMELINE = { method: 'timeline' };

export function mintOnTimeline(graph: GraphClient, eventId: string, options: MintOptions): Promise<ConvergenceMint> {
  const create: CreateVariant = (kind, ...variant) => CREATE_ROWS[kind](graph, ...variant);
  return withEventActor({ ...AUTHOR_ON_TIMELINE, act: 'mint' }, () =>
    notedWrite('variant', () => mintConvergence(eventId, options, 'human', create), ON_TIMELINE),
  );
}

export const undoMintOnTimeline = (mintId: string): Promise<MintUndoReport> =>
  withEventActor({ ...AUTHOR_ON_TIMELINE, act: 'undo' }, () =>
    deletedManyWrite(listMintedRecords(mintId), () => undoMint(mintId), ON_TIMELINE),
  );
