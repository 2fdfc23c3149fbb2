import { groupBy } from '../../../../shared/common/groupBy';
import { inGroupsOf } from '../../../../shared/common/inGroupsOf';
import type { Steps } from '../../../../shared/common/steps';
import type { ToldOrder } from '../../../../shared/disclosure/toldOrder';
import type { DisclosurePosition } from '../../../../shared/types/disclosure/disclosure';
import { listFirstCitations, listFirstMentions, type Mention } from '../../../db/queries/disclosure/citedFacts';
import { isAnotherName } from './names';
import type { CastRef } from './priorChapters';

type NamedCharacter = Pick<CastRef, 'ref' | 'presence'> & { aliases: readonly string[] };

interface LaterName {
  /** "chapter 11" */
  toldIn: string;
  /** What the book calls the person until then: "Mr. Hollis", or nothing. */
  untilThen: string;
}

/** Of the names of some characters, and their other names, those that the reader learns only after the chapter of the brief. */
type FindLaterNames = (characters: readonly NamedCharacter[]) => Steps<ReadonlyMap<string, LaterName>>;

/** The same in words: "chapter 11; until then: Mr. Hollis". */
export type LaterNames = (characters: readonly NamedCharacter[]) => Steps<ReadonlyMap<string, string>>;

export const laterInWords = (toldIn: string, untilThen = ''): string =>
  untilThen ? `${toldIn}; until then: ${untilThen}` : toldIn;

const NAMES_A_STEP = 200;

/** `chapterIfLater` names the chapter of a place that is told after the brief's. */
export function findLaterNamesIn(
  toldOrder: ToldOrder,
  chapterIfLater: (position: DisclosurePosition) => string | undefined,
  mergedNames: ReadonlyMap<string, readonly string[]>,
): FindLaterNames {
  /** Where each name is first told: null by now, else the later chapter. */
  function* tellingsOf(mentions: readonly Mention[]): Steps<Map<string, string | null>> {
    const tellings = new Map<string, string | null>();
    for (const group of inGroupsOf([...groupBy(mentions, ({ ref }) => ref)], NAMES_A_STEP)) {
      for (const [name, places] of group) {
        const first = toldOrder.earliest(
          places.flatMap((place) => toldOrder.positionOf(place.documentId, place.charStart) ?? []),
        );
        if (first) tellings.set(name, chapterIfLater(first) ?? null);
      }
      yield;
    }
    return tellings;
  }

  return function* laterNames(characters) {
    const people = characters.map(({ ref, presence, aliases }) => {
      const otherNames = new Set([...(mergedNames.get(ref) ?? []), ...aliases]);
      return { ref, presence, otherNames: [...otherNames].filter((name) => isAnotherName(name, ref)) };
    });
    yield;
    // Whoever is quoted in the chapters before has been met, if there is but one name.
    const sought = people.filter(({ presence, otherNames }) => presence === 0 || otherNames.length > 0);
    const mentions = yield* listFirstMentions(new Set(sought.flatMap(({ ref, otherNames }) => [ref, ...otherNames])));
    const mentioned = new Set(mentions.map(({ ref }) => ref));
    const newcomers = sought.filter(
      ({ ref, presence, otherNames }) => presence === 0 && (otherNames.length === 0 || !mentioned.has(ref)),
    );
    const citations = listFirstCitations(
      'character',
      newcomers.map(({ ref }) => ref),
    );
    const tellings = yield* tellingsOf([...citations, ...mentions]);
    const untilThen = new Map(
      sought.map(({ ref, otherNames }) => [ref, otherNames.filter((name) => tellings.get(name) === null)]),
    );
    const later = new Map<string, LaterName>();
    for (const [name, toldIn] of tellings) {
      if (toldIn !== null) later.set(name, { toldIn, untilThen: untilThen.get(name)?.join(' or ') ?? '' });
    }
    return later;
  };
}

export function laterNamesIn(...context: Parameters<typeof findLaterNamesIn>): LaterNames {
  const findLaterNames = findLaterNamesIn(...context);
  return function* inWords(characters) {
    const later = yield* findLaterNames(characters);
    return new Map(Array.from(later, ([name, { toldIn, untilThen }]) => [name, laterInWords(toldIn, untilThen)]));
  };
}
