import type { AlignmentProposal } from '../../../../shared/types/ai/lanes';
import type { PartialAlignments } from '../../../../shared/types/map/terrain';
import { currentDatabasePath } from '../../../db/database';
import type { PlaceNameAligner } from '../../lanes/placeNameAligner';
import { oneAtATime } from '../../tasks/oneAtATime';
import { proposeImportAlignments, storyPlaces } from './importAlignments';

/** What a model has said of imported names outlasts the page that asked, until the application ends. */

/** All by the ids of places, which outlast a rename. */
interface Answered {
  places: ReadonlySet<string>;
  /** Null for a name that stands for none of the places. */
  byImportName: Map<string, string | null>;
}

const answeredFor = new Map<string, Answered>();

/** A name without a match may stand for a place that is new since. */
function answersAmong(places: ReadonlySet<string>): Answered['byImportName'] {
  const path = currentDatabasePath();
  const earlierAnswers = answeredFor.get(path);
  const hasNewPlace = [...places].some((place) => !earlierAnswers?.places.has(place));
  const stillHolds = ([, place]: [string, string | null]): boolean => (place ? places.has(place) : !hasNewPlace);
  const byImportName = new Map([...(earlierAnswers?.byImportName ?? [])].filter(stillHolds));
  answeredFor.set(path, { places, byImportName });
  return byImportName;
}

type ChooseAligner = (names: number) => Promise<PlaceNameAligner | null>;

async function alignRest(
  names: readonly string[],
  chooseAligner: ChooseAligner,
): Promise<AlignmentProposal[] | PartialAlignments | null> {
  const places = storyPlaces();
  const answers = answersAmong(new Set(places.values()));
  function proposals(): AlignmentProposal[] {
    const nameNow = new Map([...storyPlaces()].map(([name, id]) => [id, name]));
    return names.flatMap((importName) => {
      const bibleName = nameNow.get(answers.get(importName) ?? '');
      return bibleName ? { importName, bibleName } : [];
    });
  }
  const openNames = names.filter((name) => places.size > 0 && !places.has(name) && !answers.has(name));
  if (openNames.length === 0) return proposals();
  const aligner = await chooseAligner(openNames.length);
  if (!aligner) return null;

  const answer = await proposeImportAlignments(openNames, aligner);
  const isWhole = Array.isArray(answer);
  if (isWhole) for (const name of openNames) answers.set(name, null);
  for (const { importName, bibleName } of isWhole ? answer : answer.proposals) {
    answers.set(importName, places.get(bibleName) ?? null);
  }
  return isWhole ? proposals() : { ...answer, proposals: proposals() };
}

/** `chooseAligner` asks the author about so many names, and only about those that no model has answered yet. */
export async function alignImportedNames(names: readonly string[], chooseAligner: ChooseAligner) {
  const alignment = oneAtATime(`align\0${currentDatabasePath()}`, () => alignRest([...new Set(names)], chooseAligner));
  if (!alignment) throw new Error('A model is looking at the imported names already. Wait for its answer.');
  return alignment;
}
