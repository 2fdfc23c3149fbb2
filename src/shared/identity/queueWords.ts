import { counted } from '../common/counted';
import type {
  IdentityDecisionRow,
  IdentityQueueGroup,
  IdentityQueueMember,
  MergeRefusalClass,
  MergeSubjectKind,
  RollbackResult,
} from '../types/identity/identity';
import type { DecisionOutcome } from '../types/identity/identityActs';
import { DISOWN_WORDS } from './identityWords';

/** What the identity queue says of its groups and of the decisions taken. */

export const KIND_WORDS: Record<MergeSubjectKind, { members: string; distinct: string }> = {
  character: { members: 'people', distinct: 'Different people' },
  location: { members: 'places', distinct: 'Different places' },
  prop: { members: 'objects', distinct: 'Different objects' },
};

const CLASS_GLOSS: Record<MergeRefusalClass, string> = {
  ambiguous: 'One of these names belongs to another group too, so no single merge is decidable.',
  'bridge-adjacent': 'A bare name here also links entities that genuinely belong apart.',
  bridged: 'These cohere only through a shorter shared name — very likely NOT one thing.',
  'class-not-auto': 'Similar names, but similarity is not identity. Only you can say.',
  'no-unique-canonical': 'No rule picks a winner, and a tie broken by luck is a guess.',
  'variant-linked':
    'You have recorded these as variants of one figure in different realities, so the tool will never merge them. Undo the variant link below if they are really one row.',
  'persona-linked':
    'You have recorded these as personas of one person — two faces worn at once, each with its own description — so the tool will never merge them. Withdraw the persona link on the character’s Personas tab if they are really one description recorded twice.',
};

export const glossOf = ({ refusalClass, subjectKind }: IdentityQueueGroup): string =>
  refusalClass
    ? CLASS_GLOSS[refusalClass]
    : `These look like one entity to the tool. Tick the names to merge — or mark them as variants or as different ${KIND_WORDS[subjectKind].members}.`;

export const memberWeight = ({ facts, citations }: IdentityQueueMember): string =>
  `${counted(facts, 'fact')} · ${counted(citations, 'passage')}`;

export function memberHint({ name, facts, citations, context }: IdentityQueueMember): string {
  const further =
    context > 0
      ? ` A further ${context} row(s) record where an inference's reasoning came from — those are context, not citations, and are not counted here.`
      : '';
  return `${facts} recorded fact(s) under "${name}", citing ${citations} passage(s) of prose.${further}`;
}

export const emptyQueueSentence = (decided: number): string =>
  decided > 0
    ? `Nothing left to decide in the merge queue — all ${decided.toLocaleString()} identity group(s) in this series have a verdict.`
    : 'No ambiguous names found in this series. Nothing to decide here, and nothing was skipped.';

export function triageLeftSentence(waitingCount: number): string {
  if (waitingCount === 0) return 'The name triage below is clear too.';
  const count = waitingCount.toLocaleString();
  return `The name triage below still has ${count} ${waitingCount === 1 ? 'name' : 'names'} to sort — that is what the ${count} on the sidebar counts.`;
}

export const shownByFilter = (visible: number, total: number): string =>
  visible < total ? ` · ${visible.toLocaleString()} shown by the filter` : '';

export const queueCountLine = (pending: number, decided: number): string =>
  `${pending.toLocaleString()} awaiting a decision · ${decided.toLocaleString()} already decided`;

/** Why groups wait and none is to be seen. */
export function allHiddenSentence(pending: number, matched: number, query: string): string {
  const [count, text] = [pending.toLocaleString(), query.trim()];
  if (text === '') return `${count} group(s) are waiting, but every kind is filtered out. Turn a chip back on.`;
  return matched === 0
    ? `No group holds a name matching “${text}”. ${count} group(s) are still waiting — clear the search to see them.`
    : `${matched.toLocaleString()} group(s) match “${text}”, but every kind they belong to is filtered out. Turn a chip back on.`;
}

/** A rename is kept as a merge, and undone like one. */
export const verdictWord = ({ verdict, identityClass }: IdentityDecisionRow): string =>
  identityClass === 'authored-rename' ? 'rename' : verdict;

export function decisionSentence({ verdict, subjectKind, losingRef, canonicalRef }: IdentityDecisionRow): string {
  const [losingName, keptName] = [`“${losingRef}”`, `“${canonicalRef}”`];
  switch (verdict) {
    case 'reject':
      return `${losingName} kept separate`;
    case 'variant':
      return `${losingName} and ${keptName} are variants of one figure`;
    case 'contain':
      return `${losingName} is inside ${keptName}`;
    case 'persona':
      return `${losingName} and ${keptName} are two faces of one person`;
    case 'disown': {
      const { real } = DISOWN_WORDS[subjectKind === 'location' ? 'location' : 'character'];
      return `${losingName} ruled not ${real}${keptName === losingName ? '' : `, fields kept on ${keptName}`}`;
    }
    default:
      return `${losingName} → ${keptName}`;
  }
}

export function decisionLogLine(outcome: DecisionOutcome & { graphRebuilt: boolean }): string {
  const { verdict, runId, renamedFrom, merge, containmentsWritten, variantsLinked, graphRebuilt } = outcome;
  return [
    verdict.toUpperCase(),
    `run ${runId}`,
    renamedFrom && `renamed from "${renamedFrom}"`,
    merge && `${merge.citationsReparented} citations re-parented, ${merge.citationsLost} lost`,
    containmentsWritten > 0 && `${containmentsWritten} edge(s) written`,
    variantsLinked > 0 && `${variantsLinked} variant link(s) written`,
    graphRebuilt && 'graph rebuilt',
  ]
    .filter(Boolean)
    .join(' · ');
}

export const undoLogLine = (name: string, { profilesRestored, citationsReturned }: RollbackResult): string =>
  `UNDO "${name}" · ${profilesRestored} name(s) restored · ${citationsReturned} citations returned`;
