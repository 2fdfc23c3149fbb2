import type { TieDetails } from './character';
import type { ChapterState } from './records';

/** What a character is, and what the story has told of them up to a chapter. */
export interface CharacterKnowledge {
  name: string;
  currentStatus: string;
  secrets: string;
  runningThreads: string;
  relationships: { target: string; rel: string; props: Partial<TieDetails> }[];
  episodeStates: Omit<ChapterState, 'immediateConsequences'>[];
}
