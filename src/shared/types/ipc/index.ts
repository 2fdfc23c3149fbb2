/*
 * Joins the catalogues of all areas into one table of requests, sets the pushes beside it, and
 * derives from both the types of the page's bridge. A row's listener gives a method its arguments
 * and result; its options give the method's path and mark a series write. The path is worked out
 * twice, by `PathOf` for the types and by `methodPathOf` at run time, and both must keep the same
 * rule, or the page would see a method typed where none stands. A new catalogue takes part once it
 * is listed in `CATALOGUES`.
 */
import type { SeriesRecord } from '../app/series';
import type { TaskRecord } from '../app/task';
import { AI_CHANNELS, type ModelPullProgress } from './ai';
import { APP_CHANNELS } from './app';
import { AUDIT_CHANNELS } from './audits';
import { BIBLE_CHANNELS } from './bible';
import { BOOK_CHANNELS } from './books';
import { type ArgsOf, type ListenerOf, push, type RowOptions } from './channel';
import { CITATION_CHANNELS } from './citations';
import { CLOCK_CHANNELS } from './clock';
import { DIALOG_CHANNELS } from './dialogs';
import { DISCLOSURE_CHANNELS } from './disclosure';
import { DOCUMENT_TABLE_CHANNELS } from './documentTables';
import { EDITOR_CHANNELS } from './editors';
import { EXCHANGE_CHANNELS } from './exchange';
import { FRAME_CHANNELS } from './frames';
import { GATHER_CHANNELS } from './gather';
import { GRAPH_CHANNELS } from './graph';
import { HISTORY_CHANNELS } from './history';
import { IDENTITY_CHANNELS } from './identity';
import { INGESTION_CHANNELS } from './ingestion';
import { MAP_CHANNELS } from './map';
import { MOVEMENT_CHANNELS } from './movement';
import { PACKET_CHANNELS } from './packets';
import { RECORD_CHANNELS } from './records';
import { SEARCH_CHANNELS } from './search';
import { SERIES_CHANNELS } from './series';
import { SETTINGS_CHANNELS } from './settings';
import { SUPPORT_CHANNELS } from './support';
import { TASK_CHANNELS } from './tasks';
import { TERRAIN_CHANNELS } from './terrain';
import { TIMELINE_CHANNELS } from './timeline';
import { UPKEEP_CHANNELS } from './upkeep';
import { VARIANT_CHANNELS } from './variants';
import { WRITERS_ROOM_CHANNELS, WRITERS_ROOM_PUSHES } from './writersRoom';
import { WRITING_RUN_CHANNELS, WRITING_RUN_PUSHES } from './writingRuns';

/** One file a catalogue. */
export const CATALOGUES = [
  APP_CHANNELS,
  SERIES_CHANNELS,
  EXCHANGE_CHANNELS,
  BOOK_CHANNELS,
  DIALOG_CHANNELS,
  EDITOR_CHANNELS,
  SETTINGS_CHANNELS,
  AI_CHANNELS,
  TASK_CHANNELS,
  BIBLE_CHANNELS,
  CITATION_CHANNELS,
  DOCUMENT_TABLE_CHANNELS,
  HISTORY_CHANNELS,
  RECORD_CHANNELS,
  VARIANT_CHANNELS,
  IDENTITY_CHANNELS,
  GRAPH_CHANNELS,
  SEARCH_CHANNELS,
  UPKEEP_CHANNELS,
  INGESTION_CHANNELS,
  PACKET_CHANNELS,
  WRITERS_ROOM_CHANNELS,
  WRITING_RUN_CHANNELS,
  TIMELINE_CHANNELS,
  FRAME_CHANNELS,
  MOVEMENT_CHANNELS,
  MAP_CHANNELS,
  CLOCK_CHANNELS,
  TERRAIN_CHANNELS,
  DISCLOSURE_CHANNELS,
  AUDIT_CHANNELS,
  GATHER_CHANNELS,
  SUPPORT_CHANNELS,
] as const;

/**
 * Intersects the tuple member by member: [A, B] gives A & B & unknown, which is A & B. It needs
 * the `as const` of `CATALOGUES`; a plain array type has no first element to infer, so the result
 * would be `unknown` and no channel name would be left.
 */
