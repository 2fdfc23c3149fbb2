import { expect, test } from 'vitest';
import { upsertCharacterProfile } from '../../../../src/main/db/queries/records/characters/characterProfiles';
import { upsertCharacterRelationship } from '../../../../src/main/db/queries/records/characters/characterRelationships';
import { storeText } from '../../../../src/main/runs/kit/citedText';
import { renderSystemBlocks } from '../../../../src/main/services/ai/extractionPrompt';
import {
  buildReadingSteer,
  priorKeyOf,
  priorToSend,
} from '../../../../src/main/services/ingestion/priors/readingSteer';
import { emptySeriesForEachTest } from '../../emptySeries';

emptySeriesForEachTest();

test('of very many ties a model is told those of the people in the text, under the key of them all', async () => {
  for (let number = 1000; number <= 1600; number += 1) {
    upsertCharacterProfile({ name: `Guard ${number}` });
    if (number < 1600) upsertCharacterRelationship(`Guard ${number}`, `Guard ${number + 1}`, 'KNOWS');
  }
  const { id } = storeText('The Salt Road', 'The Guard changed. 1600 waited in the boat, and 1599 never came.', 'hash');

  const book = { title: 'Salt', logline: '' };
  const steer = await buildReadingSteer(id);
  const prompt = renderSystemBlocks(book, [], priorToSend(steer)).map(({ text }) => text);
  const ties = prompt.join('\n').match(/^- .* --KNOWS--> .*$/gm) ?? [];
  expect([ties.length, ties.at(-1)]).toEqual([500, '- Guard 1599 --KNOWS--> Guard 1600']);
  expect(priorKeyOf(book, steer)).toBe(priorKeyOf(book, await buildReadingSteer()));
});
