/*
 * Deletes, re-creates, disowns and restores characters, and checks what History lists, what the
 * preview promises and what bringBack really restores. Each attempt returns found and expected
 * values through `finds`. Most names belong to one attempt, but Gus is disowned in one and put
 * back in the next, so those two keep their order. checkAttribution then upgrades entries of the
 * old form, and must do so before it looks for blank attributions in the whole table.
 */
import type { HistoryKind } from '../../../shared/types/facts/history';
import { getRawDatabase, migrateRecordSaveProvenance } from '../../db/database';
import { listRecordSaves } from '../../db/queries/history/recordSaves';
import { savedRowOf } from '../../db/queries/history/savedForms';
import { disownedRunOf } from '../../db/queries/identity/disownedNames';
import { countRowsOf, insertRow, rowOf } from '../../db/queries/identity/tableRows';
import { upsertCharacterProfile } from '../../db/queries/records/characters/characterProfiles';
import { listRelationshipsFor } from '../../db/queries/records/characters/characterRelationships';
import { notedWrite } from '../../services/history/notedWrites';
import { deletedWrite, savedWrite } from '../../services/history/savedWrites';
import { disownSubjectInApp } from '../../services/identity/disown';
import { putBackDisowned } from '../../services/identity/putBackDisowned';
import { deleteCharacterRows } from '../../services/records/characters/characters';
import { addCharacterRelationshipRows } from '../../services/records/characters/characterTies';
import { writeRoleRows } from '../../services/records/roleRefGraph';
import { bringBack, previewBringBack } from '../../services/restore/bringBack';
import { rebuildGraphReplacingAll } from '../../services/series/GraphRebuilder';
import { entriesOf, finds, type HistoryCheck, listedAs, makeCharacter, markedName } from './historyCheck';

const occupationOf = (name: string) => savedRowOf('character', name)?.occupation;

/** A deleted record comes back with what still can, and a name that is used again starts a History of its own. */
export async function checkDeletedRecords({ graph, media, attempt }: HistoryCheck): Promise<void> {
  // The delete runs inside deletedWrite so that History gets the 'deleted/act' entry that the
  // checks below look for.
  const remove = (name: string) => deletedWrite('character', name, () => deleteCharacterRows(graph, name));

  await attempt(
    'a tie to a character deleted since is NAMED in the preview, and the record still comes back',
    async () => {
      await makeCharacter(graph, 'Rook');
      await makeCharacter(graph, 'Quill', { occupation: 'a clerk' });
      await savedWrite('character', 'Quill', () =>
        addCharacterRelationshipRows(graph, 'Quill', 'Rook', 'KNOWS', 'human'),
      );
      // Quill goes first, while the tie to Rook still stands; by the time of the preview the other
      // end of that tie is gone.
      for (const name of ['Quill', 'Rook']) await remove(name);
      const namesRook = previewBringBack('character', 'Quill', media).skippedTies.map(({ reason }) =>
        reason.includes('Rook'),
      );
      await bringBack(graph, 'character', 'Quill', media);
      // The single `true` means that exactly one tie was skipped and that its reason names Rook.
      return finds([namesRook, occupationOf('Quill'), listRelationshipsFor('Quill')], [[true], 'a clerk', []]);
    },
  );

  await attempt(
    'ruling (a): the new Bellamy starts its OWN History; the deleted one is set aside under a marked name',
    async () => {
      await makeCharacter(graph, 'Bellamy');
      await remove('Bellamy');
      await makeCharacter(graph, 'Bellamy');
      // The new Bellamy has just the entry of its own making and isn't listed as deleted. The
      // older one keeps both its entries, made and deleted, under the marked name.
      return finds(
        ['Bellamy', markedName('Bellamy')].map((ref) => [entriesOf('character', ref), listedAs(ref).length]),
        [
          [['yours/writers_room'], 0],
          [['yours/writers_room', 'deleted/act'], 1],
        ],
      );
    },
  );

  await attempt(
    'ruling (a): a name re-made with no History is said in the list, and Bring it back comes back beside it',
    async () => {
      await makeCharacter(graph, 'Hale', { occupation: 'a smith' });
      await remove('Hale');
      // This writes the profile without savedWrite, so the name is in use again but no new History
      // begins, unlike Bellamy's.
      upsertCharacterProfile({ name: 'Hale', occupation: 'made on the map' });
      const isTaken = listedAs('Hale').map(({ nameTakenNow }) => nameTakenNow);
      const { comesBackAs } = previewBringBack('character', 'Hale', media);
      const name = await bringBack(graph, 'character', 'Hale', media);
      // The preview and the restore have to agree on the marked name, and the Hale made on the map
      // must keep its own occupation.
      return finds(
        [isTaken, comesBackAs, name, occupationOf(name), occupationOf('Hale')],
        [[true], markedName('Hale'), markedName('Hale'), 'a smith', 'made on the map'],
      );
    },
  );

  await attempt('ruling (b): a disowned record is listed, marked Disowned; Bring it back refuses it', async () => {
    await makeCharacter(graph, 'Gus');
    await notedWrite('disown', () => disownSubjectInApp('character', { disown: 'Gus', reason: 'a misreading' }));
    // A refusal becomes text here. If the restore went through, it would answer a name without the
    // word 'proposed', and the check would fail just the same.
    const refusal = await bringBack(graph, 'character', 'Gus', media).catch(String);
    return finds([listedAs('Gus').map(({ disowned }) => disowned), refusal.includes('proposed')], [[true], true]);
  });

  await attempt(
    'ruling (b): Put back as proposed — the Disown undone (row back, mark lifted), NOT in canon, and noted',
    async () => {
      // Needs Gus as the attempt before left him. putBackDisowned isn't handed the graph, so the
      // rebuild brings the graph level with the rows.
      await putBackDisowned('character', 'Gus');
      await rebuildGraphReplacingAll(graph);
      const lastAct = listRecordSaves('character', 'Gus').at(-1)?.act;
      return finds(
        [savedRowOf('character', 'Gus')?.inCanon, disownedRunOf('character', 'Gus'), listedAs('Gus'), lastAct],
        [false, null, [], 'undo'],
      );
    },
  );
}

