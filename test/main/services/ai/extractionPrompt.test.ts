import { expect, test } from 'vitest';
import { EXTRACT_TOOL, renderSystemBlocks, userContent } from '../../../../src/main/services/ai/extractionPrompt';
import { joinSystem } from '../../../../src/main/services/ai/structuredOutput';
import { CHARACTER_FIELDS } from '../../../../src/shared/facts/bibleFields';
import { type BiblePrior, CANDIDATE_TYPES } from '../../../../src/shared/types/ingestion/extraction';

const BOOK = { title: 'The Salt Road', logline: 'A pilot goes inland.' };
const KNOWN = [{ candidateType: 'prop', title: 'The Compass' }];

test('a cold start teaches every type, and leaves a local model room for the chunk', () => {
  const blocks = renderSystemBlocks(BOOK, []);
  expect(blocks.map(({ cache }) => cache)).toEqual([undefined, undefined, true]);
  expect(
    CANDIDATE_TYPES.filter((type) => !new RegExp(`^- (\\w+, )?${type}[:,]`, 'm').test(blocks[0]?.text ?? '')),
  ).toEqual([]);
  expect(joinSystem(blocks).length + JSON.stringify(EXTRACT_TOOL.input_schema).length).toBeLessThan(34_000);
});

test('the bible takes the place of the known names, and says what it leaves out', () => {
  const prior: BiblePrior = {
    entries: [
      { candidateType: 'character', title: 'Mara', aliases: ['Pilot'], missingFields: CHARACTER_FIELDS.slice(1, 3) },
      { candidateType: 'location', title: 'Brine', aliases: [], missingFields: [] },
    ],
    entitiesOmitted: 4,
    connections: { tied: [], untied: [{ a: 'Mara', b: 'Tom' }], pairsOmitted: 0 },
    lexicon: { held: [{ term: 'reach' }], targets: [], termsOmitted: 0 },
  };
  const cached = (given: BiblePrior) =>
    renderSystemBlocks(BOOK, KNOWN, given).flatMap(({ text, cache }) => (cache ? text : []));
  const [, bible, ties, lexicon, ...more] = cached(prior);
  expect(more).toEqual([]);
  expect(bible?.split('\n\n').slice(-2)).toEqual([
    '- character: Mara (also called: Pilot)\n    the bible does not yet know: fullName, age\n- location: Brine',
    '(4 further entities exist in the bible but are not listed here.)',
  ]);
  expect(ties).toMatch(/HOLDS: none yet.*\n\nPAIRS THE BIBLE HAS NEVER CONNECTED \(1\).*\n- Mara \+ Tom$/);
  expect(lexicon).toMatch(/TERMS THE BIBLE ALREADY HOLDS \(1\):\n- reach$/);
  expect(cached({ ...prior, entries: [] }).slice(1)).toEqual([
    expect.stringMatching(/^Known.*\n- prop: The Compass$/),
    ties,
    lexicon,
  ]);
});

test.each([
  [{ headerPath: '', triageType: null }, 'Chunk:\nText'],
  [{ headerPath: 'I > 2', triageType: 'note' }, 'Section: I > 2\nChunk kind (triage): note\nChunk:\nText'],
])('the message of a chunk with %j', (labels, message) => {
  expect(userContent({ id: 'a', text: 'Text', ...labels })).toBe(message);
});
