import type { ChapterFromDocument } from '../ingestion/chapterSpine';
import type { BriefOptions } from '../writing/brief';
import type {
  GenerationAnswer,
  RunRootSource,
  WritingAttempt,
  WritingGenerationText,
  WritingRunListing,
} from '../writing/writingRun';
import { channel, push } from './channel';

export const WRITING_RUN_CHANNELS = {
  /** Has one scene written from a chapter's brief. `retryWith` is the `retry` of an earlier answer. */
  'writing:generate':
    channel<
      (
        chapterId: string,
        arrangementId: string | null,
        options: BriefOptions,
        instruction: string,
        retryWith?: WritingAttempt | null,
      ) => GenerationAnswer
    >()(),
  'writingRuns:list': channel<() => WritingRunListing & { source: RunRootSource }>()(),
  'writingRuns:read': channel<(runId: string, callIndex: number) => WritingGenerationText>()(),
  /** Shows the generation's file in the file manager. */
  'writingRuns:reveal': channel<(runId: string, callIndex: number) => { ok: true } | { ok: false; why: string }>()(),
  'writing:makeChapterFromGeneration': channel<(runId: string, callIndex: number) => ChapterFromDocument>()({
    page: 'writingRuns.makeChapter',
  }),
};

export const WRITING_RUN_PUSHES = {
  /** The author has agreed to the scene that is to be written in this series, and its brief goes to the model. */
  'writing:sceneSent': push<[seriesId: string]>(),
};
