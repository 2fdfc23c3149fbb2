import type { InferenceProposal, InferredField } from '../../../../shared/types/ingestion/inference';
import { type EvidenceInput, type FactInput, setFactRatified, upsertFact } from '../../../db/queries/facts/bibleFacts';
import { upsertCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { buildDossier, type CitedDossier } from '../../../services/ingestion/inference/inferenceDossier';
import { createCharacter } from '../../../services/records/characters/characters';
import { storeText } from '../../kit/citedText';

/** A bible of four characters whose facts cite eight lines, and what a model concludes from them. */

export const CASE_BOOK = { title: 'The Lodger of Wick Street', logline: 'A detective reasons.' };

export const DETECTIVE = 'Ambrose Thorne';
export const CABMAN = 'A Passing Cabman';
export const LANDLADY = 'Mrs Pell';
export const CLERK = 'A Clerk Not In The Graph';

const LINES = [
  'He could not bear to be thought mistaken.',
  'Between cases he lay for days without a word.',
  'He came to Wick Street with one trunk and no friend.',
  'He would sooner lose a client than own an error.',
  'The police called on him when they had given up.',
  'A puzzle woke him as coffee wakes other men.',
  'In that first winter he dined alone.',
  'His card said only that he made inquiries.',
];

export const FATAL_FLAW = 'pride';
export const RATIFIED = { assertedValue: 'long-suffering', reasoning: 'The author decided this one herself.' };

export const UNVERIFIABLE = [
  { quote: 'a paraphrase the book never actually printed', charStart: 0, charEnd: 40, locator: 'chunk' },
  { quote: '', charStart: 10, charEnd: 20, locator: 'chunk' },
  { quote: 'off the end of the book entirely', charStart: 99000, charEnd: 99100, locator: 'exact' },
];

export async function seedBible(graph: GraphClient): Promise<void> {
  const text = storeText(CASE_BOOK.title, LINES.join('\n\n'), 'smoke-inference');
  const cite = (...lines: number[]): EvidenceInput[] => lines.map((line) => text.cite(LINES[line] as string));
  const addFact = (subjectRef: string, fact: Pick<FactInput, 'field' | 'assertedValue'> & Partial<FactInput>) =>
    upsertFact({ subjectKind: 'character', subjectRef, origin: 'revealed', confidence: 'high', ...fact });

  const cast: Record<string, Record<string, [value: string, ...lines: number[]]>> = {
    [DETECTIVE]: {
      fatalFlaw: [FATAL_FLAW, 3, 0],
      occupation: ['inquiry agent', 7, 4],
      psychology: ['lives for puzzles', 1, 5],
      arcStartState: ['solitary', 2, 6],
    },
    [CABMAN]: { occupation: ['cabman', 4, 5] },
    [LANDLADY]: { occupation: ['landlady', 1, 2, 3, 6, 7] },
    [CLERK]: { occupation: ['ledger clerk', 0, 1, 2, 3, 4] },
  };
  for (const [name, cited] of Object.entries(cast)) {
    const fields = Object.entries(cited);
    const record = { name, ...Object.fromEntries(fields.map(([field, [value]]) => [field, value])) };
    if (name === CLERK) upsertCharacterProfile(record);
    else await createCharacter(graph, record);
    for (const [field, [assertedValue, ...lines]] of fields) {
      addFact(name, { field, assertedValue, evidence: cite(...lines) });
    }
  }

  const vouched = addFact(LANDLADY, { field: 'moralCode', ...RATIFIED, origin: 'inferred', evidence: cite(0) });
  setFactRatified(vouched.id, true, 'human');
  const evidence = UNVERIFIABLE.map((citation) => ({ ...citation, documentId: text.id }));
  addFact(DETECTIVE, { field: 'currentStatus', assertedValue: 'at large', evidence });
}

export function dossierOf(name: string): CitedDossier {
  const outcome = buildDossier('character', name);
  if (!outcome.ok) throw new Error(`fixture broken: ${name} has no dossier (${outcome.reason})`);
  return outcome.dossier;
}

export const conclusion = (
  field: string,
  passageIndices: number[],
  reasoning = `The cited passages show ${field}.`,
): InferredField => ({ field, value: `a concluded ${field}`, confidence: 'medium', reasoning, passageIndices });

/** Only the first conclusion may be written. */
export const SCRIPTS: InferenceProposal[] = [
  {
    subjectRef: DETECTIVE,
    fields: [
      conclusion('coreMotivation', [5, 6]),
      conclusion('fatalFlaw', [0]),
      conclusion('greatestFear', [99]),
      conclusion('arcEndState', [1], '   '),
    ],
  },
  { subjectRef: LANDLADY, fields: [conclusion('moralCode', [0])] },
  { subjectRef: CLERK, fields: [conclusion('coreMotivation', [0, 1])] },
];
