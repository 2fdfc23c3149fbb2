import { asText } from '../../../../shared/common/unknownValues';
import { fieldLabel } from '../../../../shared/history/fieldLabels';
import type { BibleSubjectKind } from '../../../../shared/types/facts/bible';
import type { FactAcceptance } from '../../../../shared/types/ingestion/inference';
import { getFact, setFactCanonical, setFactRatified } from '../../../db/queries/facts/bibleFacts';
import { SUBJECT_ROWS } from '../../../db/queries/facts/subjectRows';
import { archiveRecord } from '../../../db/queries/facts/supersededQueries';
import { updateLexiconTerm } from '../../../db/queries/records/lexicon';
import { getSetupPayoff } from '../../../db/queries/records/setupPayoffs';
import type { GraphClient } from '../../graph/GraphClient';
import { updateStoryArcRows } from '../../records/arcGraph';
import { upsertSetupPayoffRows } from '../../records/chapterKnowledge';
import { updateCharacterRows } from '../../records/characters/characters';
import { updateLocationRows } from '../../records/locationGraph';
import { asAct } from '../../records/mirroredRecords';
import { updatePropRows } from '../../records/propGraph';
import { writeReferenceRows, writeRoleRows } from '../../records/roleRefGraph';
import { updateSecretRows } from '../../records/secretGraph';
import { updateSeriesBibleRows } from '../../records/seriesBibleGraph';

type SubjectWriter = (graph: GraphClient, ref: string, fields: Record<string, string>) => void;

/** They write as the tool: a write of the author's would make the fact hers, and drop the citation she accepted it on. */
const SUBJECT_WRITERS: { [Kind in BibleSubjectKind]?: SubjectWriter } = {
  character: (graph, ref, fields) => updateCharacterRows(graph, ref, fields, 'tool'),
  location: (graph, ref, fields) => updateLocationRows(graph, ref, fields, 'tool'),
  story_arc: (graph, ref, fields) => updateStoryArcRows(graph, ref, fields, 'tool'),
  prop: (graph, ref, fields) => updatePropRows(graph, ref, fields, 'tool'),
  secret: updateSecretRows,
  lexicon: (_graph, ref, fields) => updateLexiconTerm(ref, fields),
  series_bible: (graph, _ref, fields) => updateSeriesBibleRows(graph, fields, 'tool'),
  role: (graph, ref, { content = '' }) => writeRoleRows(graph, ref, content),
  reference: (graph, ref, { content = '' }) => writeReferenceRows(graph, ref, content),
  setup_payoff: (graph, ref, fields) => upsertSetupPayoffRows(graph, { ...getSetupPayoff(ref), ...fields, setup: ref }),
};

const WHERE_INSTEAD: { [Kind in BibleSubjectKind]?: string } = {
  relationship: "Set it on the relationship itself, from either character's Relationships panel",
  containment: "Set it on the containment edge, from the place's Contains/Within panel",
  skill: "Set it on the character's Skills panel",
  scene: 'Set it on the scene in the Scenes surface, where its placement is already resolved',
};

const refuse = (reason: string): FactAcceptance => ({ accepted: false, reason });

const noWriterFor = (kind: BibleSubjectKind): string =>
  `no single-field writer is registered for subject kind "${kind}" — edge subjects are written by composite MERGE and \`scene\` needs a placement only promotion can resolve. ${WHERE_INSTEAD[kind] ?? 'Edit the subject directly'}, or ratify the fact without applying it.`;

/** Puts a proposed value on its record, on the author's authority. The fact goes on saying who made the claim. */
export function acceptProposedFactRows(graph: GraphClient, factId: string): FactAcceptance {
  const fact = getFact(factId);
  if (!fact) return refuse(`no fact with id "${factId}"`);
  const { subjectKind, subjectRef, field, assertedValue } = fact;
  if (asText(assertedValue).trim() === '') return refuse(`fact "${factId}" asserts no value to apply`);
  const write = SUBJECT_WRITERS[subjectKind];
  if (!write) return refuse(noWriterFor(subjectKind));

  const reason = `"${subjectRef}" is no longer in the bible, or its ${fieldLabel(subjectKind, field).toLowerCase()} can't hold this value`;
  // Some writers make a record where there is none, and it would hold this one value. Only the series bible may begin so.
  if (subjectKind !== 'series_bible' && !SUBJECT_ROWS[subjectKind]?.(subjectRef)) return refuse(reason);

  const storedValue = (): string => asText(SUBJECT_ROWS[subjectKind]?.(subjectRef)?.[field]);
  const supersededValue = storedValue();
  write(graph, subjectRef, { [field]: assertedValue });
  const newValue = storedValue();
  if (newValue === '') {
    // A writer empties a field for a value that it can make nothing of.
    if (supersededValue !== '') write(graph, subjectRef, { [field]: supersededValue });
    return refuse(reason);
  }

  if (supersededValue.trim() !== '' && supersededValue !== newValue) {
    archiveRecord({ subjectKind, subjectRef, field, supersededValue, supersededBy: 'human', sourceFactId: factId });
  }
  setFactRatified(factId, true, 'human');
  return { accepted: true, fact: setFactCanonical(factId, true, 'human') ?? fact, supersededValue };
}

export const acceptProposedFact = asAct(acceptProposedFactRows);
