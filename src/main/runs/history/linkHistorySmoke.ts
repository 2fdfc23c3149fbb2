/*
 * Performs links, persona answers, tie edits, ratifications, a map confirmation and Lexicon
 * changes through the real services, and compares the saves each adds to the records' Histories.
 * Where two records are involved, `entriesAdded` counts the saves on both, runs the act and
 * returns what came after, so those checks don't depend on how long a History already is. Link
 * state does carry over: an unlink needs the link made before it, and a repeated unlink must find
 * nothing to do. The older-saves check uses a character made by the faces check, so the exported
 * function awaits the checks in order.
 */
import { isDeepStrictEqual as same } from 'node:util';
import type { HistoryKind, RecordSave } from '../../../shared/types/facts/history';
import {
  getFact,
  listFactsForSubject,
  ratifyFactsByIds,
  setFactRatified,
  upsertFact,
} from '../../db/queries/facts/bibleFacts';
import { insertRecordSave, listRecordSaves } from '../../db/queries/history/recordSaves';
import { savedRowOf } from '../../db/queries/history/savedForms';
import { upsertPlace } from '../../db/queries/map/mapPlaces';
import { listRelationshipsFor } from '../../db/queries/records/characters/characterRelationships';
import { notedWrite } from '../../services/history/notedWrites';
import { listDeletedRecords } from '../../services/history/readHistory';
import { savedWrite } from '../../services/history/savedWrites';
import { setPlaceCanonWithBible } from '../../services/map/places/mapMadeLocations';
import { createPlaceAtPoint } from '../../services/map/places/placeAtPoint';
import { saveCharacterEdits } from '../../services/records/characters/characterEdits';
import { updateCharacterRows } from '../../services/records/characters/characters';
import {
  clearPersonaRuling,
  linkPersonaPair,
  rulePersonaPair,
  unlinkPersonaPair,
} from '../../services/records/characters/characterVariants';
import { removeLexiconTerm, saveLexiconTerm } from '../../services/records/lexicon';
import { createLocationRows, unlinkLocationVariants } from '../../services/records/locationGraph';
import { linkEntityVariantPair } from '../../services/records/variants/variantRecords';
import { bringBack } from '../../services/restore/bringBack';
import { restoreSave } from '../../services/restore/restore';
import { previewRestore } from '../../services/restore/restorePlan';
import { describeSaves, type HistoryCheck, makeCharacter, sameAsRow } from './historyCheck';

/**
 * Readonly, so that the constant tuples below can be passed as they are. The first name's saves
 * come back as `own`, the second's as `other`.
 */
type Pair = readonly [string, string];

const HALLS = ['Tide Hall', 'Tide Hall (drowned)'] as const;
/**
 * Lomax stands first, so the face checks compare his snapshot and stored row; Ambrose is the name
 * expected inside his links.
 */
const FACES = ['Lomax 94', 'Ambrose 94'] as const;
const [LOMAX, AMBROSE] = FACES;
const [MERCIER, TARRANT] = ['Mercier 94', 'Tarrant 94'];

const lastOf = (kind: HistoryKind, ref: string): RecordSave | undefined => listRecordSaves(kind, ref).at(-1);
/**
 * Tests two things at once: there is exactly one save, and it marks exactly this field. No saves,
 * two saves, or one save with a second field all give false.
 */
const marksOnly = (field: string, saves: RecordSave[]): boolean =>
  same(
    saves.map((save) => save.changedFields),
    [[field]],
  );

/** The entries that an act adds to the Histories of two records. */
async function entriesAdded(
  kind: HistoryKind,
  pair: Pair,
  act: () => Promise<unknown>,
): Promise<[RecordSave[], RecordSave[]]> {
  // Lengths are taken before the act and used as slice positions after it: with 3 saves before and
  // 4 after, the result is the fourth. This holds because saves are listed oldest first.
  const [first, second] = pair.map((ref) => listRecordSaves(kind, ref).length);
  await act();
  return [listRecordSaves(kind, pair[0]).slice(first), listRecordSaves(kind, pair[1]).slice(second)];
}

/** Saves a change of what stands between two records, as their editors do. */
const saveOnBoth = (kind: HistoryKind, pair: Pair, change: (one: string, other: string) => void) =>
  entriesAdded(kind, pair, () => savedWrite(kind, pair[0], () => change(...pair), { alsoRefs: [pair[1]] }));

