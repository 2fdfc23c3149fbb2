import { groupGatherByKind, matchesGatherQuery } from '../../../../shared/audits/gather';
import { GATHER_KIND_ORDER, type GatherItem, type GatherKind } from '../../../../shared/types/audits/gather';
import { CLOSINGS } from '../../kit/closings';
import { sameIn, selfCheck } from '../../kit/selfCheck';

const itemOf = (kind: GatherKind, ref: string, word: string, snippet: string): GatherItem => ({
  kind,
  ref,
  label: `${ref} — ${word}`,
  snippet,
});

const IN_LABEL = itemOf('prop_function', 'The Lantern', 'function', 'It shows them the way down.');
const IN_SNIPPET = itemOf('character_secret', 'Helen Stoner', 'secret', 'She hid the lantern from him.');
const IN_CAPITALS = itemOf('location_lore', 'The Cellar', 'lore', 'A LANTERN still hangs by the stair.');
const ARC = itemOf('story_arc', 'The Speckled Band', 'arc', 'A stepfather, a will, a snake.');
const SYMBOL = itemOf('prop_symbolism', 'The Lantern', 'symbol', 'Her father, still watching.');
const RING = itemOf('prop_symbolism', 'The Ring', 'symbol', 'A promise nobody kept.');
const CATALOGUE = [IN_LABEL, IN_SNIPPET, IN_CAPITALS, ARC, SYMBOL, RING];

const ALL_KINDS =
  'character_secret character_thread location_lore prop_function prop_symbolism reference_note series_bible setup_payoff story_arc';

const hitsFor = (query: string): GatherItem[] => CATALOGUE.filter((item) => matchesGatherQuery(item, query));

export const runGatherBrowseSmoke = (): Promise<0 | 1> =>
  selfCheck(
    {
      name: 'GATHER_BROWSE',
      banner: 'GATHER_BROWSE smoke — searching and grouping a 758-item catalogue (25-09)',
      closing: CLOSINGS.failureList,
    },
    (recorder) => {
      const same = sameIn(recorder);
      const hits = hitsFor('lantern');
      same('1. an empty or whitespace-only query matches every item', ['', '   '].map(hitsFor), [CATALOGUE, CATALOGUE]);
      recorder.ok(
        '2. ★ a snippet-only hit survives the filter (the label never contains the word)',
        hits.includes(IN_SNIPPET),
        hits,
      );
      same(
        '3. ★ a differently-cased query still matches, in both directions',
        ['THE LANTERN', 'the lantern'].map((query) => matchesGatherQuery(IN_LABEL, query)),
        [true, true],
      );
      same('4. an item matching nowhere is excluded', hits, [IN_LABEL, IN_SNIPPET, IN_CAPITALS, SYMBOL]);
      same('5. ★ a group counts its OWN items — one item in, count of one out', groupGatherByKind([IN_SNIPPET]), [
        { kind: 'character_secret', items: [IN_SNIPPET], count: 1 },
      ]);
      same(
        '6. ★ GATHER_KIND_ORDER holds every GatherKind exactly once',
        GATHER_KIND_ORDER.toSorted().join(' '),
        ALL_KINDS,
      );
      same(
        '7. groups are in declared order and a kind with no hits gets NO header (never a "(0)" row)',
        groupGatherByKind(hits).map(({ kind, count }) => `${kind} ${count}`),
        ['character_secret 1', 'location_lore 1', 'prop_function 1', 'prop_symbolism 1'],
      );
      same(
        '8. grouping the unfiltered catalogue loses nothing and duplicates nothing',
        groupGatherByKind(CATALOGUE).map(({ count, items }) => [count, ...items]),
        [
          [1, IN_SNIPPET],
          [1, IN_CAPITALS],
          [1, IN_LABEL],
          [2, SYMBOL, RING],
          [1, ARC],
        ],
      );
      same('9. an empty catalogue yields no groups and does not throw', groupGatherByKind([]), []);
    },
  );
