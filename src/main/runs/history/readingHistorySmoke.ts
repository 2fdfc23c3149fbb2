import { randomUUID } from 'node:crypto';
import type { RecordSave } from '../../../shared/types/facts/history';
import type { DocumentWho } from '../../../shared/types/ingestion/document';
import { getDocumentWho, setDocumentWho } from '../../db/queries/facts/documents';
import { listRecordSaves } from '../../db/queries/history/recordSaves';
import { savedRowOf } from '../../db/queries/history/savedForms';
import { openRun } from '../../db/queries/ingestion/ingestionRuns';
import type { GraphClient } from '../../services/graph/GraphClient';
import { promotedWrite } from '../../services/history/notedWrites';
import { listDeletedRecords } from '../../services/history/readHistory';
import { deletedWrite, savedWrite } from '../../services/history/savedWrites';
import { dispositionForHand } from '../../services/ingestion/ingestDisposition';
import { intakeAndChunk } from '../../services/ingestion/intake/intakeAndChunk';
import { runPromotion } from '../../services/ingestion/promotion';
import {
  createCharacter,
  deleteCharacterRows,
  updateCharacterRows,
} from '../../services/records/characters/characters';
import { chunkHolding, revealed, seedCandidate, seedDocument } from '../ingestion/kit';
import { allHold, matches, type Verdict } from '../kit/verdicts';
import { describeSaves, type HistoryCheck, sameAsRow } from './historyCheck';

const PERSON = { who: 'person', whoName: 'Ines Marlowe' } as const;
const MODEL = { who: 'llm', whoName: 'qwen3.5:latest' } as const;
const BY_PERSON = { ...PERSON, method: 'manuscript' };
const BY_NOBODY = { who: 'unknown', method: 'imported' };
const BY_AUTHOR = { who: 'author', method: 'writers_room' };

const entriesOf = (name: string): RecordSave[] => listRecordSaves('character', name);

/** The History of a character has just these entries, and the last is the record as it stands. */
function historyIs(name: string, ...wanted: Record<string, unknown>[]): Verdict {
  const entries = entriesOf(name);
  return allHold(
    [
      entries.length === wanted.length && sameAsRow(entries.at(-1), savedRowOf('character', name)),
      describeSaves(entries),
    ],
    ...entries.map((entry, index) => matches({ ...entry.snapshot, ...entry }, wanted[index] ?? {})),
  );
}

/** Reads a new text by that writer, which gives each character an occupation, and promotes what it says. */
async function readText(
  graph: GraphClient,
  writer: DocumentWho,
  materialKind: 'prose' | 'chapter_draft',
  occupations: Record<string, string>,
): Promise<void> {
  const runId = randomUUID();
  const quoteOf = (name: string): string => `${name} is the ${occupations[name]}.`;
  const documentId = seedDocument(`Text ${runId}`, `${Object.keys(occupations).map(quoteOf).join('\n')}\n`);
  setDocumentWho(documentId, writer);
  const disposition = dispositionForHand('author');
  openRun({ id: runId, kind: 'ingest', hand: 'author', materialKind, disposition, provider: 'anthropic' });
  for (const [name, occupation] of Object.entries(occupations)) {
    const quote = quoteOf(name);
    const source = { documentId, sourceChunkId: chunkHolding(documentId, quote), runId };
    seedCandidate(
      'character',
      name,
      { name, occupation },
      { ...source, fieldProvenance: [revealed('occupation', quote)] },
    );
  }
  await promotedWrite((report) => runPromotion(graph, undefined, report));
}

const editByHand = (graph: GraphClient, name: string, occupation: string): Promise<unknown> =>
  savedWrite('character', name, () => updateCharacterRows(graph, name, { occupation }, 'human'));

/** A reading writes History only where it changes a record, and names whoever wrote the text. */
export async function checkReadingHistory({ graph, attempt }: HistoryCheck): Promise<void> {
  const [corwin, tansy, brindle, wendel, hobart] = ['Corwin 94', 'Tansy 94', 'Brindle 94', 'Wendel 94', 'Hobart 94'];
  console.log('— 94-03: who wrote the text; a read writes History only where it changes a record');

  await attempt(
    'a WHO given at intake lands on the document; none given leaves it NULL (never asked), never "you"',
    async () => {
      const asked = await intakeAndChunk({ text: 'A short text 94-03, asked.', title: 'Asked 94-03', who: PERSON });
      const silent = await intakeAndChunk({ text: 'A short text 94-03, never asked.', title: 'Silent 94-03' });
      return matches(
        { asked: getDocumentWho(asked.documentId), silent: getDocumentWho(silent.documentId) },
        { asked: PERSON, silent: null },
      );
    },
  );
  await attempt(
    '🔄 94-04: a read that MAKES a record writes its FIRST entry, naming its text (every filled field marked)',
    async () => {
      await readText(graph, PERSON, 'prose', { [corwin]: 'seal-bearer', [tansy]: 'esquire' });
      const marksBoth = (name: string): Verdict => [
        ['name', 'occupation'].every((field) => entriesOf(name)[0]?.changedFields.includes(field)),
        name,
      ];
      return allHold(...[corwin, tansy].flatMap((name) => [marksBoth(name), historyIs(name, BY_PERSON)]));
    },
  );
  const readAsGardener = async (): Promise<Verdict> => {
    await readText(graph, MODEL, 'chapter_draft', { [corwin]: 'gardener' });
    const change = { ...MODEL, method: 'chapter_draft', changedFields: ['occupation'] };
    return historyIs(corwin, { ...BY_PERSON, occupation: 'seal-bearer' }, change);
  };
  await attempt(
    'a later read that CHANGES it writes ONE change entry naming this text, after the first entry naming the FIRST',
    readAsGardener,
  );
  await attempt('…the same text read again changes nothing and writes nothing', readAsGardener);
  await attempt(
    'her first Writer’s Room edit of a read record: its first entry names its text, and no lazy entry is added',
    async () => {
      await editByHand(graph, tansy, 'knight of the Weald');
      return historyIs(tansy, BY_PERSON, BY_AUTHOR);
    },
  );
  await attempt('…a record with no evidence trail keeps Unknown · imported', async () => {
    await createCharacter(graph, { name: brindle, occupation: 'pony' });
    await editByHand(graph, brindle, 'brave pony');
    return historyIs(brindle, BY_NOBODY, BY_AUTHOR);
  });
  await attempt(
    '…a record she typed herself that a read then changes: the as-it-was entry does NOT name the new text',
    async () => {
      await createCharacter(graph, { name: wendel, occupation: 'fool' });
      await readText(graph, PERSON, 'prose', { [wendel]: 'guard of the Keep' });
      return historyIs(wendel, BY_NOBODY, BY_PERSON);
    },
  );
  await attempt(
    'ruling (a) at a read: a deleted namesake is set aside; the new record starts its OWN History (one entry)',
    async () => {
      await createCharacter(graph, { name: hobart, occupation: 'gardener' });
      await deletedWrite('character', hobart, () => deleteCharacterRows(graph, hobart));
      await readText(graph, PERSON, 'prose', { [hobart]: 'mayor' });
      const aside = listDeletedRecords().filter(
        ({ kind, ref }) => kind === 'character' && ref.startsWith(`${hobart} (`),
      );
      return allHold(historyIs(hobart, { ...BY_PERSON, occupation: 'mayor' }), [
        aside.length === 1,
        `aside ${aside.map(({ ref }) => ref)}`,
      ]);
    },
  );
}
