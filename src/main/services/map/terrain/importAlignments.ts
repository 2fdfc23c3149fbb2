import { messageOf } from '../../../../shared/common/unknownValues';
import type { AlignmentProposal } from '../../../../shared/types/ai/lanes';
import type { PartialAlignments } from '../../../../shared/types/map/terrain';
import { isImportOwned } from '../../../db/queries/map/mapFrames';
import { listPlaces } from '../../../db/queries/map/mapPlaces';
import type { PlaceNameAligner } from '../../lanes/placeNameAligner';

/** The ids of the story's own places, by their names. */
export const storyPlaces = (): Map<string, string> =>
  new Map(listPlaces().flatMap((place) => (isImportOwned(place) ? [] : [[place.name, place.id] as const])));

/**
 * Asks which of the imported names are the story's own places under another spelling. A failure must not read as "none
 * is": it is thrown, or told beside the proposals that were paid for before it.
 */
export async function proposeImportAlignments(
  candidateNames: readonly string[],
  aligner: PlaceNameAligner,
): Promise<AlignmentProposal[] | PartialAlignments> {
  const ownPlaces = storyPlaces();
  const unmatched = [...new Set(candidateNames)].filter((name) => !ownPlaces.has(name));
  if (unmatched.length === 0 || ownPlaces.size === 0) return [];
  const answered: AlignmentProposal[] = [];
  try {
    return await aligner.align(
      unmatched,
      [...ownPlaces.keys()],
      (some) => answered.push(...some),
      (unanswered, requests) => {
        throw new Error(`No usable answer came to ${unanswered} of ${requests} request(s).`);
      },
    );
  } catch (failure) {
    if (answered.length === 0) throw failure;
    const warning = `The model answered only in part, so some names were not looked at. ${messageOf(failure)}`;
    return { proposals: answered, warning };
  }
}
