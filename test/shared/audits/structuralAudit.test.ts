import { expect, test } from 'vitest';
import { axesOf } from '../../../src/shared/audits/crossVariant';
import { auditStructure } from '../../../src/shared/audits/structuralAudit';

const node = (type: string, label: string) => ({ id: `${type}:${label}`, label, type });
const knows = (from: string, to: string) => {
  return { id: `${from}>${to}`, source: `Character:${from}`, target: `Character:${to}`, relType: 'KNOWS' };
};
const setup = (setup: string, payoff: string) => ({ setup, payoff, introduced: 'chapter 1', payoffEpisode: '0' });

test('ties to nobody, records without ties and setups without a payoff', () => {
  const people = ['Ada', 'Ben', 'Cy', 'Di: the elder', 'Ed', 'The Fox'].map((name) => node('Character', name));
  const audit = auditStructure(
    {
      nodes: [...people, node('StoryArc', 'Ed'), node('Prop', 'Key')],
      edges: [knows('Ada', 'Ben')],
      danglingEdges: [knows('Cy', 'Ed (young)'), knows('Gone', 'Ada'), knows('Gone', 'Lost')],
      setups: [setup('A gun', ' '), setup('A ring', 'It is found.')],
    },
    axesOf([
      ['character', [['Ed', 'Ed (young)']]],
      ['persona', [['Ada', 'The Fox']]],
    ]),
  );
  expect(audit.findings.map((one) => [one.id, one.title, one.nodeId, one.crossVariant?.cause])).toEqual([
    ['dangling-edge|Cy>Ed (young)', 'Cy —KNOWS→ Ed (young)', 'Character:Cy', 'variant-sibling'],
    ['dangling-edge|Gone>Ada', 'Ada —KNOWS→ Gone', 'Character:Ada', undefined],
    ['dangling-edge|Gone>Lost', 'Gone —KNOWS→ Lost', undefined, undefined],
    ['orphan|Character:Di: the elder', 'Di: the elder', 'Character:Di: the elder', undefined],
    ['orphan|Character:Ed', 'Ed', 'Character:Ed', 'variant-member'],
    ['orphan|StoryArc:Ed', 'Ed', 'StoryArc:Ed', undefined],
    ['unpaid-setup|A gun', 'A gun', undefined, undefined],
  ]);
  expect([audit.counts, audit.crossVariantCount]).toEqual([{ orphan: 3, 'dangling-edge': 3, 'unpaid-setup': 1 }, 2]);
});
