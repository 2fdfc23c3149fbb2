/*
 * Measures how many rows of a series fill each column that can say when something happens.
 * `ANCHOR_INVENTORY` names the columns, and `measureColumn` counts one of them, after finding out
 * whether its table and column exist at all. The inputs of the cited ranges take the same path, so
 * both results can be read as `ColumnFill`.
 */
import { filledText } from '../../../../../shared/identity/filledValues';
import { CITED_AT_INPUTS } from '../../../../db/queries/identity/citedRanges';
import { tableColumns, tableExists, valuesOf } from '../../../../db/queries/identity/tableRows';

/** The columns of a series that already say when something happens, and how full they are. */

export interface AnchorSpec {
  table: string;
  column: string;
  /**
   * A label for the reader of the census: it is passed on with the result and has no part in the
   * counting.
   */
  shape: 'seq-real' | 'free-text' | 'enum-kind' | 'flag' | 'chapter-int' | 'codepoint-span' | 'arc-bucket';
  /**
   * Counts a stored 0 as unset, for columns where 0 stands for "no value". Without it a payoff in
   * chapter 0 would look like a known chapter.
   */
  zeroIsEmpty?: boolean;
  /** The schema has no such column, which shows that the census tells an absent column from an empty one. */
  probe?: boolean;
  /**
   * Explains the entry here in the inventory. `measureAnchor` does not pass it on.
   */
  note: string;
}

// biome-ignore format: a table reads best with one line a row
export const ANCHOR_INVENTORY: readonly AnchorSpec[] = [
  { table: 'story_events', column: 'seq_index', shape: 'seq-real', note: 'story order; every event has one' },
  { table: 'story_events', column: 'time_anchor', shape: 'free-text', note: 'the stated when, in prose' },
  { table: 'story_events', column: 'anchor_kind', shape: 'enum-kind', note: 'the kind of the stated when' },
  { table: 'story_events', column: 'duration', shape: 'free-text', note: 'how long it took, in prose' },
  { table: 'story_events', column: 'uncertain', shape: 'flag', zeroIsEmpty: true, note: 'the only mark of uncertainty' },
  { table: 'story_events', column: 'reveal_chapter', shape: 'chapter-int', note: 'when the reader is told' },
  { table: 'setup_payoffs', column: 'payoff_chapter', shape: 'chapter-int', zeroIsEmpty: true, note: '0 is no chapter' },
  { table: 'chapter_states', column: 'chapter_number', shape: 'chapter-int', note: 'the key of a state' },
  { table: 'chapters', column: 'number', shape: 'chapter-int', note: 'the chapters themselves; there may be none' },
  { table: 'secret_profiles', column: 'first_hinted', shape: 'free-text', note: 'when the reader first suspects' },
  { table: 'secret_profiles', column: 'revelation', shape: 'free-text', note: 'when the secret breaks' },
  { table: 'prop_profiles', column: 'first_appearance', shape: 'free-text', note: 'prose, by which no audit can sort' },
  { table: 'prop_profiles', column: 'first_appearance_seq', shape: 'seq-real', probe: true, note: 'what an audit would sort by' },
  { table: 'scene_profiles', column: 'chapter_id', shape: 'chapter-int', note: 'which chapter holds the scene' },
  { table: 'scene_profiles', column: 'char_start', shape: 'codepoint-span', note: 'its place in a document' },
  { table: 'character_profiles', column: 'arc_start_state', shape: 'arc-bucket', note: 'a person over time, 1 of 3' },
  { table: 'character_profiles', column: 'arc_growth_direction', shape: 'arc-bucket', note: '2 of 3' },
  { table: 'character_profiles', column: 'arc_end_state', shape: 'arc-bucket', note: '3 of 3' },
  { table: 'character_profiles', column: 'current_status', shape: 'arc-bucket', note: 'a now without a stated when' },
];

/**
 * An absent table, an absent column and an empty table all give 0 of 0, so `status` has to be read
 * before the numbers. `filled` is never more than `rows`.
 */
export interface ColumnFill {
  table: string;
  column: string;
  status: 'ok' | 'absent-table' | 'absent-column';
  rows: number;
  filled: number;
}

/**
 * Blank is decided by `filledText`. The zero test compares text, and matches '0' and '0.0' but no
 * other spelling, such as '00'.
 */
function isSet(value: unknown, zeroIsEmpty = false): boolean {
  const text = filledText(value);
  return text !== '' && !(zeroIsEmpty && (text === '0' || text === '0.0'));
}

/**
 * The column is looked up first, and `valuesOf` is not reached for one that is missing. Only then
 * is the table asked for, to tell which of the two is absent. For a column that exists, `rows`
 * counts the values read, filled or not: seven events of which one has a time give 1 of 7.
 */
function measureColumn(table: string, column: string, zeroIsEmpty = false): ColumnFill {
  if (!tableColumns(table).includes(column)) {
    return { table, column, status: tableExists(table) ? 'absent-column' : 'absent-table', rows: 0, filled: 0 };
  }
  const values = valuesOf(table, column);
  const filled = values.filter((value) => isSet(value, zeroIsEmpty)).length;
  return { table, column, status: 'ok', rows: values.length, filled };
}

/**
 * `probe` defaults to false, so each result carries a plain yes or no even where the entry leaves
 * it out.
 */
export const measureAnchor = ({ table, column, shape, zeroIsEmpty, probe = false }: AnchorSpec) => ({
  ...measureColumn(table, column, zeroIsEmpty),
  shape,
  probe,
});

/** What the cited ranges are read from. */
export const measureInputs = () =>
  CITED_AT_INPUTS.flatMap(({ table, columns, writer }) =>
    columns.map((column) => ({ ...measureColumn(table, column), writer })),
  );