type Joined<List> = List extends readonly [infer First, ...infer Rest] ? First & Joined<Rest> : unknown;

/** Every request the page can make, one row a channel. */
export const CHANNELS: Joined<typeof CATALOGUES> = Object.assign({}, ...CATALOGUES);

/** Everything the main process tells the page unasked. */
export const PUSHES = {
  'series:switched': push<[series: SeriesRecord]>(),
  'task:update': push<[task: TaskRecord]>(),
  'neo4j:stateChanged': push<[state: string]>(),
  'ready:navigate': push<[route: string]>(),
  'ollama:pullProgress': push<[progress: ModelPullProgress]>(),
  'writing:savedElsewhere': push<[seriesName: string]>(),
  ...WRITERS_ROOM_PUSHES,
  ...WRITING_RUN_PUSHES,
};

type Channels = typeof CHANNELS;
export type ChannelName = keyof Channels;
export type ChannelListener<N extends ChannelName> = ListenerOf<Channels[N]>;
type OptionsOf<N extends ChannelName> = Channels[N] extends { options: infer O } ? O : never;
/**
 * Maps each name to itself or to `never`, then reads all the values as one union, from which
 * `never` vanishes. 'history:restore' stays in; so does 'lexicon:delete', as its further `page`
 * option doesn't hinder the match.
 */
export type SeriesWriteName = {
  [N in ChannelName]: OptionsOf<N> extends { write: 'series' } ? N : never;
}[ChannelName];

export type PushName = keyof typeof PUSHES;
/**
 * Kept as a tuple so that `on` can spread it into the listener's parameters.
 */
export type PushArgs<N extends PushName> = ArgsOf<(typeof PUSHES)[N]>;

/** 'series:switch' is `taleweft.series.switch(…)`, unless its row says otherwise. */
type PathOf<N extends ChannelName> =
  OptionsOf<N> extends { page: infer P } ? P : N extends `${infer Group}:${infer Verb}` ? `${Group}.${Verb}` : never;
/**
 * The page gets a promise even where the listener answers at once; `Awaited` unwraps a listener
 * that is itself async, so that its result isn't typed as a promise twice over. With `never[]` as
 * parameters the constraint admits listeners of whatever arguments.
 */
type Request<L extends (...args: never[]) => unknown> = (...args: Parameters<L>) => Promise<Awaited<ReturnType<L>>>;
/**
 * Still flat, with dotted keys such as 'graphView.getLayout'. For a row with `page: null` the key
 * is `null & string`, which is `never`, and a mapped type drops such a key, so the method is
 * missing from the bridge's type.
 */
type Methods = { [N in ChannelName as PathOf<N> & string]: Request<ChannelListener<N>> };
/**
 * Turns dotted keys into objects within objects by splitting at the first dot: 'series.switch'
 * goes to `series`, and the rest, 'switch', is nested again until no dot is left.
 */
type Nested<M> = {
  /**
   * Many paths of one group land on the same key. Each gathers all the keys of that group, so they
   * yield the same object and their union is that object.
   */
  [Path in keyof M & string as Path extends `${infer Group}.${string}`
    ? Group
    : Path]: Path extends `${infer Group}.${string}`
    ? Nested<{ [Inner in keyof M & string as Inner extends `${Group}.${infer Rest}` ? Rest : never]: M[Inner] }>
    : M[Path];
};

/** What the page finds as `window.taleweft`. */
export type Bridge = Nested<Methods> & {
  /** Listens until the returned function is called; a name that is no push event is never heard. */
  on<N extends PushName>(event: N, listener: (...args: PushArgs<N>) => void): () => void;
};

/** Where a channel's method stands on the bridge, as steps from `taleweft`; null when the page doesn't call it. */
export function methodPathOf(name: string, { page }: RowOptions): string[] | null {
  // Compared with null and not merely tested for being falsy, since an absent `page` means the
  // default path below.
  if (page === null) return null;
  // 'series:switch' without a page becomes 'series.switch' and then ['series', 'switch'];
  // 'rel:addGender' goes by its page to ['writing', 'addGender']. `replace` with a string changes
  // only the first colon, where `PathOf` splits too.
  return (page ?? name.replace(':', '.')).split('.');
}
