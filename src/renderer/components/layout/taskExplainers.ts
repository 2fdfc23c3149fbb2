import type { TaskKind } from '../../../shared/types/app/task';

interface TaskExplainer {
  title: string;
  steps: { name: string; body: string }[];
  duration: string;
  /** Where the job doesn't just stop. */
  onClosing?: string;
}

const SERVICES_GO_ON =
  'If you close the app, an AI on this computer stops. Claude and Gemini go on with what they were sent, and the answers are fetched when you next open this story.';

export const FALLBACK: TaskExplainer = {
  title: "What's happening",
  steps: [{ name: 'Working through your story', body: 'This job is running in the background.' }],
  duration: 'It will tell you when it is done.',
};

export const EXPLAINERS: Partial<Record<TaskKind, TaskExplainer>> = {
  ingest: {
    title: 'Reading your document',
    steps: [
      { name: 'Taking it in', body: 'Your text is kept whole, exactly as you wrote it, and marked off into passages.' },
      {
        name: 'Deciding which passages matter',
        body: 'Title pages and lists are set aside; what tells the story is read.',
      },
      {
        name: 'Reading for people, places and events',
        body: 'Everything found is noted together with the words in your book that say so.',
      },
      {
        name: 'Laying it out for you',
        body: 'What was found waits for your review. Nothing enters your story bible by itself.',
      },
    ],
    duration: 'A chapter takes minutes; a whole novel can take hours, depending on the AI you chose.',
    onClosing: SERVICES_GO_ON,
  },
  promote: {
    title: 'Adding what you approved',
    steps: [
      { name: 'Going through what you approved', body: 'Only what you said yes to is taken.' },
      { name: 'Writing it into your story bible', body: 'Each entry keeps the passage that it came from.' },
    ],
    duration: 'This usually takes less than a minute.',
  },
  consolidate: {
    title: 'Merging duplicates',
    steps: [
      { name: 'Looking for the same person or place twice', body: 'Nicknames, titles and spellings are compared.' },
      { name: 'Bringing them together', body: 'What is clearly the same becomes one entry in your review.' },
    ],
    duration: 'This usually takes a few minutes.',
    onClosing: SERVICES_GO_ON,
  },
  infer: {
    title: 'Working out what your story implies',
    steps: [
      { name: 'Gathering what is known', body: 'Each character is looked at with everything your book says of them.' },
      { name: 'Reading between the lines', body: 'What follows from it is written down, marked as inferred.' },
    ],
    duration: 'This takes longer the more characters your story has.',
    onClosing: SERVICES_GO_ON,
  },
  rescan: {
    title: 'Looking for a quote again',
    steps: [
      { name: 'Reading the passages', body: 'Another model reads the places where the quote should stand.' },
      { name: 'Showing you what it found', body: 'You decide which passage is the right one.' },
    ],
    duration: 'This usually takes a few minutes.',
  },
};
