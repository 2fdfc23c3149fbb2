import { expect, test } from 'vitest';
import { classifierFor, inferenceEngineFor, resolverFor } from '../../../../src/main/services/lanes/ingestEngines';
import { standInProvidersForEachTest } from './standInProviders';

const standIn = standInProvidersForEachTest();

/** Every request carries it, and two are more than one of Gemini's batches takes. */
const BOOK = { title: 'The Salt Road', logline: 'A pilot goes inland. '.repeat(500_000) };
const IDS = ['first', 'second'];

const chunks = IDS.map((id) => ({ id, text: id, segmentKind: 'prose', headerPath: '' }));
const clusters = IDS.map((id) => ({ id, candidateType: 'character', members: [] }));
const dossiers = IDS.map((subjectRef) => ({ subjectRef, known: {}, dialog: [], passages: [], inferableFields: [] }));

test.each<[string, (store: () => void) => Promise<unknown[]>]>([
  ['triage', (onVerdict) => classifierFor('google').classify(chunks, BOOK, { onVerdict })],
  ['consolidation', (store) => resolverFor('google').resolve(clusters, BOOK, store)],
  ['inference', (store) => inferenceEngineFor('google').infer(dossiers, BOOK, store)],
])('%s hands over the answers of a batch before it waits for the next', async (_, run) => {
  standIn.script.answer = () => ({ json: { type: 'book_prose', worth: 'high', book_relevance: 'high' } });
  const pollsSoFar: number[] = [];
  const answers = await run(() => void pollsSoFar.push(standIn.seen.filter(({ method }) => method === 'GET').length));
  expect([answers.length, pollsSoFar]).toEqual([2, [1, 2]]);
});
