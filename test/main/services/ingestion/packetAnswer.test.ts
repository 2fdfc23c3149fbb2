import { expect, test } from 'vitest';
import { finding } from '../../../../src/main/runs/ingestion/packets/readingPacketSmoke/packets';
import {
  isOfAnotherText,
  type ReadingPacket,
  readAnswer,
  renderPacket,
} from '../../../../src/main/services/ingestion/packets/readingPacket';

const PACKET: ReadingPacket = {
  index: 1,
  labels: ['P1', 'P2', 'P3'],
  passageIds: ['P1', 'P2', 'P3'],
  textTokens: 300,
  chapters: [],
  splitChapter: false,
};
const PACKET_TEXT = renderPacket({ packet: PACKET, packetCount: 1, documentTitle: 'Salt', passages: [], blocks: [] });

const found = (...names: string[]) => JSON.stringify({ items: names.map(finding), confidence: 'high' }, null, 2);
const [ANNA, ZOE, NOBODY] = [found('Анна'), found('Zoé'), found()];
const WHOLE = `{"P1": ${ANNA}, "P2": ${NOBODY}, "P3": ${ZOE}}`;
const ALL = { P1: 'Анна', P2: '', P3: 'Zoé' };

test.each([
  {
    reply: 'one object',
    pasted: `Here are P1, P2 and P3:\n\`\`\`json\n${WHOLE}\n\`\`\`\nShall I go on {or not}?`,
    read: ALL,
  },
  {
    reply: 'a code block for each passage',
    pasted: [ANNA, NOBODY, ZOE].map((answer, at) => `\`\`\`json\n{"P${at + 1}": ${answer}}\n\`\`\``).join('\nNext:\n'),
    read: ALL,
  },
  {
    reply: 'a code block beneath each label',
    pasted: `**P1**\n\`\`\`json\n${ANNA}\n\`\`\`\n### P2:\n\`\`\`\n${NOBODY}\n\`\`\`\n=== P3 ===\n${ZOE}`,
    read: ALL,
  },
  { reply: 'a reply that breaks off', pasted: WHOLE.slice(0, -40), read: { P1: 'Анна', P2: '' } },
  { reply: 'one that breaks off at once', pasted: WHOLE.slice(0, 40), read: {} },
  {
    reply: 'commas too many',
    pasted: WHOLE.replace(/\n\s*([\]}])/g, ',\n$1').replace('Анна', 'Анна,]'),
    read: { ...ALL, P1: 'Анна,]' },
  },
  {
    reply: 'the blanks of a chat window',
    pasted: WHOLE.replaceAll('  ', '\u00a0\u00a0').replaceAll('in the passage', 'in\nthe passage'),
    read: ALL,
  },
  {
    reply: 'backslashes too many',
    pasted: WHOLE.replaceAll('_', '\\_').replaceAll('[', '\\[').replace('Zoé', "“Zo\\'é”"),
    read: { ...ALL, P3: "Zo'é" },
  },
  { reply: 'a slip in one passage', pasted: WHOLE.replace('named in', 'named "Anna" in'), read: { P2: '', P3: 'Zoé' } },
  {
    reply: 'lists alone',
    pasted: `{"P1": [${JSON.stringify(finding('Анна'))}], "P2": []}`,
    read: { P1: 'Анна', P2: '' },
  },
  {
    reply: 'a list of answers',
    pasted: `[${[ANNA, NOBODY, ZOE].map((answer, at) => answer.replace('{', `{"passage": "P${at + 1}",`))}]`,
    read: ALL,
  },
  { reply: 'a correction', pasted: `{"P1": ${ZOE}}\nSorry, that was wrong:\n{"P1": ${ANNA}}`, read: { P1: 'Анна' } },
  { reply: 'the whole conversation', pasted: `${PACKET_TEXT}\n\n{"P1": ${ANNA}}`, read: { P1: 'Анна' } },
])('out of $reply comes every answer that is whole', ({ pasted, read }) => {
  const { extractions, report } = readAnswer(pasted, PACKET);
  const titles = extractions.map(({ id, items }) => [id, items.map(({ title }) => title).join()]);
  expect(Object.fromEntries(titles)).toEqual(read);
  expect(report).toMatchObject({ readable: true, missing: PACKET.labels.filter((label) => !(label in read)) });
});

test('an answer whose quotation marks another program has changed is refused with its reason', () => {
  const { extractions, report } = readAnswer(WHOLE.replace(/"([^"]*)"/g, '“$1”'), PACKET);
  expect([extractions, report.problem]).toEqual([[], expect.stringContaining('curly quotation marks')]);
});

test('a packet that was pasted back is no answer, and a single passage needs no label', () => {
  expect(readAnswer(PACKET_TEXT, PACKET).report.readable).toBe(false);
  expect(readAnswer(ANNA, PACKET).report.readable).toBe(false);
  expect(readAnswer(ANNA, { labels: ['P7'], passageIds: ['P7'] }).extractions).toMatchObject([{ id: 'P7' }]);
});

test.each([
  { quotes: ['— Анна, — сказал он', 'вошла в комнату'], isOther: false },
  { quotes: ['Анна … сказал он…'], isOther: false },
  { quotes: ['Она вошла в комн'], isOther: false },
  { quotes: ['Вошла', 'she came in', 'said he', 'a cold room', 'at last', 'the door'], isOther: true },
  { quotes: [], isOther: false },
])('an answer that quotes $quotes is of another text: $isOther', ({ quotes, isOther }) => {
  const fields = quotes.map((quote) => ({ field: 'note', origin: 'revealed', confidence: 'high', quote }));
  const { extractions } = readAnswer(JSON.stringify({ P1: { items: [{ ...finding('Анна'), fields }] } }), PACKET);
  const text = '— Анна! — сказал он. Она вошла в\nкомнату.';
  const passage = { id: 'P1', ordinal: 0, charStart: 0, text, tokenEstimate: 9, headerPath: '' };
  expect(isOfAnotherText(extractions, [passage])).toBe(isOther);
});
