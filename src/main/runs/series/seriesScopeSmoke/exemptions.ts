import type { ChannelName } from '../../../../shared/types/ipc';

/** Plain channels that write to a series after a wait and need no pin, each with the reason. */
export const PIN_EXEMPT: Partial<Record<ChannelName, string>> = {
  'series:create': 'It creates the series and switches to it; a pin would hold it to the series that it left.',
  'storage:census':
    'The sample is that of whichever series is open at the end: it is written only where its path matches.',
  'ingestion:promotePreflight': 'It only asks which types have an adapter, and calls none of them.',
  'citations:rescanPreview': 'It fills the review queue before it waits, and only reads afterwards.',
  'writing:approve': 'It only hands an answer to a waiting message, which goes on in the pin of its own request.',
  'dev:seedChoreographyDemo': 'It switches to the demo and seeds that; a pin would hold it to the series that it left.',
  'series:switch': 'It is the switch itself; a pin would hold it to the series that it left.',
};

/** Page stores that talk to the main process and keep their state when another series is opened. */
export const APP_WIDE_STORES: Record<string, string> = {
  seriesStore: 'It holds the list of series and which one is open.',
  typing: 'Each editor takes its own entry away when the switch closes it.',
  recordWrites: 'It keeps nothing: these are the actions of the writing store, which is registered.',
  keptTicks: 'It keeps the ticks of each series under its id; those that are shown are in the writing store.',
  sceneWriting: 'It keeps the last scene of each series under its id, and shows that of the open one.',
  conversationSlice: 'It is a part of the writing store, which is registered.',
  useNavCounts: 'It keeps only how often a recount was asked for; the counts are read again in each series.',
  modelDownloads: 'A model is downloaded for the computer, whatever series is open.',
};
