import type { TieDetails } from '../../../../shared/types/records/character';
import type { Given } from '../../../db/queries/records/recordStore';
import type { GraphClient } from '../../graph/GraphClient';
import { savedWrite } from '../../history/savedWrites';
import { addCharacterRelationshipRows, removeCharacterRelationshipRows } from './characterTies';

/** Adds or removes a tie that the author drew between two characters. It is part of both their Histories. */
export const saveCanvasTie = (
  graph: GraphClient,
  operation: 'add' | 'remove',
  from: string,
  to: string,
  type: string,
  details?: Given<TieDetails>,
): Promise<void> =>
  savedWrite(
    'character',
    from,
    () =>
      operation === 'add'
        ? addCharacterRelationshipRows(graph, from, to, type, 'human', details)
        : removeCharacterRelationshipRows(graph, from, to, type),
    { alsoRefs: [to] },
  );
