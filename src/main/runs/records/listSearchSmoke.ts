/*
 * Checks the shared helpers behind list search, sidebar switches, identity queues and batch
 * selection against written-out results. A single set of nine small lists feeds the search checks,
 * with a sentinel text in fields that a search must not reach. Helpers are called on constants and
 * their answers compared as JSON, so neither a database nor a graph is involved. The expected
 * counts depend on the exact texts in those lists, so a changed name or mood can shift several
 * checks at once.
 */
import {
  capNote,
  filterIdentityQueue,
  filterList,
  filterOptions,
  listFilterSentence,
  listFilterTone,
  matchesQuery,
  type NameGroup,
} from '../../../shared/common/listSearch';
import { BIBLE_FIELDS, type CataloguedKind } from '../../../shared/facts/bibleFields';
import { isSelectable, pruneSelection, selectAllVisible, summariseBatch } from '../../../shared/map/places/refBatch';
import {
  filterSidebar,
  LIST_SEARCH_ORDER,
  type ListedRecords,
  type ListKind,
  type SidebarLists,
  sidebarOpenSections,
} from '../../../shared/records/knowledgeSidebar';
import { SCENE_PROFILE_EVENT_PREFIX } from '../../../shared/types/timeline/timeline';
import { CLOSINGS } from '../kit/closings';
import { selfCheck } from '../kit/selfCheck';

/**
 * The order matters: check 1 compares it with the shared order, and the expected results of checks
 * 3, 8 and 10 are built or written in it.
 */
const ALL_KINDS: ListKind[] = ['character', 'location', 'prop', 'arc', 'secret', 'event', 'draft', 'role', 'reference'];
/**
 * The eight possible combinations of three switches, from none hidden to all three hidden.
 */
const ALL_HIDDEN_SETS: ListKind[][] = [
  [],
  ['character'],
  ['location'],
  ['prop'],
  ['character', 'location'],
  ['character', 'prop'],
  ['location', 'prop'],
  ['character', 'location', 'prop'],
];

/** Stands in every field that only the editors show. */
const HIDDEN = 'zzhiddenzz';

/** A record with the given fields, the sentinel in those named, and nothing in the others. */
function record<Kind extends ListKind>(
  catalogue: CataloguedKind,
  given: Partial<ListedRecords[Kind]>,
  hidden: (keyof ListedRecords[Kind])[],
): ListedRecords[Kind] {
  // Starts from the catalogue's own field list, so a field added there gets an empty value here
  // without an edit.
  const blank = BIBLE_FIELDS[catalogue].map(({ field, kind }) => [field, kind === 'array' ? [] : '']);
  const sentinels = hidden.map((field) => [field, HIDDEN]);
  // Later entries win: a sentinel replaces a blank, and a given value replaces both. A field named
  // in both places would therefore lose its sentinel.
  return { ...Object.fromEntries([...blank, ...sentinels]), ...given };
}

/**
 * The name also fills fullName, so a query can match one character twice, yet it must still count
 * as one row.
 */
const character = (name: string, role: string) =>
  record<'character'>('character', { name, fullName: name, role }, [
    'coreMotivation',
    'greatestFear',
    'fatalFlaw',
    'moralCode',
    'defenseMechanisms',
    'stressResponse',
    'psychology',
    'arcStartState',
    'arcGrowthDirection',
    'arcEndState',
    'secrets',
    'runningThreads',
  ]);

/**
 * The area is the only text that 'NET LOFT' can match, which proves that a search looks into
 * nested places.
 */
function location(name: string, mood: string, area?: string) {
  const subLocations = area ? [{ name: area, description: '' }] : [];
  const shown = { name, mood, locationType: 'primary' as const, subLocations };
  return record<'location'>('location', shown, ['description', 'atmosphere', 'storySignificance']);
}

/**
 * The holder is a character's name, which is how a search for a person reaches the prop list.
 */
const prop = (name: string, currentHolder: string) =>
  record<'prop'>('prop', { name, propType: 'object', currentHolder }, [
    'description',
    'narrativeFunction',
    'symbolism',
  ]);

