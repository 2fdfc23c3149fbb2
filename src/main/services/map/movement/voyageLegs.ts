import { indexCodePoints, sliceByCodepoint } from '../../../../shared/common/codePoints';
import { citedAtOf } from '../../../../shared/identity/citedRanges';
import { readVesselPhrase, VESSEL_TYPE } from '../../../../shared/map/movement/vesselPhrases';
import { guessedPlaceIds } from '../../../../shared/map/places/placePositions';
import { scanRateClues } from '../../../../shared/timeline/clockClues';
import { defaultRateFor } from '../../../../shared/timeline/travelRates';
import {
  legFindings,
  legsFromWaypoints,
  pickStatedRate,
  readLeg,
  summarise,
} from '../../../../shared/timeline/voyageSolver';
import type { MapFrame } from '../../../../shared/types/map/map';
import type { LegReading, RateContradiction, StatedRate, VoyageLegs } from '../../../../shared/types/timeline/voyage';
import { getDocument, listDocumentHeads } from '../../../db/queries/facts/documents';
import { readSceneSpans } from '../../../db/queries/identity/citedRanges';
import { listPlaceIdsInFrame } from '../../../db/queries/map/mapFrames';
import { getPlace, listPlaces } from '../../../db/queries/map/mapPlaces';
import { readAbsoluteAnchors } from '../../../db/queries/timeline/storyClock';
import { forEachInSlices } from '../../tasks/inSlices';
import { listVesselFrames, openVesselLens } from './vesselMovement';

/** Reads the voyages of all vessels against the story's dates and against what the prose says of them. */

const QUOTE_CONTEXT = 40;
const QUOTE_CHARS = `'"‘’“”`;
const LONGEST_NAME = 120;
const TYPE_MENTION = new RegExp(String.raw`\b(${VESSEL_TYPE.join('|')})\s+[${QUOTE_CHARS}]?`, 'gi');

interface TravelClues {
  rates: (Omit<StatedRate, 'seqIndex'> & { charStart: number; charEnd: number })[];
  /** Each word for a craft with the text after it, both in lower case. */
  crafts: { typeWord: string; following: string }[];
}

function scanTravelClues(text: string): TravelClues {
  const prose = indexCodePoints(text);
  const rates = scanRateClues(prose).map(({ value, charStart, charEnd }) => {
    const context = sliceByCodepoint(prose, charStart - QUOTE_CONTEXT, charEnd + QUOTE_CONTEXT);
    return { ...value, charStart, charEnd, quote: context.replace(/\s+/g, ' ').trim() };
  });
  const crafts = Array.from(text.matchAll(TYPE_MENTION), ({ 0: mention, 1: typeWord = '', index }) => ({
    typeWord: typeWord.toLowerCase(),
    following: text.slice(index + mention.length, index + mention.length + LONGEST_NAME).toLowerCase(),
  }));
  // A piece of a text keeps the whole of it in memory, and a copy doesn't.
  return structuredClone({ rates, crafts });
}

/** The text of a document never changes, so it is scanned once. */
const cluesByDocument = new Map<string, TravelClues>();

function travelCluesOf({ id, contentHash }: { id: string; contentHash: string }): TravelClues {
  const key = `${id} ${contentHash}`;
  const clues = cluesByDocument.get(key) ?? scanTravelClues(getDocument(id)?.content ?? '');
  cluesByDocument.set(key, clues);
  return clues;
}

const documentsInStoreOrder = () => listDocumentHeads().reverse();

/** The rates that the prose states inside a scene. */
function readStatedRates(): StatedRate[] {
  const spans = readSceneSpans();
  return documentsInStoreOrder().flatMap((document) => {
    const ownSpans = spans.filter(({ documentId }) => documentId === document.id);
    return travelCluesOf(document).rates.flatMap(({ charStart, charEnd, ...rate }) => {
      const scene = citedAtOf(ownSpans, document.id, charStart, charEnd);
      return scene ? { ...rate, seqIndex: scene.seqIndex } : [];
    });
  });
}

const hasRate = (typeWord: string | null | undefined): typeWord is string => !!typeWord && !!defaultRateFor(typeWord);

/** The word before the vessel's name where each document first has one. */
function typeWordsInProse(vesselName: string): (string | undefined)[] {
  const name = vesselName.toLowerCase();
  const isNamed = (text: string) => text.startsWith(name) && !/[\p{L}\p{N}_]/u.test(text.charAt(name.length));
  return documentsInStoreOrder().map(
    (document) => travelCluesOf(document).crafts.find(({ following }) => isNamed(following))?.typeWord,
  );
}

/** The kind of craft, from the vessel's name, from the places aboard, or from the manuscript. */
function vesselTypeWordFor({ id, name }: Pick<MapFrame, 'id' | 'name'>): string | null {
  const typeWordIn = (phrases: string[]) => phrases.map((phrase) => readVesselPhrase(phrase)?.typeWord).find(hasRate);
  return (
    typeWordIn([name]) ??
    typeWordIn(
      listPlaceIdsInFrame(id)
        .flatMap((placeId) => getPlace(placeId)?.name ?? [])
        .sort(),
    ) ??
    typeWordsInProse(name).find(hasRate) ??
    null
  );
}

/** For each vessel that has a voyage, the step that reads its legs. */
function legReaders(): (() => LegReading[])[] {
  const { voyages } = openVesselLens();
  const sailing = listVesselFrames().filter(({ id }) => (voyages.get(id)?.length ?? 0) > 1);
  if (sailing.length === 0) return [];
  const [anchors, rates, guessed] = [readAbsoluteAnchors(), readStatedRates(), guessedPlaceIds(listPlaces())];
  return sailing.map((vessel) => () => {
    const vesselTypeWord = vesselTypeWordFor(vessel);
    const stops = voyages.get(vessel.id) ?? [];
    return legsFromWaypoints(vessel, stops, (eventId) => anchors.get(eventId), guessed).map((leg) =>
      readLeg(leg, { stated: pickStatedRate(rates, leg.fromSeqIndex, leg.toSeqIndex), vesselTypeWord }),
    );
  });
}

const readAllLegs = (): LegReading[] => legReaders().flatMap((read) => read());

export const voyageFindings = (): RateContradiction[] => readAllLegs().flatMap(legFindings);

/** For the page, whose other requests are answered meanwhile. */
export async function assembleVoyageLegs(): Promise<VoyageLegs> {
  if (listVesselFrames().length > 0) await forEachInSlices(documentsInStoreOrder(), travelCluesOf);
  const readings: LegReading[] = [];
  await forEachInSlices(legReaders(), (read) => readings.push(...read()));
  return { readings, report: summarise(readings) };
}
