import { countEach } from '../../../shared/common/countEach';
import { matches, sortAsOf } from '../../../shared/disclosure/assembly';
import { chapterInWords } from '../../../shared/disclosure/words';
import type {
  AsOfBucket,
  AsOfOptions,
  AsOfView,
  ChapterOrder,
  DisclosureEvent,
  DisclosurePosition,
  ReaderCensus,
  ReaderProfile,
  TwoReadingsView,
} from '../../../shared/types/disclosure/disclosure';
import { listDisclosuresForSubject } from '../../db/queries/disclosure/factDisclosures';
import { getCharacterProfile, listCharacterProfiles } from '../../db/queries/records/characters/characterProfiles';
import { identityDecisions } from '../../db/queries/writing/briefSources';
import { finishInSlices } from '../tasks/inSlices';
import { findLaterNamesIn, laterNamesIn } from '../writing/brief/laterNames';
import { mergedNamesIn } from '../writing/brief/names';
import { eventsOf, loadToldOrder } from './disclosures';

/** What of a subject has been told by a cut-off, and where an attentive and a casual reader part. */

export function resolveAsOf(
  kind: string,
  ref: string,
  cutoff: DisclosurePosition,
  options: AsOfOptions = {},
): AsOfView {
  const toldOrder = loadToldOrder(options.order);
  return sortAsOf(
    eventsOf(kind, ref, toldOrder).filter((event) => matches(event, options)),
    cutoff,
    toldOrder,
  );
}

function namesAfter(cutoff: DisclosurePosition, order?: ChapterOrder | null): Parameters<typeof laterNamesIn> {
  const toldOrder = loadToldOrder(order);
  function chapterIfLater(position: DisclosurePosition): string | undefined {
    const comparison = toldOrder.compare(position, cutoff);
    return comparison.ordered && comparison.result === 1 ? chapterInWords(position.ref, toldOrder) : undefined;
  }
  return [toldOrder, chapterIfLater, mergedNamesIn(identityDecisions())];
}

/** Where a reader at the cut-off will learn the character's name, and what the book calls the character until then. */
export async function laterNameOf(character: string, cutoff: DisclosurePosition, order?: ChapterOrder | null) {
  const aliases = getCharacterProfile(character)?.aliases ?? [];
  const laterNames = laterNamesIn(...namesAfter(cutoff, order));
  const nameByRef = await finishInSlices(laterNames([{ ref: character, presence: 1, aliases }]));
  return nameByRef.get(character);
}

/** What a reader at the cut-off calls the characters whose name comes later, by that name. */
export async function listKnownNames(
  cutoff: DisclosurePosition,
  order?: ChapterOrder | null,
): Promise<Record<string, string>> {
  const characters = listCharacterProfiles().map(({ name, aliases }) => ({ ref: name, presence: 1, aliases }));
  const laterNames = await finishInSlices(findLaterNamesIn(...namesAfter(cutoff, order))(characters));
  const knownNames = characters.flatMap(({ ref }) => {
    const name = laterNames.get(ref)?.untilThen;
    return name ? [[ref, name] as const] : [];
  });
  return Object.fromEntries(knownNames);
}

const censusOf = (kind: string, ref: string): ReaderCensus =>
  countEach(
    ['attentive', 'casual', 'independent'] as const,
    listDisclosuresForSubject(kind, ref).map(({ readerProfile }) => readerProfile || 'independent'),
  );

function refusalFor({ attentive, casual, independent }: ReaderCensus): string {
  if (attentive > 0 && casual > 0) return '';
  if (casual > 0) {
    return `This subject has ${casual} casual row(s) and no attentive ones, so the two readings cannot be set side by side. An attentive pass would complete the pair.`;
  }
  if (attentive > 0) {
    return `This subject has ${attentive} attentive row(s) and no casual ones, so the two readings cannot be set side by side. A casual pass would complete the pair.`;
  }
  return independent === 0
    ? 'This subject has no stored disclosure rows at all, so there is no reading to compare. Its positions are derived from evidence, which no reader profile varies.'
    : `All ${independent} stored rows on this subject are reader-independent — authored assertions, or written before the two readings were told apart. Neither reading has rows of its own yet, so there is nothing to compare. An attentive pass and a casual pass would give this book two readings.`;
}

type Sorted = DisclosureEvent & { bucket: AsOfBucket };

function byFactAndKind({ told, untold, unordered }: AsOfView): Map<string, Sorted> {
  const inBucket = (bucket: AsOfBucket) => (event: DisclosureEvent) => ({ ...event, bucket });
  const events = [
    ...told.map(inBucket('told')),
    ...untold.map(inBucket('untold')),
    ...unordered.map(({ event }) => event).map(inBucket('unordered')),
  ];
  return new Map(events.map((event) => [`${event.factId} ${event.eventKind}`, event]));
}

const onlyIn = (presentIn: ReaderProfile, { factId, eventKind }: Sorted): TwoReadingsView['unpairable'][number] => ({
  factId,
  eventKind,
  presentIn,
  reason: `only the ${presentIn} reading has an event for this fact, so there is nothing to compare it to`,
});

export function resolveTwoReadings(
  kind: string,
  ref: string,
  cutoff: DisclosurePosition,
  order?: ChapterOrder | null,
): TwoReadingsView {
  const toldOrder = loadToldOrder(order);
  const events = eventsOf(kind, ref, toldOrder);
  const readBy = (readerProfile: ReaderProfile) =>
    sortAsOf(
      events.filter((event) => matches(event, { readerProfile })),
      cutoff,
      toldOrder,
    );
  const census = censusOf(kind, ref);
  const view: TwoReadingsView = {
    cutoff,
    attentive: readBy('attentive'),
    casual: readBy('casual'),
    divergent: [],
    agreed: 0,
    unpairable: [],
    census,
    refusal: refusalFor(census),
  };

  function compare(attentive: Sorted, casual: Sorted): void {
    const { factId, eventKind } = attentive;
    const places = attentive.bucket === casual.bucket ? toldOrder.compare(attentive.position, casual.position) : null;
    if (places?.ordered === false)
      view.unpairable.push({ factId, eventKind, presentIn: 'independent', reason: places.reason });
    else if (places?.result === 0) view.agreed += 1;
    else {
      view.divergent.push({
        factId,
        eventKind,
        attentiveBucket: attentive.bucket,
        casualBucket: casual.bucket,
        attentivePosition: attentive.position,
        casualPosition: casual.position,
      });
    }
  }

  const unpaired = byFactAndKind(view.casual);
  for (const [key, attentive] of byFactAndKind(view.attentive)) {
    const casual = unpaired.get(key);
    unpaired.delete(key);
    if (casual) compare(attentive, casual);
    else view.unpairable.push(onlyIn('attentive', attentive));
  }
  for (const casual of unpaired.values()) view.unpairable.push(onlyIn('casual', casual));
  return view;
}