/** Entries from before there was a who and a how, by their ids. */
const OLD_ENTRIES = {
  imported: { source: 'imported', act: null, becomes: 'unknown×imported' },
  note: { source: 'yours', act: 'canon', becomes: 'author×act' },
  restored: { source: 'restored', act: null, becomes: 'author×restored' },
  tool: { source: 'tool', act: null, becomes: 'tool×derived' },
  yours: { source: 'yours', act: null, becomes: 'author×writers_room' },
};

export async function checkAttribution({ graph, attempt }: HistoryCheck): Promise<void> {
  const kind: HistoryKind = 'role';
  await attempt(
    "WHO × SOURCE: old entries get who and how by Olwyn's ruling, and a second pass changes nothing",
    async () => {
      const entry = {
        subject_kind: kind,
        subject_ref: 'Old Role 94',
        snapshot: '{}',
        changed_fields: '[]',
        saved_at: '2026-01-01',
      };
      // The rows go in without who or method, as old entries have them. Source alone doesn't
      // settle the outcome: 'yours' becomes author×writers_room, but with the act 'canon' it
      // becomes author×act.
      for (const [id, { source, act }] of Object.entries(OLD_ENTRIES)) {
        insertRow('record_saves', { ...entry, id: `old94-${id}`, source, act });
      }
      // Migrates and reads the rows back. Any who_name is appended, so an entry that was given a
      // name would no longer match.
      function migrate(): string[] {
        migrateRecordSaveProvenance(getRawDatabase());
        const rows = Object.keys(OLD_ENTRIES).map((id) => rowOf('record_saves', { id: `old94-${id}` }));
        return rows.map((row) => `${row?.who}×${row?.method}${row?.who_name ?? ''}`);
      }
      const expected = Object.values(OLD_ENTRIES).map(({ becomes }) => becomes);
      // The first call does the upgrade and the second runs over rows already upgraded; both must
      // give the same list.
      return finds([migrate(), migrate()], [expected, expected]);
    },
  );

  await attempt(
    '…a Writer’s Room Save writes You · typed in the Writer’s Room; every entry in this series now says WHO and SOURCE',
    async () => {
      await savedWrite(kind, 'Ferry Master', () => writeRoleRows(graph, 'Ferry Master', 'runs the ferry'));
      // Counts over the whole table, so it also covers the old entries, which had neither value
      // until the attempt above migrated them. A row lacking both counts twice, but only 0 passes.
      const blank = countRowsOf('record_saves', { who: null }) + countRowsOf('record_saves', { method: null });
      const entries = listRecordSaves(kind, 'Ferry Master').map(({ who, method }) => `${who}×${method}`);
      return finds([entries, blank], [['author×writers_room'], 0]);
    },
  );
}
