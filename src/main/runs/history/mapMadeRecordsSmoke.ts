/*
 * Runs the places where a record is made or removed through the map or timeline services and
 * compares the History that each leaves with an expected list. Two places are planted first, then
 * the making checks run, then the removal checks, all awaited in turn against the same graph and
 * database. Order matters because later checks read what earlier ones left: the promoted wharf is
 * used again by the refused removal, and the removed gull place is the one brought back. Each
 * check hands finds the values it read and the values it wants, in matching positions.
 */
import { listRecordSaves } from '../../db/queries/history/recordSaves';
import { savedRowOf } from '../../db/queries/history/savedForms';
import { countRowsOf } from '../../db/queries/identity/tableRows';
import { deletedWrite, savedWrite } from '../../services/history/savedWrites';
import { promoteMapPlaces } from '../../services/map/places/mapMadeLocations';
import { createPlaceAtPoint, removeNewPlace } from '../../services/map/places/placeAtPoint';
import { createPlaceFromRef } from '../../services/map/places/placeFromRef';
import { createLocationRows, deleteLocationRows, saveLocationEdits } from '../../services/records/locationGraph';
import { bringBack, previewBringBack } from '../../services/restore/bringBack';
import { commitPlaceDrop, mintMissingCharacters } from '../../services/timeline/placeDrop';
import { plantPlace, plantScene } from '../map/movementFixtures';
import { entriesOf, finds, type HistoryCheck, listedAs, markedName } from './historyCheck';

/**
 * The first two are planted as places before any check, so making them writes no History of its
 * own; the third is made by a removal check and must not exist before it.
 */
const [WHARF, STEPS, GULL] = ['Tarrant Wharf', 'Quay Steps', 'Gull Point'];
/**
 * The whole History expected of a record made once on the map. It is compared as a complete list,
 * so a second entry fails a check just as a missing one does.
 */
const MADE_ON_MAP = ['yours/map'];

async function checkMaking({ graph, attempt }: HistoryCheck): Promise<void> {
  await attempt(
    'map:createPlaceAtPoint — ONE entry: You · made on the map, every filled field marked, the row',
    async () => {
      await createPlaceAtPoint(graph, { name: 'Lantern Rock', lat: 10, lon: 10 });
      // With no save at all this is undefined, which differs from the expected true, so a missing
      // entry fails here as well.
      const marksName = listRecordSaves('location', 'Lantern Rock')[0]?.changedFields.includes('name');
      return finds([entriesOf('location', 'Lantern Rock'), marksName], [MADE_ON_MAP, true]);
    },
  );
  await attempt('map:createPlaceFromRef — ONE entry, You · made on the map', async () => {
    await createPlaceFromRef(graph, { name: 'Customs Pier', ref: 'The low stone pier past the customs shed' });
    return finds(entriesOf('location', 'Customs Pier'), MADE_ON_MAP);
  });
  await attempt(
    'map:promoteToBible — ONE entry for the approved map-only place; nothing for a skipped one',
    async () => {
      // Counting the whole table catches an entry written under any name. Two places are asked
      // for, but Customs Pier already got its Location in the check before, so the expected result
      // is one promoted name and a rise of 1.
      const before = countRowsOf('record_saves');
      const { promoted } = await promoteMapPlaces(graph, [WHARF, 'Customs Pier']);
      return finds(
        [promoted, entriesOf('location', WHARF), countRowsOf('record_saves') - before],
        [[WHARF], MADE_ON_MAP, 1],
      );
    },
  );
  await attempt(
    'timeline:mintCharacters — ONE entry for the minted mover (the map’s editor: made on the map)',
    async () => {
      const name = 'Lamplighter 94';
      // The two calls run in order. The first mints the name and answers with it; the second finds
      // it there and answers with an empty list, and the History must still hold a single entry.
      const made = [await mintMissingCharacters(graph, [name]), await mintMissingCharacters(graph, [name])];
      return finds([made, entriesOf('character', name)], [[[name], []], MADE_ON_MAP]);
    },
  );
  await attempt('map:commitDrop (add-to-source) — the minted mover starts its History', async () => {
    // The event id ties the planted scene to the drop below, so both must use the same one. The
    // dropped character exists nowhere yet, which is what makes the drop mint it.
    const [eventId, entityRef] = ['derived:noloc94', 'Drifter 94'];
    plantScene(94, [], { id: eventId });
    const { reason } = await commitPlaceDrop(graph, {
      eventId,
      seqIndex: 94,
      entityKind: 'character',
      entityRef,
      settingRef: '',
      reason: 'no-location',
      placeCandidates: [STEPS],
      placeName: STEPS,
      arm: 'add-to-source',
      title: '',
    });
    // A drop without a reason counts as ok. The target place was merely planted, and its empty
    // list shows that being dropped on writes no Location entry.
    return finds(
      [reason ?? 'ok', entriesOf('character', entityRef), entriesOf('location', STEPS)],
      ['ok', MADE_ON_MAP, []],
    );
  });
}