/**
 * Fixes the actor, so that linking takes two names like the other changes handed to `saveOnBoth`.
 */
const linkFaces = (one: string, other: string) => linkPersonaPair(one, other, 'human');

async function checkRealities({ graph, attempt }: HistoryCheck): Promise<void> {
  const [hall, drowned] = HALLS;
  // Gives each hall a first save, so that the link noted next is an entry on top of an existing
  // History.
  for (const name of HALLS)
    await savedWrite('location', name, () => createLocationRows(graph, { name, description: name }));

  await attempt('a link made by an act is noted on BOTH ends (the link is part of each record now)', async () => {
    // Goes through the noting wrapper and not `savedWrite`, so the entry is expected to carry the
    // act `variant`, on both halls.
    await notedWrite('variant', () => linkEntityVariantPair('location', hall, drowned, 'human'));
    const last = lastOf('location', hall);
    return [
      last?.act === 'variant' &&
        lastOf('location', drowned)?.act === 'variant' &&
        marksOnly('realities', [last]) &&
        same(last.snapshot.realities, [drowned]),
      describeSaves(listRecordSaves('location', hall)),
    ];
  });

  await attempt(
    'unlink on the reality axis: ONE save on each end marking the link, the row as persisted, no "Changed by the tool"',
    async () => {
      // Undoes the link of the attempt above. The search for a `tool` source runs over the hall's
      // whole History, so it covers the noted link as well as this save.
      const [own, other] = await saveOnBoth('location', HALLS, unlinkLocationVariants);
      return [
        marksOnly('realities', own) &&
          marksOnly('realities', other) &&
          own[0]?.source === 'yours' &&
          listRecordSaves('location', hall).every(({ source }) => source !== 'tool') &&
          sameAsRow(own[0], savedRowOf('location', hall)),
        HALLS.map((name) => describeSaves(listRecordSaves('location', name))).join(' | '),
      ];
    },
  );

  // The pair was unlinked just before, so this second unlink changes neither record, and neither
  // History may grow.
  await attempt('…unlinking a pair that is not linked writes nothing', async () => [
    same(await saveOnBoth('location', HALLS, unlinkLocationVariants), [[], []]),
  ]);
}

async function checkFaces({ graph, attempt }: HistoryCheck): Promise<void> {
  for (const name of FACES) await makeCharacter(graph, name);
  // Runs one change on both characters and checks it from Lomax's side: his snapshot must hold the
  // expected value and equal his stored row. For Ambrose, the marked field is enough.
  const faceCase = (label: string, change: (one: string, other: string) => void, field: string, expected: unknown[]) =>
    attempt(label, async () => {
      const [own, other] = await saveOnBoth('character', FACES, change);
      return [
        marksOnly(field, own) &&
          marksOnly(field, other) &&
          own[0]?.source === 'yours' &&
          same(own[0].snapshot[field], expected) &&
          sameAsRow(own[0], savedRowOf('character', LOMAX)),
        describeSaves(listRecordSaves('character', LOMAX)),
      ];
    });

  // The four cases form a chain: link gives ["Ambrose 94"], unlink gives [], an answer adds one
  // ruling, and clearing it gives [] again. Reordering them would leave a change with nothing to
  // change.
  await faceCase('Personas › link: one save on each character, `faces` marked', linkFaces, 'faces', [AMBROSE]);
  await faceCase('Personas › unlink: one save on each, `faces` back to none', unlinkPersonaPair, 'faces', []);
  await faceCase(
    'Personas › "No — two different people" with her reason: one save on each, the answer in the record',
    (one, other) => rulePersonaPair(one, other, 'different', 'two actors', 'human'),
    'faceRulings',
    [{ with: AMBROSE, ruling: 'different', reason: 'two actors' }],
  );
  await faceCase(
    'Personas › clear the answer: one save on each, the answer gone',
    clearPersonaRuling,
    'faceRulings',
    [],
  );
  // Still holds here because no case after the unlink linked the two again; the ruling and its
  // clearing are a separate field.
  await attempt('…unlinking two characters who are not linked writes nothing', async () => [
    same(await saveOnBoth('character', FACES, unlinkPersonaPair), [[], []]),
  ]);
}

