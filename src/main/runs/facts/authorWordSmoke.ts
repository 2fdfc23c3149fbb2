import { SINGLETON } from '../../../shared/types/facts/bible';
import { listFactsForSubject, upsertFact } from '../../db/queries/facts/bibleFacts';
import { assembleSupersededFor } from '../../db/queries/facts/supersededQueries';
import { upsertCharacterProfile } from '../../db/queries/records/characters/characterProfiles';
import { createLexiconTerm } from '../../db/queries/records/lexicon';
import { upsertLocationProfile } from '../../db/queries/records/locationProfiles';
import { upsertPropProfile } from '../../db/queries/records/propProfiles';
import { upsertSeriesBible } from '../../db/queries/records/seriesBible';
import { upsertStoryArc } from '../../db/queries/records/storyArcs';
import { computeStale } from '../../services/facts/bibleFacts';
import type { GraphClient } from '../../services/graph/GraphClient';
import { savedWrite } from '../../services/history/savedWrites';
import { saveStoryArcEdits } from '../../services/records/arcGraph';
import { saveCharacterEdits } from '../../services/records/characters/characterEdits';
import { updateCharacter } from '../../services/records/characters/characters';
import { saveLexiconTerm } from '../../services/records/lexicon';
import { saveLocationEdits } from '../../services/records/locationGraph';
import { savePropEdits } from '../../services/records/propGraph';
import { updateSeriesBibleRows } from '../../services/records/seriesBibleGraph';
import { type CitedText, storeText } from '../kit/citedText';
import { withGraph } from '../kit/graph';
import { type Recorder, selfCheck } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';
import { findModule, listSourceFiles, readSource } from '../kit/sourceText';

const FIXTURE_DETECTIVE = 'Edmund Harrow';
const DOC = `Chapter 1. ${FIXTURE_DETECTIVE} keeps bees in Dorset now, and his rooms smell of smoke and wax.\n`;
const QUOTE = 'keeps bees in Dorset';
const TOOL_SUBJECT = 'Tool Wrote This';

type Values = Record<string, string>;

interface Editor {
  /** One field that the book fills, and one that it leaves empty. */
  fields: [cited: string, empty: string];
  /** The plain write of the row, which is nobody's word. */
  seed(name: string, values: Values): void;
  save(graph: GraphClient, name: string, values: Values): Promise<void>;
}

const upsertCharacterRow = (name: string, values: Values): void => upsertCharacterProfile({ name, ...values });

const SIX_EDITORS = {
  character: { fields: ['occupation', 'build'], seed: upsertCharacterRow, save: saveCharacterEdits },
  location: {
    fields: ['description', 'mood'],
    seed: (name, values) => upsertLocationProfile({ name, ...values }),
    save: saveLocationEdits,
  },
  prop: {
    fields: ['description', 'symbolism'],
    seed: (name, values) => upsertPropProfile({ name, ...values }),
    save: savePropEdits,
  },
  series_bible: {
    fields: ['logline', 'tone'],
    seed: (_, values) => upsertSeriesBible(values),
    save: (graph, _, values) =>
      savedWrite('series_bible', SINGLETON, () => updateSeriesBibleRows(graph, values, 'human')),
  },
  story_arc: {
    fields: ['summary', 'setup'],
    seed: (name, values) => upsertStoryArc({ name, ...values }),
    save: saveStoryArcEdits,
  },
  lexicon: {
    fields: ['definition', 'usage'],
    seed: createLexiconTerm,
    save: (_, name, values) => saveLexiconTerm(name, values),
  },
} satisfies Record<string, Editor>;
type Kind = keyof typeof SIX_EDITORS;

/** Answers the ref under which the bible knows the subject. */
function seedSubjectRow(kind: Kind, ref: string, field: string, value: string): string {
  SIX_EDITORS[kind].seed(ref, { [field]: value });
  return kind === 'series_bible' ? SINGLETON : ref;
}