const secret = (name: string, secretType: string, keeper: string) =>
  record<'secret'>('secret', { name, secretType, keeper, currentStatus: 'kept' }, [
    'content',
    'leverage',
    'stakes',
    'revelation',
  ]);

/**
 * The list kind and the catalogue key differ here: 'arc' takes its fields from 'story_arc'.
 */
const arc = (name: string, summary: string) =>
  record<'arc'>('story_arc', { name, type: 'main', summary }, ['setup', 'crisisPoint', 'resolution']);

const draft = (filename: string, stage: string, version = 1) => ({
  filename,
  episodeNumber: 0,
  version,
  stage,
  content: HIDDEN,
  createdAt: '',
  updatedAt: '',
});

/**
 * Runs of other characters become one hyphen, so 'The Landing!' gives the slug 'the-landing-'
 * after the prefix. The default description is what the query 'moment' finds.
 */
const event = (title: string, chapterTitle: string, names: string[], description = 'a described moment') => ({
  id: `${SCENE_PROFILE_EVENT_PREFIX}${title.toLowerCase().replace(/[^a-z0-9]+/g, '-')}`,
  seqIndex: 10,
  title,
  description,
  timeAnchor: null,
  anchorKind: null,
  anchorSetBy: null,
  duration: null,
  uncertain: false,
  occurredKind: null,
  occurredRef: null,
  revealChapter: null,
  participants: names.map((entityRef) => ({ entityKind: 'character' as const, entityRef, role: null })),
  chapterId: null,
  chapterTitle,
});

const note = (name: string) => ({ name, content: HIDDEN });

/**
 * Without a canonicalRef the proposal is null, so such a group can be found only through its
 * members.
 */
const group = (subjectKind: string, names: string[], canonicalRef?: string): NameGroup => ({
  subjectKind,
  members: names.map((name) => ({ name })),
  proposal: canonicalRef ? { canonicalRef } : null,
});

/**
 * Names recur on purpose of the counts: 'Mara Vance' is a character, a holder and a participant,
 * while 'Oren' is a character, a holder and a keeper.
 */
const RECORDS: SidebarLists = {
  character: [character('Mara Vance', 'pilot'), character('Oren', 'smuggler')],
  location: [location('Old Quay', 'uneasy', 'Net Loft'), location('Lighthouse', 'lonely')],
  prop: [prop('Brass Sextant', 'Mara Vance'), prop('Chart', 'Oren')],
  arc: [arc('The Heist', 'steal the crown')],
  secret: [secret('The Ledger', 'a debt', 'Oren')],
  event: [event('The Landing!', 'Landfall', ['Mara Vance'])],
  draft: [draft('ch01-v12.md', 'rough', 12)],
  role: [note('Mentor')],
  reference: [note('Dynasty')],
};
const EMPTY = Object.fromEntries(ALL_KINDS.map((kind) => [kind, []])) as unknown as SidebarLists;

/** The names of the lists in which a search finds something, with how much. */
const foundBy = (query: string): string =>
  ALL_KINDS.flatMap((kind) => {
    // An empty array adds nothing to a flatMap, so lists without a match vanish and a search that
    // finds nothing gives ''.
    const { matched } = filterSidebar(RECORDS, query).lists[kind];
    return matched > 0 ? `${kind} ${matched}` : [];
  }).join(', ');