async function checkOlderSaves({ graph, media, attempt }: HistoryCheck): Promise<void> {
  const saveOccupation = (name: string, occupation: string) =>
    savedWrite('character', name, () => updateCharacterRows(graph, name, { occupation }, 'human'));

  await attempt(
    'a save written BEFORE the links joined the record raises no false "Changed by the tool" entry',
    async () => {
      // A character of its own, so the hand-made save below does not disturb the Histories that
      // other attempts read.
      const name = 'Old Save 94';
      await makeCharacter(graph, name);
      // Builds a snapshot of the older shape by dropping the three link fields. The two timestamps
      // go as well, as they are not part of a snapshot when `sameAsRow` compares one with its row.
      const { realities, faces, faceRulings, createdAt, updatedAt, ...snapshot } = savedRowOf('character', name) ?? {};
      insertRecordSave({
        subjectKind: 'character',
        subjectRef: name,
        snapshot,
        changedFields: ['occupation'],
        source: 'yours',
      });
      // Counted after the hand-made save, so the edit must add exactly one. If the link fields
      // missing from that snapshot passed for a change, an extra entry would raise the count
      // further.
      const saves = listRecordSaves('character', name).length;
      await saveOccupation(name, 'a clerk');
      const history = listRecordSaves('character', name);
      return [history.length === saves + 1 && history.at(-1)?.source === 'yours', describeSaves(history)];
    },
  );

  await attempt('a restore NAMES a link it does not change, and changes no link', async () => {
    await saveOccupation(LOMAX, 'a cripple');
    // The save to go back to: occupation "a cripple", taken while Lomax has no linked face. The
    // link and "a kingpin" both come after it, so the target differs from the row in two fields.
    const target = lastOf('character', LOMAX)?.id ?? '';
    await saveOnBoth('character', FACES, linkFaces);
    await saveOccupation(LOMAX, 'a kingpin');
    // Asked before the restore, while the row still differs from the target. It must name `faces`
    // as not restored; afterwards the occupation is back and the link to Ambrose still stands.
    const { notRestored } = previewRestore('character', LOMAX, target, media);
    await restoreSave(graph, 'character', LOMAX, target, media);
    const { occupation, faces } = savedRowOf('character', LOMAX) ?? {};
    return [
      notRestored.some(({ field }) => field === 'faces') && occupation === 'a cripple' && same(faces, [AMBROSE]),
      `${JSON.stringify(notRestored)} · faces ${JSON.stringify(faces)}`,
    ];
  });
}

const checkTieDetails = ({ graph, attempt }: HistoryCheck): Promise<void> =>
  attempt(
    'a tie’s details edited in the editor: the row keeps the read’s other details; one save on each end; only what she typed is hers',
    async () => {
      for (const name of [TARRANT, MERCIER]) await makeCharacter(graph, name);
      // Both calls name the same tie and differ in the details alone, so the second is an edit of
      // the first.
      const saveTie = (details: object) =>
        saveCharacterEdits(
          graph,
          MERCIER,
          {},
          { addTies: [{ from: MERCIER, to: TARRANT, type: 'KNOWS', ...details }] },
        );
      await saveTie({ history: 'met in Gilder Row' });
      // Sends a reason without the history given earlier. The row must end up with both, so a
      // detail that is left out may not be cleared. The first save lies outside the count.
      const [own, other] = await entriesAdded('character', [MERCIER, TARRANT], () => saveTie({ reason: 'a wager' }));
      const [tie] = listRelationshipsFor(MERCIER);
      // The reference is built from, to, type, in that order; with the names swapped, no facts of
      // this tie would be found.
      const facts = listFactsForSubject('relationship', `${MERCIER}|${TARRANT}|KNOWS`).map(({ field, origin }) => ({
        field,
        origin,
      }));
      return [
        tie?.history === 'met in Gilder Row' &&
          tie.reason === 'a wager' &&
          marksOnly('relationships', own) &&
          other.length === 1 &&
          facts.find(({ field }) => field === 'reason')?.origin === 'authored',
        `tie ${JSON.stringify(tie)} · facts ${JSON.stringify(facts)} · ${describeSaves(listRecordSaves('character', MERCIER))}`,
      ];
    },
  );