/** A subject whose one field was read from the chapter. */
function seedCited(chapter: CitedText, subjectKind: Kind, name: string, field: string): string {
  const subjectRef = seedSubjectRow(subjectKind, name, field, 'as read');
  const evidence = [chapter.cite(QUOTE)];
  upsertFact({
    subjectKind,
    subjectRef,
    field,
    assertedValue: 'as read',
    origin: 'revealed',
    confidence: 'high',
    evidence,
  });
  return subjectRef;
}

const factsOf = (kind: Kind, ref: string): string =>
  listFactsForSubject(kind, ref)
    .map(({ field, assertedValue, origin }) => `${field}: ${assertedValue} (${origin})`)
    .sort()
    .join(', ');

async function checkEditor({ ok }: Recorder, graph: GraphClient, chapter: CitedText, kind: Kind): Promise<void> {
  const { fields, save }: Editor = SIX_EDITORS[kind];
  const [cited, empty] = fields;
  const ref = seedCited(chapter, kind, FIXTURE_DETECTIVE, cited);

  await save(graph, ref, { [cited]: 'as read', [empty]: '' });
  const untouched = factsOf(kind, ref);
  ok(`${kind}: a Save that changes nothing claims nothing`, untouched === `${cited}: as read (revealed)`, untouched);

  await save(graph, ref, { [cited]: 'as I say', [empty]: 'my own' });
  const written = factsOf(kind, ref);
  const expected = [`${cited}: as I say (authored)`, `${empty}: my own (authored)`].sort().join(', ');
  ok(`${kind}: what she changes and what she fills in is the author's word`, written === expected, written);

  const replaced = assembleSupersededFor(kind, ref).records;
  const kept = replaced.map(({ supersededValue, evidence }) => `${supersededValue}: ${evidence[0]?.quote}`).join();
  ok(`${kind}: what the book had said is kept, with its quote`, kept === `as read: ${QUOTE}`, kept);
}

async function checkTool({ ok }: Recorder, graph: GraphClient, chapter: CitedText): Promise<void> {
  seedCited(chapter, 'character', TOOL_SUBJECT, 'occupation');
  await updateCharacter(graph, TOOL_SUBJECT, { occupation: 'as guessed', build: 'lean' }, 'tool');
  const facts = factsOf('character', TOOL_SUBJECT);
  ok('a tool never speaks as the author', facts === 'occupation: as read (revealed)', facts);
  const [fact] = listFactsForSubject('character', TOOL_SUBJECT);
  ok('the fact that it wrote past reads as stale', fact !== undefined && computeStale(fact) === true);
}

function checkOneWayToSave({ ok }: Recorder): void {
  const direct = /taleweft\.writing\.(create|update)(Character|Location|Prop|SeriesBible|StoryArc)\(/;
  const beside = listSourceFiles().filter(
    (file) => /^renderer\/(?!stores\/)/.test(file) && direct.test(readSource(file)),
  );
  ok('no editor saves beside the writing store, whose lists would fall behind', beside.length === 0, beside);
  const lexiconSavers = listSourceFiles().filter((file) => readSource(file).includes('taleweft.lexicon.save('));
  ok(
    'a term is saved by its card on the lexicon page, and by nothing else',
    lexiconSavers.join() === findModule('TermCard').files.join(),
    lexiconSavers,
  );
}

/** What the author types into an editor outranks what a reading found, and nothing else may claim to. */
export const runAuthorWordSmoke = (): Promise<number> =>
  selfCheck(
    {
      name: 'AUTHOR_WORD',
      closing: {
        passed: ({ name }) => `${name} — all assertions PASS`,
        failed: ({ name, failed, labels }) => `${name} — ${failed} FAILED: ${labels.join(' · ')}`,
      },
    },
    (recorder) =>
      withEmptySeries(() =>
        withGraph(async (graph) => {
          const chapter = storeText('Chapter 1', DOC, 'author-word');
          for (const kind of Object.keys(SIX_EDITORS) as Kind[]) await checkEditor(recorder, graph, chapter, kind);
          await checkTool(recorder, graph, chapter);
          checkOneWayToSave(recorder);
        }),
      ),
  );