async function checkRemoval({ graph, media, attempt }: HistoryCheck): Promise<void> {
  /** Answers whether it was in canon. */
  async function makeAndDelete(name: string, description: string): Promise<unknown> {
    await savedWrite('location', name, () => createLocationRows(graph, { name, description }));
    // Read between the two writes, since after the delete there is no row left to ask.
    const wasCanon = savedRowOf('location', name)?.inCanon;
    await deletedWrite('location', name, () => deleteLocationRows(graph, name));
    return wasCanon;
  }

  await attempt(
    'map:removeNewPlace — a `deleted` entry (on the map), listed in Deleted; Bring it back says the place stays gone',
    async () => {
      // This place stays deleted when the check ends, and the bring-back check further down
      // depends on that.
      const { placeId } = await createPlaceAtPoint(graph, { name: GULL, lat: 12, lon: 12 });
      await removeNewPlace(graph, placeId ?? '');
      const saysSo = previewBringBack('location', GULL, media).notRestored.some(({ field }) => field === 'mapPlace');
      return finds(
        [entriesOf('location', GULL), listedAs(GULL).length, saysSo],
        [[...MADE_ON_MAP, 'deleted/map'], 1, true],
      );
    },
  );
  await attempt('…a refused remove (a place not made on the map) writes nothing', async () => {
    // The wharf was planted, not made by createPlaceAtPoint, so the remove must answer false. Its
    // one expected entry is the promotion from the making checks, which therefore have to run
    // first.
    const { ok } = await removeNewPlace(graph, WHARF);
    return finds([ok, entriesOf('location', WHARF)], [false, MADE_ON_MAP]);
  });
  await attempt(
    'ruling (a) AT THE CREATE: a Location deleted in the Writer’s Room, then one of its name made on the map',
    async () => {
      // Once the name is used again, the deleted record is looked up under its marked name. The
      // new record must start with a single map entry, the plain name must be absent from Deleted,
      // and the old History must end in its deletion under the marked name.
      const [name, marked] = ['Harbour 94', markedName('Harbour 94')];
      await makeAndDelete(name, 'the old harbour');
      await createPlaceAtPoint(graph, { name, lat: 13, lon: 13 });
      const isTaken = listedAs(marked).map(({ nameTakenNow }) => nameTakenNow);
      return finds(
        [entriesOf('location', name), listedAs(name), isTaken, entriesOf('location', marked).at(-1)],
        [MADE_ON_MAP, [], [false], 'deleted/act'],
      );
    },
  );
  await attempt(
    'Bring it back: a provisional Location made on the map comes back PROVISIONAL, its mark with it',
    async () => {
      // The preview has to be taken before bringBack, while the record is still deleted. It must
      // promise inCanon as false and must not also list that field as not restored.
      const { changes, notRestored } = previewBringBack('location', GULL, media);
      const name = await bringBack(graph, 'location', GULL, media);
      // Rows are read by the name bringBack answers with. Saves come oldest first, so the last one
      // is the restore itself.
      const [row, last] = [savedRowOf('location', name), listRecordSaves('location', name).at(-1)];
      const previewed = [
        changes.find(({ field }) => field === 'inCanon')?.then,
        notRestored.some(({ field }) => field === 'inCanon'),
      ];
      return finds(
        [previewed, row?.inCanon, row?.canonSetBy, last?.source, last?.snapshot.inCanon],
        [[false, false], false, 'map:open-ground', 'restored', false],
      );
    },
  );
  await attempt(
    '…and a CANON record deleted in the Writer’s Room comes back canon (never more, never less); no tool wrote it',
    async () => {
      const name = 'Beacon 94';
      const wasCanon = await makeAndDelete(name, 'a beacon');
      await bringBack(graph, 'location', name, media);
      // An ordinary edit follows the restore, so the check covers both: neither may leave a save
      // whose source is tool, and the record must still be in canon afterwards.
      await saveLocationEdits(graph, name, { description: 'a beacon, lit' });
      const byTool = listRecordSaves('location', name).filter(({ source }) => source === 'tool');
      return finds([wasCanon, savedRowOf('location', name)?.inCanon, byTool], [true, true, []]);
    },
  );
}

/** Whatever makes or removes a record on the map writes one entry that says so. */
export async function checkMapMadeRecords(check: HistoryCheck): Promise<void> {
  // Planting comes before both groups, because promotion and the add-to-source drop each need a
  // place that is already there.
  for (const name of [WHARF, STEPS]) plantPlace(name);
  await checkMaking(check);
  await checkRemoval(check);
}
