/*
 * Checks what History records for edits and what a restore brings back. A secret and a character
 * are prepared first, the character through a create, a rename, a canon change and an edit, so
 * that its saves differ in known ways. Each attempt then compares the saves and the current row
 * with what the action should have left. The last three attempts must keep their order, because
 * each begins from the state the one before it left.
 */
import type { SavedForm } from '../../../shared/types/facts/history';
import type { CharacterTie } from '../../../shared/types/records/character';
import { listFactsForSubject } from '../../db/queries/facts/bibleFacts';
import { setSubjectsCanonicalByIds } from '../../db/queries/facts/subjectQueue';
import { listRecordSaves } from '../../db/queries/history/recordSaves';
import { savedRowOf } from '../../db/queries/history/savedForms';
import type { GraphClient } from '../../services/graph/GraphClient';
import { notedWrite } from '../../services/history/notedWrites';
import { savedWrite } from '../../services/history/savedWrites';
import { renameCharacterSaved } from '../../services/identity/rename';
import { applyCharacterListsRows, saveCharacterEdits } from '../../services/records/characters/characterEdits';
import { createCharacter, createCharacterRows } from '../../services/records/characters/characters';
import { createSecretRows, saveSecretEdits } from '../../services/records/secretGraph';
import { restoreSave } from '../../services/restore/restore';
import { previewRestore } from '../../services/restore/restorePlan';
import { rebuildGraphReplacingAll } from '../../services/series/GraphRebuilder';
import { describeSaves, type HistoryCheck, makeCharacter } from './historyCheck';

/** A pilot who had another name, and is a smuggler now. */
async function makeRhea(graph: GraphClient): Promise<void> {
  // Tobin is created first, since the tie added below points to him.
  await createCharacter(graph, { name: 'Tobin' });
  // One savedWrite wraps both row writers. The restore check goes back to place 0 and expects
  // occupation, skill and tie together, so splitting this into two writes would break it.
  await savedWrite('character', 'Rhea', () => {
    createCharacterRows(graph, { name: 'Rhea', occupation: 'a pilot' });
    applyCharacterListsRows(graph, 'Rhea', {
      addSkills: [{ name: 'Flying', level: 'expert' }],
      addTies: [{ from: 'Rhea', to: 'Tobin', type: 'KNOWS' }],
    });
  });
  // The rename comes after the first save, so that save still holds a tie from Rhea. Restoring it
  // has to yield a tie from Rhea Stone.
  await renameCharacterSaved('Rhea', 'Rhea Stone');
  await rebuildGraphReplacingAll(graph);
  // The restore to place 0 must leave this flag false, which shows that canon is not taken from
  // the old save.
  await notedWrite('canon', () => setSubjectsCanonicalByIds(['character|Rhea Stone'], false, 'human'));
  // Replaces everything the restore check looks for: the occupation changes, Flying gives way to
  // Sailing and the tie goes. Without that, a restore that did nothing could pass.
  await saveCharacterEdits(
    graph,
    'Rhea Stone',
    { occupation: 'a smuggler' },
    {
      removeSkills: ['Flying'],
      addSkills: [{ name: 'Sailing', level: 'novice' }],
      removeTies: [{ from: 'Rhea Stone', to: 'Tobin', type: 'KNOWS' }],
    },
  );
}

/**
 * Gives text such as "Rhea Stone>Tobin:KNOWS", with several ties joined by commas, so one tie too
 * many also fails the comparison. The relationships field must hold an array, as the cast does not
 * check it.
 */
const tiesOf = ({ relationships }: SavedForm): string =>
  (relationships as CharacterTie[]).map(({ from, to, type }) => `${from}>${to}:${type}`).join();