export const runListSearchSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'LIST_SEARCH', numbered: true, closing: CLOSINGS.failureList }, ({ ok }) => {
    // JSON makes the comparison depend on order and turns a Set into {}, so sets are spread into
    // arrays before they get here.
    const same = (label: string, found: unknown, expected: unknown) =>
      ok(label, JSON.stringify(found) === JSON.stringify(expected), found);

    same('1. the nine lists stand in their order', LIST_SEARCH_ORDER, ALL_KINDS);
    same('2. no search reaches what only an editor shows', foundBy(HIDDEN), '');
    // Each pair is a query and the answer of foundBy. ' mara ' shows that outer blanks are
    // ignored, 'NET LOFT' that case is, and 'netloft' that an inner space still counts.
    const finds = [
      [' mara ', 'character 1, prop 1, event 1'],
      ['oren', 'character 1, prop 1, secret 1'],
      ['NET LOFT', 'location 1'],
      ['netloft', ''],
      ['lonely', 'location 1'],
      ['crown', 'arc 1'],
      ['debt', 'secret 1'],
      ['landfall', 'event 1'],
      ['moment', 'event 1'],
      ['12', 'draft 1'],
      ['rough', 'draft 1'],
      ['mentor', 'role 1'],
      ['dynasty', 'reference 1'],
    ] as const;
    same(
      '3. a row is found by each text that it shows',
      finds.map(([query]) => [query, foundBy(query)]),
      finds,
    );
    // A missing value must not turn into the word 'null', while a blank query matches even a row
    // with no texts.
    ok('4. a text that is missing never matches', !matchesQuery([null, undefined], 'null') && matchesQuery([], '  '));

    const places = { one: 'place', many: 'places' };
    const search = (rows: string[], query: string) => {
      const slice = filterList(rows, query, (row) => [row]);
      return [slice.reason, listFilterTone(slice), listFilterSentence(slice, places)];
    };
    // Four of these contain 'ay' and only Moor contains 'o', which gives the 4 of 5 and 1 of 5
    // below.
    const five = ['Quay', 'Bay', 'Tray', 'Way', 'Moor'];
    // The reason depends on more than the match count: a blank query is inert, and an empty list
    // is 'empty' rather than 'no-matches'. One hidden row needs 'is' and 'it', several need 'are'
    // and 'them'.
    same(
      '5. a search says what it hides',
      [
        search(five, ' '),
        search([], 'ay'),
        search(five, 'zz'),
        search(['Moor'], 'zz'),
        search(five, 'ay'),
        search(five, 'o'),
        search(['Bay'], 'ay'),
      ],
      [
        ['inert', 'normal', null],
        ['empty', 'empty', 'There are no places here to search.'],
        ['no-matches', 'empty', 'No place matches what you typed. All 5 are hidden — clear the search to see them.'],
        ['no-matches', 'empty', 'No place matches what you typed. All 1 is hidden — clear the search to see it.'],
        ['matches', 'normal', '4 of 5 places · 1 hidden by this search — clear it to see it.'],
        ['matches', 'normal', '1 of 5 places · 4 hidden by this search — clear it to see them all.'],
        ['matches', 'normal', 'All 1 places match — nothing is hidden.'],
      ],
    );
    // The note appears only when the total exceeds what is shown: 50 of 73 withholds 23, while 50
    // of 50 and 60 against 50 give null.
    same(
      '6. a list that is cut short says how much it withholds',
      [capNote(50, 50, places), capNote(60, 50, places), capNote(50, 73, places)],
      [
        null,
        null,
        'Showing the first 50 of 73 places — this list stops at 50; narrow the search to reach the other 23.',
      ],
    );
    // Moor is cleared because 'bay' filters it out. With a blank query the choice stays, even
    // 'gone', which is not among the five options.
    same(
      '7. a choice that the search took off its menu is none',
      [filterOptions(five, 'bay', 'Bay'), filterOptions(five, 'bay', 'Moor'), filterOptions(five, '', 'gone')].map(
        ({ matched, selected }) => [matched, selected],
      ),
      [
        [1, 'Bay'],
        [1, ''],
        [5, 'gone'],
      ],
    );

    const without = (hidden: ListKind[], query: string) => filterSidebar(RECORDS, query, new Set(hidden));
    // Derives the expected kinds by removing the hidden ones, keeping the order of the list passed
    // in.
    const kept = (kinds: ListKind[], hidden: ListKind[]) => kinds.filter((kind) => !hidden.includes(kind));
    // With ['prop'] hidden, a blank query leaves eight kinds, and 'mara' leaves character and
    // event.
    same(
      '8. whole lists are hidden with and without a search',
      ALL_HIDDEN_SETS.map((hidden) => [without(hidden, '').visibleKinds, without(hidden, 'mara').visibleKinds]),
      ALL_HIDDEN_SETS.map((hidden) => [kept(ALL_KINDS, hidden), kept(['character', 'prop', 'event'], hidden)]),
    );
    // Props are switched off, yet their one match stays in the total: character 1, prop 1 and
    // event 1 make 3.
    const { totalMatched, listsWithMatches, totalLists, chips } = without(['prop'], 'mara');
    same('9. a hidden list is still counted', [totalMatched, listsWithMatches, totalLists], [3, 3, 9]);
    // The count on a switch is the number of matches, not the size of the list: character shows 1
    // of its two rows. Kinds with no match keep a switch at 0, because their lists hold records.
    same(
      '10. each list that holds anything keeps its switch',
      chips.map(({ kind, count, hidden }) => [kind, count, hidden]),
      ALL_KINDS.map((kind) => [kind, ['character', 'prop', 'event'].includes(kind) ? 1 : 0, kind === 'prop']),
    );
    // 'lonely' matches only a location, so hiding that one kind hides everything found. With 'zz'
    // all kinds are off too, but nothing was found, so the flag stays false.
    same(
      '11. only what was found and is switched off counts as all hidden',
      [
        without(ALL_KINDS, ''),
        without(['location'], 'lonely'),
        without(ALL_KINDS, 'zz'),
        filterSidebar(EMPTY, 'a'),
      ].map(({ allHidden, reason }) => [allHidden, reason]),
      [
        [true, 'inert'],
        [true, 'matches'],
        [false, 'no-matches'],
        [false, 'empty'],
      ],
    );
    // During a search the matching sections replace the open ones, so 'roles' drops out for
    // 'mara'. A blank query hands back the list that was passed in.
    same(
      '12. a search opens the lists in which it finds something, and then leaves them as they were',
      ['mara', ' '].map((query) => sidebarOpenSections(['roles'], filterSidebar(RECORDS, query), query)),
      [['characters', 'props', 'events'], ['roles']],
    );

    const groups = [
      group('location', ['Old Quay', 'The Quay']),
      group('character', ['M. Vance', 'Captain'], 'Mara Vance'),
      group('location', ['Marahaven']),
    ];
    // The text filter leaves the character group, through its proposed name, and Marahaven. Counts
    // are taken at that point, and only then does the location switch remove Marahaven from the
    // visible groups.
    const queue = filterIdentityQueue(groups, new Set(['location']), 'mara');
    same(
      '13. a group is found by the name proposed for it, and a kind that is switched off keeps its count',
      [queue.visible, queue.kindCounts, queue.matchedByText],
      [
        [groups[1]],
        [
          ['character', 1],
          ['location', 1],
        ],
        2,
      ],
    );

    // The second row has no linkedTo at all, so a missing link must count the same as null.
    const rows = [
      { ref: 'the quay', eventCount: 3, linkedTo: null },
      { ref: 'the loft', eventCount: 2 },
      { ref: 'aboard', eventCount: 9, linkedTo: 'The Gull' },
    ];
    // One of each case: a row that can be chosen, a row already linked, and a ref with no row.
    const selected = new Set(['the quay', 'aboard', 'elsewhere']);
    same('14. what is connected already can not be chosen', rows.map(isSelectable), [true, true, false]);
    same('15. all that can be chosen is chosen', [...selectAllVisible(rows)], ['the quay', 'the loft']);
    // 'elsewhere' goes because it has no row, and 'aboard' goes because it is already linked.
    same('16. a selection loses what is no longer shown', [...pruneSelection(selected, rows)], ['the quay']);
    // Only 'the quay' counts, with its 3 scenes. The 9 of 'aboard' stay out although the selection
    // still holds it, and the 7 stranded rows come back as given.
    const batch = { refs: 1, scenes: 3, strandedRows: 7 };
    same('17. a batch counts only what it will connect', summariseBatch(selected, rows, 7), batch);
  });
