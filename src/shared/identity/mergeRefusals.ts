import type {
  CanonicalChoice,
  IdentityClass,
  IdentityGroup,
  MergeRefusalClass,
  NameWeight,
} from '../types/identity/identity';
import { quoteNames, stripParenthetical } from './names';

/** Which groups the tool may merge without a person, and what it says of the others. */

export const AUTO_SAFE_CLASSES: readonly IdentityClass[] = ['case-variant'];

const REFUSAL_REASON: Record<MergeRefusalClass, (names: string, identityClass?: string) => string> = {
  'persona-linked': (names) =>
    `PERSONA-LINKED — ${names} are recorded as PERSONAS of one person: one figure wearing two faces at once, each with its own description. Folding them would delete the difference between the faces, which is usually the plot; if they are really one description recorded twice, withdraw the persona link first`,
  'variant-linked': (names) =>
    `VARIANT-LINKED — ${names} are recorded as VARIANTS of one figure (co-resident variants in different realities), so folding them would destroy a reality; if they are really one row, undo the variant link first`,
  ambiguous: (names) =>
    `AMBIGUOUS — ${names} also belong(s) to another identity group, so no single merge is decidable without a human`,
  'bridge-adjacent': (names) =>
    `BRIDGE-ADJACENT — ${names} also bridges a group of distinct entities, so making it canonical is a claim only a person should make (19-09's queue)`,
  bridged: () => 'BRIDGED — coheres only through a shorter shared name; very likely not one entity',
  'class-not-auto': (_, identityClass) => `class '${identityClass}' is never auto-merged (19-07 checkpoint)`,
  'no-unique-canonical': () => 'no rule uniquely determines the canonical name — a tie broken by luck is a guess',
};

export const refusalReason = (
  refusalClass: MergeRefusalClass,
  { names = [], identityClass }: { names?: readonly string[]; identityClass?: string } = {},
): string => REFUSAL_REASON[refusalClass](quoteNames(names), identityClass);

type Weigh = (name: string) => NameWeight;

/** The name that survives, where a rule says so. */
export function chooseCanonical(
  members: readonly string[],
  identityClass: IdentityClass,
  weigh: Weigh,
): CanonicalChoice | null {
  if (identityClass === 'parenthetical-suffix') {
    const [bare, another] = members.filter((name) => stripParenthetical(name) === name);
    return bare && !another ? { canonical: bare, rule: 'parenthetical:stripped-name-wins' } : null;
  }
  if (identityClass !== 'case-variant') return null;
  const [first, second] = [...members]
    .sort()
    .map((name) => ({ name, ...weigh(name) }))
    .sort((one, other) => other.facts - one.facts || other.evidence - one.evidence);
  if (!first) return null;
  const canonical = first.name;
  if (second?.facts !== first.facts) return { canonical, rule: 'case-variant:most-facts' };
  if (second.evidence !== first.evidence) return { canonical, rule: 'case-variant:most-evidence' };
  return { canonical, rule: 'case-variant:lexicographic (facts and evidence tied)' };
}

/** Each name with those that it is linked to directly. */
export type LinkedNames = ReadonlyMap<string, readonly string[]>;

export interface BlockingLinks {
  personas: LinkedNames;
  variants: LinkedNames;
}

function linkedAmong(members: readonly string[], links: LinkedNames): string[] {
  const pairs = members.flatMap((name, at) => {
    const linked = links.get(name);
    return linked ? members.slice(at + 1).flatMap((other) => (linked.includes(other) ? [name, other] : [])) : [];
  });
  return [...new Set(pairs)];
}

interface MergeRefusal {
  refusalClass: MergeRefusalClass;
  reason: string;
}

export type JudgedGroup = { group: IdentityGroup } & (
  | { refusal: MergeRefusal; choice?: never }
  | { refusal?: never; choice: CanonicalChoice }
);

/** For each of a kind's groups, the name that the tool would keep or the first reason why it won't. */
export function judgeGroups(groups: IdentityGroup[], links: BlockingLinks, weigh: Weigh): JudgedGroup[] {
  const isMergeable = ({ identityClass, bridged }: IdentityGroup) =>
    AUTO_SAFE_CLASSES.includes(identityClass) && !bridged;
  const mergeable = groups.filter(isMergeable).flatMap(({ members }) => members);
  const contested = new Set(mergeable.sort().filter((name, at) => name === mergeable[at + 1]));
  const bridgeNames = new Set(groups.flatMap(({ bridged, members }) => (bridged ? members : [])));

  return groups.map((group) => {
    const { members, identityClass, bridged } = group;
    const refuse = (refusalClass: MergeRefusalClass, names?: string[]) => ({
      group,
      refusal: { refusalClass, reason: refusalReason(refusalClass, { names, identityClass }) },
    });
    const obstacles: [MergeRefusalClass, string[]][] = [
      ['persona-linked', linkedAmong(members, links.personas)],
      ['variant-linked', linkedAmong(members, links.variants)],
      ['ambiguous', members.filter((name) => contested.has(name))],
      ['bridge-adjacent', bridged ? [] : members.filter((name) => bridgeNames.has(name))],
    ];
    const obstacle = obstacles.find(([, names]) => names.length > 0);
    if (obstacle) return refuse(...obstacle);
    if (!isMergeable(group)) return refuse(bridged ? 'bridged' : 'class-not-auto');
    const choice = chooseCanonical(members, identityClass, weigh);
    return choice ? { group, choice } : refuse('no-unique-canonical');
  });
}

const LINK_REFUSALS: Record<keyof BlockingLinks, string> = {
  personas:
    ": they are recorded as PERSONAS of one person — one figure wearing two faces at once. Folding them would delete the difference between the faces — withdraw the persona link on the character's Personas tab first if they are really one description recorded twice.",
  variants:
    ': they are recorded as VARIANTS of one figure (co-resident variants). Folding them would destroy a reality — undo the variant link in the Identity queue first if they are really one row.',
};

/** Why not even the author can merge these names; null when no link stands between them. */
export function refusalByLinks(links: BlockingLinks, canonical: string, losingRefs: readonly string[]): string | null {
  for (const axis of ['personas', 'variants'] as const) {
    const blocked = losingRefs.filter((name) => links[axis].get(canonical)?.includes(name));
    if (blocked.length > 0) return `cannot merge ${quoteNames(blocked)} into "${canonical}"${LINK_REFUSALS[axis]}`;
  }
  return null;
}