/** An edit in an editor, and restoring a record to an old save and back again. */
export async function checkSavedEdits({ graph, attempt }: HistoryCheck): Promise<void> {
  await savedWrite('secret', 'The Hidden Heir', () => createSecretRows(graph, { name: 'The Hidden Heir' }));
  await makeRhea(graph);

  await attempt('secret: an edit through the door is a Yours save, and Door 3 records it', async () => {
    const secret = ['secret', 'The Hidden Heir'] as const;
    const countAuthored = () => listFactsForSubject(...secret).filter(({ origin }) => origin === 'authored').length;
    // Both baselines are read before the edit. The edit must add exactly one save, but may add
    // more than one authored fact.
    const [authored, saves] = [countAuthored(), listRecordSaves(...secret).length];
    await saveSecretEdits(graph, 'The Hidden Heir', { leverage: 'a letter' });
    const history = listRecordSaves(...secret);
    const last = history.at(-1);
    return [
      history.length === saves + 1 &&
        last?.source === 'yours' &&
        last.changedFields.join() === 'leverage' &&
        countAuthored() > authored,
      `${describeSaves(history)} · authored facts ${authored} → ${countAuthored()}`,
    ];
  });

  await attempt('canon: noted "canon", no "tool" save, the Save marks only the author\'s field', async () => {
    await makeCharacter(graph, 'Odile', { occupation: 'a pilot' });
    await notedWrite('canon', () => setSubjectsCanonicalByIds(['character|Odile'], false, 'human'));
    await saveCharacterEdits(graph, 'Odile', { occupation: 'a river pilot' });
    const history = listRecordSaves('character', 'Odile');
    // Saves are listed oldest first, so the canon note should come before the edit. With only one
    // entry, save is undefined and the check fails without throwing.
    const [note, save] = history.slice(-2);
    return [
      history.every(({ source }) => source === 'yours') &&
        note?.act === 'canon' &&
        save?.act === null &&
        save.changedFields.join() === 'occupation',
      describeSaves(history),
    ];
  });

  const rhea = ['character', 'Rhea Stone'] as const;
  const history = () => listRecordSaves(...rhea);
  const now = () => savedRowOf(...rhea) ?? {};
  // The place is an index for at: 0 is the oldest save and -1 the newest. The list is read anew on
  // each call, because a restore that changes something adds a save and shifts the negative
  // places.
  const restoreTo = (place: number) => restoreSave(graph, ...rhea, history().at(place)?.id ?? '');

  await attempt(
    'R-3 — restoring brings back skills and ties (the old name mapped to the new), canon and the name stay as they are',
    async () => {
      const saves = history().length;
      const restored = await restoreTo(0);
      const { occupation, skills, inCanon, name } = now();
      return [
        restored?.source === 'restored' &&
          occupation === 'a pilot' &&
          JSON.stringify(skills) === '[{"name":"Flying","level":"expert"}]' &&
          tiesOf(now()) === 'Rhea Stone>Tobin:KNOWS' &&
          inCanon === false &&
          name === 'Rhea Stone' &&
          history().length === saves + 1,
        `occupation ${occupation} · skills ${JSON.stringify(skills)} · ties ${tiesOf(now())} · inCanon ${inCanon} · ${describeSaves(history())}`,
      ];
    },
  );

  await attempt('C2 — come forward: restoring the save before the restore returns the record to it', async () => {
    // The newest save is now the restore itself, so -2 is the smuggler edit just before it. With
    // -1 the record would stay a pilot.
    await restoreTo(-2);
    const { occupation, skills } = now();
    return [
      occupation === 'a smuggler' && JSON.stringify(skills) === '[{"name":"Sailing","level":"novice"}]',
      `occupation ${occupation} · ${JSON.stringify(skills)}`,
    ];
  });

  await attempt('an entry identical to now: nothing to restore, nothing written', async () => {
    const saves = history().length;
    const { changes } = previewRestore(...rhea, history().at(-1)?.id ?? '');
    // The newest save came from the restore in the previous attempt and equals the current row.
    // The preview must list no changes, and restoreSave must return null without adding an entry.
    const restored = await restoreTo(-1);
    return [changes.length === 0 && restored === null && history().length === saves];
  });
}