const checkRatification = ({ attempt }: HistoryCheck): Promise<void> =>
  attempt('ratify and un-ratify stamp WHO and WHEN, one and in bulk', async () => {
    // Starts as an inferred, unratified fact, so ratifying it is a real move, and so is taking
    // that back in bulk.
    const { id } = upsertFact({
      subjectKind: 'character',
      subjectRef: TARRANT,
      field: 'occupation',
      assertedValue: 'a gentleman',
      origin: 'inferred',
      confidence: 'high',
      reasoning: 'SAVE_SMOKE 12: a fact to ratify',
    });
    const one = setFactRatified(id, true, 'human');
    const { changed } = ratifyFactsByIds([id], false, 'human');
    // Read again from the database, as the bulk call is used here for its list of changed facts.
    // The stamp remains after un-ratifying: it names who made the latest ruling, in either
    // direction.
    const back = getFact(id);
    return [
      [one, back].every((fact) => fact?.ratifiedBy === 'human' && fact.ratifiedAt) &&
        one?.ratified === true &&
        changed.length === 1 &&
        back?.ratified === false,
      JSON.stringify({ one: [one?.ratifiedBy, one?.ratifiedAt], back: [back?.ratified, back?.ratifiedBy] }),
    ];
  });

const checkMapConfirm = ({ graph, attempt }: HistoryCheck): Promise<void> =>
  attempt(
    'the map’s confirm of a Location it made writes the `canon` note (on the map); a place with no bible row, none',
    async () => {
      const [name, mapOnly] = ['Beacon 94-04', 'Map Only 94-04'];
      const { placeId } = await createPlaceAtPoint(graph, { name, lat: 14, lon: 14 });
      // Stored as a place alone, with no Location behind it, to give the confirmation a case where
      // there is no record to note.
      upsertPlace({ id: 'p94-04-maponly', name: mapOnly, placeKind: 'landmark', lat: 15, lon: 15 });
      // Places are confirmed by id, whereas Histories are read by name, so the two lists here must
      // stay in the same order. The expected result is one `canon` note for the first name and
      // nothing for the second.
      const [added, none] = await entriesAdded('location', [name, mapOnly], async () => {
        for (const id of [placeId ?? '', 'p94-04-maponly']) await setPlaceCanonWithBible(id, true);
      });
      const notes = added.map(({ act, method, snapshot }) => [act, method, snapshot.inCanon]);
      return [
        same(notes, [['canon', 'map', true]]) && none.length === 0,
        describeSaves(listRecordSaves('location', name)),
      ];
    },
  );

const checkLexicon = ({ graph, media, attempt }: HistoryCheck): Promise<void> =>
  attempt('a Lexicon term: its first save, a change, a remove that waits in Deleted, and Bring it back', async () => {
    const term = 'Quorrel 94';
    const definition = { definition: 'a toll paid in salt' };
    // Three saves but two entries: the definition, then nothing for its identical repeat, then the
    // usage. That is why the slice from 1 must be a single save marking `usage`.
    for (const patch of [definition, definition, { usage: 'Rundle Pike' }]) await saveLexiconTerm(term, patch);
    const saves = listRecordSaves('lexicon', term);
    await removeLexiconTerm(term);
    const listed = listDeletedRecords().filter(({ kind, ref }) => kind === 'lexicon' && ref === term);
    // Settled before the term is brought back, since that fills the row again. Both halves count:
    // the row is gone, and the term is listed as deleted exactly once.
    const waited = savedRowOf('lexicon', term) === null && listed.length === 1;
    const cameBackAs = await bringBack(graph, 'lexicon', term, media);
    // The last two entries must be the deletion and then the restoring save, so the return is
    // added to the same History and does not begin a new one.
    const history = listRecordSaves('lexicon', term);
    return [
      marksOnly('usage', saves.slice(1)) &&
        waited &&
        cameBackAs === term &&
        savedRowOf('lexicon', term)?.usage === 'Rundle Pike' &&
        history.at(-1)?.source === 'restored' &&
        history.at(-2)?.act === 'deleted',
      describeSaves(history),
    ];
  });

/** The small acts outside the editors: one entry on each record that they change, and none when they change nothing. */
export async function checkLinkHistory(check: HistoryCheck): Promise<void> {
  console.log('— 94-04: the small doors (links, tie details, ratify, the map confirm, the Lexicon)');
  await checkRealities(check);
  await checkFaces(check);
  // Has to follow the faces check, which creates Lomax and Ambrose and leaves them unlinked, the
  // state its restore attempt starts from.
  await checkOlderSaves(check);
  await checkTieDetails(check);
  await checkRatification(check);
  await checkMapConfirm(check);
  await checkLexicon(check);
}
