/*
 * Audits one handwritten graph twice, first with variant links in the database and then without,
 * and compares the findings. The graph stays the same, so a difference between the two runs comes
 * from the links. TAGS gives, for single findings, the cause and the refs that the tag must name,
 * or null for no tag. The check ends with the links of every kind deleted, so a later check has to
 * link again what it needs.
 */
import type { AuditedGraph } from '../../../../../shared/audits/structuralAudit';
import type { StructuralAudit } from '../../../../../shared/types/audits/audit';
import { upsertCharacterProfile } from '../../../../db/queries/records/characters/characterProfiles';
import { upsertLocationProfile } from '../../../../db/queries/records/locationProfiles';
import { upsertVariantLink } from '../../../../db/queries/records/variants/entityVariants';
import { auditAssembledGraph } from '../../../../services/audits/graphAudit';
import type { Expectations } from '../../../kit/expectations';
import { ADAS, CARAS, FIGURES, KELLOWS, linkChains, unlinkAll, VAULTS } from './links';

const ARCS = ["Ada's Rise", "Ada's Rise (alt)"] as const;

const nodesOf = (type: string, labels: readonly string[]) =>
  labels.map((label) => ({ id: `${type}:${label}`, label, type }));

/**
 * Both the edges and the expected finding ids are built from this, so they can't drift apart:
 * Nobody gives `KNOWS|Character:Ruddle|Character:Nobody`.
 */
function ruddleKnows(name: string) {
  const [source, target] = ['Character:Ruddle', `Character:${name}`];
  return { id: `KNOWS|${source}|${target}`, source, target, relType: 'KNOWS' };
}

const setupOf = (setup: string, payoff: string) => ({ setup, introduced: 'Chapter 1', payoff, payoffEpisode: '0' });

/**
 * Ghost and Ghost (alt) form a group but have no node, and Nobody has neither, so two different
 * cases leave a dangling edge untagged. The one drawn edge keeps Ruddle and Kellow from being
 * orphans.
 */
const GRAPH: AuditedGraph = {
  nodes: [
    ...nodesOf('Character', [...ADAS, 'Zoe', ...CARAS, 'Ruddle', 'Kellow']),
    ...nodesOf('Location', VAULTS),
    ...nodesOf('StoryArc', ARCS),
  ],
  edges: [ruddleKnows('Kellow')],
  danglingEdges: ['Kellow (1973 NYC)', 'Ghost (alt)', 'Nobody'].map(ruddleKnows),
  setups: [setupOf('The revolver on the mantel', ''), setupOf('The letter', 'Burned in chapter 9')],
};

const danglingTo = (name: string): string => `dangling-edge|${ruddleKnows(name).id}`;

// biome-ignore format: a table reads best with one line a row
const TAGS: [label: string, findingId: string, tag: [cause: string, refs: string[]] | null][] = [
  ['1. an orphan with a variant is still reported, and tagged', 'orphan|Character:Ada', ['variant-member', ADAS]],
  ['2. an orphan without one is not tagged', 'orphan|Character:Zoe', null],
  ['3. a tag names the whole group, also who is linked through others', 'orphan|Character:Cara', ['variant-member', CARAS]],
  ['4. a dangling edge is tagged when a sibling of its missing end is drawn', danglingTo('Kellow (1973 NYC)'), ['variant-sibling', KELLOWS]],
  ['4b. not when no member of the group is', danglingTo('Ghost (alt)'), null],
  ['4c. nor without a group', danglingTo('Nobody'), null],
  ['5. locations are tagged too', 'orphan|Location:The Vault', ['variant-member', VAULTS]],
  ['6. an unpaid setup never is', 'unpaid-setup|The revolver on the mantel', null],
  ['6b. nor an arc, although it has a link', `orphan|StoryArc:${ARCS[0]}`, null],
];

/**
 * Sorted, so the order of the findings doesn't matter. Tags are left out, as they are what differs
 * between the two runs.
 */
const shapeOf = ({ findings, counts }: StructuralAudit) => ({ ids: findings.map(({ id }) => id).sort(), counts });
const taggedIn = ({ findings, crossVariantCount }: StructuralAudit) => [
  crossVariantCount,
  findings.filter(({ crossVariant }) => crossVariant !== null).length,
];

/** A link explains a finding of the graph, and never hides one. */
export function checkGraphReach({ ok, equal }: Expectations): void {
  for (const name of [...FIGURES.flat(), 'Zoe', 'Ruddle']) upsertCharacterProfile({ name });
  for (const name of VAULTS) upsertLocationProfile({ name });
  linkChains('character', ...FIGURES);
  linkChains('location', VAULTS);
  upsertVariantLink('arc', ...ARCS, 'human');

  const linked = auditAssembledGraph(GRAPH);
  const tagOf = (findingId: string) => linked.findings.find(({ id }) => id === findingId)?.crossVariant;
  for (const [label, findingId, expected] of TAGS) {
    // Here undefined means that the finding is absent, and null that it is there without a tag.
    // The `tag &&` below passes both on unchanged, which keeps the two cases apart.
    const tag = tagOf(findingId);
    equal(label, tag && [tag.cause, tag.refs], expected);
  }
  const note = tagOf('orphan|Character:Ada')?.note ?? '';
  ok('1c. the tag says why', note.includes('variants of') && note.includes('not a stray row'), note);
  // Twelve nodes less Ruddle and Kellow leave 10 orphans, and of the two setups one has an empty
  // payoff.
  equal('1d. a tagged finding counts like any other', linked.counts, {
    orphan: 10,
    'dangling-edge': 3,
    'unpaid-setup': 1,
  });
  // Two orphans for Ada, three for Cara and two for the vault, plus the dangling edge to Kellow
  // (1973 NYC), make 8. The reported count and the tags actually set must agree.
  equal('7. the tagged findings are counted', taggedIn(linked), [8, 8]);

  unlinkAll();
  const unlinked = auditAssembledGraph(GRAPH);
  equal('9. without the links the findings are the same', shapeOf(unlinked), shapeOf(linked));
  equal('9b. but none is tagged', taggedIn(unlinked), [0, 0]);
}
