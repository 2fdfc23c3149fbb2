/*
 * Builds items with a single inferred field, sends them through a run under a chosen hand, and
 * wraps such work in a series with a graph and no network. The job gets the recorder, the graph
 * and the list of attempted requests, and the task registry is reset once it settles, whether it
 * passed or threw. The counters run nothing: they search the source text of promotion.
 */
import { format } from 'node:util';
import type { CandidateType, ExtractedItem } from '../../../../shared/types/ingestion/extraction';
import type { PromotionSummary } from '../../../../shared/types/ingestion/promotion';
import { subjectCanonKinds } from '../../../db/subjectCanon';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { __resetTaskRegistryForTest } from '../../../services/tasks/taskRegistry';
import { type Recorder, selfCheck } from '../../kit/selfCheck';
import { findModule } from '../../kit/sourceText';
import { fp, item, refuseNetwork, runAs, scriptedExtractor, withSeriesAndGraph } from '../kit';

/** What the checks of how a subject comes into being share. */

/** The kinds that promotion makes by name, each with its table. */
export const NAMED_KINDS = subjectCanonKinds() as { kind: CandidateType; table: string }[];

export const stated = (type: CandidateType, name: string, field: string, value: unknown): ExtractedItem =>
  item(type, name, { [field]: value }, [fp(field, 'inferred', 'high', { reasoning: 'stated' })]);

/** The title is part of the text, so that each drive has a document of its own. */
export const drive = (
  graph: GraphClient,
  hand: 'ai' | 'author',
  title: string,
  items: ExtractedItem[],
): Promise<PromotionSummary> =>
  runAs(graph, hand, {
    title,
    text: `The detective came to the castle at dusk. And ${title} was already there, with Maubert waiting.`,
    extractor: scriptedExtractor(() => items),
  });

/**
 * Empty without errors, so it can be appended to a message as it is.
 */
export const errorsOf = ({ errors }: PromotionSummary): string =>
  errors.length === 0
    ? ''
    : ` ⚠️ ${errors.length} adapter error(s): ${errors.map(({ message }) => message).join(' · ')}`;

/**
 * The pattern needs the g flag; without it `match` answers the first hit and its groups, and the
 * length is no count. No hit gives null, hence 0.
 */
export const countInPromotion = (calls: RegExp): number =>
  findModule('services/ingestion/promotion').text.match(calls)?.length ?? 0;

/**
 * Counts calls such as `createThing(` and table entries such as `create: createThing`. A bare name
 * in an import list matches neither form.
 */
export const countCreateSites = (): number => countInPromotion(/\bcreate[A-Z]\w+\(|\bcreate: create[A-Z]/g);

/** A self-check without a network that prints only what fails. */
export const quietCheck = (
  name: string,
  lastLine: (count: number, summary: string) => string,
  job: (recorder: Recorder, graph: GraphClient, requests: string[]) => Promise<string>,
): Promise<0 | 1> =>
  selfCheck(
    {
      name,
      lines: 'none',
      closing: {
        passed: ({ count, summary }) => lastLine(count, summary),
        failed: ({ labels }) => [...labels.map((label) => `  ✗ ${label}`), `${name}_FAIL ${labels.length}`].join('\n'),
        failedOnStderr: true,
        escaped: { line: (failure) => format(`${name}_FAIL`, failure), onStderr: true },
      },
    },
    (recorder) =>
      refuseNetwork(name, (requests) => withSeriesAndGraph((graph) => job(recorder, graph, requests))).finally(
        __resetTaskRegistryForTest,
      ),
  );
