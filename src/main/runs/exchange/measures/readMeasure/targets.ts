/*
 * Sets which series are measured and which texts each is held against. `TARGETS` drives the
 * copying, the census and the edition comparison, in the order listed. Each series starts with two
 * texts derived from its own manuscript, followed by editions read from files.
 */
import { AUTHORS_SERIES } from '../../../kit/realSeries';

type OtherKind = 'same eBook, updated since' | 'translation' | 'another printing' | 'revised text';

/** An edition to hold a series' reading against. Those with a file are the author's to put into the editions folder. */
export type Pair = { label: string } & ({ kind: 'identical' | 're-typeset' } | { kind: OtherKind; file: string });

/**
 * `identical` is the control: `measureEditions` counts a problem if it falls short of A's own
 * figures. The `re-typeset` result is printed but not judged.
 */
const OWN_TEXT: Pair[] = [
  { label: 'itself', kind: 'identical' },
  { label: 're-typeset', kind: 're-typeset' },
];

/**
 * These helpers keep label and kind paired. `file` is a bare name that `textOf` joins to the
 * editions folder.
 */
const updated = (file: string): Pair => ({ label: 'updated release', kind: 'same eBook, updated since', file });
const translated = (file: string): Pair => ({ label: 'translation', kind: 'translation', file });
const reprinted = (file: string): Pair => ({ label: 'another printing', kind: 'another printing', file });
const revised = (file: string): Pair => ({ label: 'revised text', kind: 'revised text', file });

/**
 * The slug in `IMPORTED_TWICE` has to appear here as well, because `importTwice` bundles a copy
 * that is made just for these series.
 */
export const TARGETS: { slug: string; pairs: Pair[] }[] = [
  { slug: AUTHORS_SERIES.main, pairs: [...OWN_TEXT, updated('pg11.txt'), translated('pg12.txt')] },
  { slug: AUTHORS_SERIES.second, pairs: [...OWN_TEXT, updated('pg21.txt'), translated('pg22.txt')] },
  { slug: AUTHORS_SERIES.third, pairs: [...OWN_TEXT, updated('pg31.txt'), reprinted('pg32.txt')] },
  {
    slug: 'fourth-series',
    pairs: [...OWN_TEXT, updated('pg41.txt'), translated('pg42.txt'), reprinted('pg43.txt'), revised('pg44.txt')],
  },
];

/** The series that is imported twice. */
export const IMPORTED_TWICE = { slug: AUTHORS_SERIES.main, name: 'Main Series' };
