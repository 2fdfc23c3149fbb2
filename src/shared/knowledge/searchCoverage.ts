/** Every kind of thing that a series holds, and what a search finds of it. An empty answer names the gaps from here. */

export interface Coverage {
  /** With rows of its own in the index, through those of another kind, never, or not yet. */
  breadth: 'indexed' | 'covered-elsewhere' | 'deliberately-not' | 'not-yet';
  /** How much of a record its row holds. */
  depth: 'body' | 'name-only' | 'mixed' | 'not-applicable';
  /** For the author. */
  sentence: string;
  /**
   * Why the kind is covered as it is; optional, since most of the indexed kinds explain themselves
   * in their sentence.
   */
  reason?: string;
  /**
   * Counts taken from real series to back the reason. They are fixed text, not computed, so they
   * don't follow a change in the index.
   */
  measured?: string;
}

/**
 * Short form for a kind with rows of its own that hold the whole record. The notes can add only a
 * reason or a measurement; an indexed kind of another depth has to be written out in full, or
 * shallowDomains would not see it.
 */
const indexed = (sentence: string, notes?: Pick<Coverage, 'reason' | 'measured'>): Coverage => ({
  breadth: 'indexed',
  depth: 'body',
  sentence,
  ...notes,
});

/**
 * The keys are the names of the kinds, and the sentences are meant for the author's eyes. The
 * indexed ones are at present the same sixteen as the keys of SEARCH_ENTITY_LABELS, but no type
 * ties the two lists together, so a kind that gains or loses its rows has to be changed in both.
 * An entry moved away from "not-yet" also changes the count in coverageGapSentence.
 */
const DOMAINS = {
  character_profile: indexed('Characters — name and everything recorded about them.'),
  prop_profile: indexed('Props — the objects that travel through the story.'),
  scene_profile: indexed('Scenes — including what happens in them.'),
  secret: indexed('Secrets, and who knows them.'),
  reference: indexed('Reference notes.'),
  story_arc: indexed('Story arcs.'),
  setup_payoff: indexed('Setups and their payoffs.'),
  draft: indexed('Drafts.'),
  role: indexed('Roles.'),
  series_bible: indexed('The series bible.'),
  lexicon: indexed("The book's own lexicon."),
  chapter_state: indexed('Chapter state.'),
  dialog: indexed('Dialogue lines.'),
  prose: indexed('The manuscript itself — but only documents that have been promoted.', {
    reason: 'Prose that has not been promoted stays in ingestion staging, which is never indexed.',
  }),
  superseded: indexed('Retconned values, which exist nowhere else.'),
  location: indexed(
    'Places — every location in the bible and every place on the map, findable by what they are near, what contains them, and what their position was solved from.',
    { measured: 'Rows that held nothing but a name went from 126 to 0 on one series, and from 140 to 0 on another.' },
  ),
  story_events: {
    breadth: 'covered-elsewhere',
    depth: 'not-applicable',
    sentence: "Timeline events are found as their scenes, and open on the Globe's Timeline tab.",
    reason: "An event carries its scene's title and synopsis word for word: it gives a hit a place to open, not a row.",
    measured: "173 of 176 event titles of one series are a scene's name; 42 of 42 and 119 of 119 on two others.",
  },
  bible_facts: {
    breadth: 'covered-elsewhere',
    depth: 'not-applicable',
    sentence: 'Recorded facts are found through the character, place or scene they are about.',
    reason: "A subject's columns carry its facts, so their text is in its row already.",
    measured: 'Of 40 sampled values, 39 were found on one series and 37 on another.',
  },
  ingestion_candidates: {
    breadth: 'deliberately-not',
    depth: 'not-applicable',
    sentence: 'Material waiting in ingestion review is not searchable until it is promoted.',
    reason: 'Nothing that waits in review reaches the search before it is promoted.',
  },
  place_sources: {
    breadth: 'covered-elsewhere',
    depth: 'not-applicable',
    sentence: 'A place is findable by the anchor its position was solved from.',
    reason: "The anchor's name is part of the location's row; the rest of the solver's account repeats the relations.",
    measured: 'It adds a name to 31 of 126 once hollow rows of one series, and to none of 140 on one without a seed.',
  },
  stranded_movers: {
    breadth: 'covered-elsewhere',
    depth: 'not-applicable',
    sentence: 'A character on a setting that names no place is found through the scene that setting belongs to.',
    reason: "A scene's row holds its setting and its participants, so the words of the setting lead to the character.",
    measured: "The setting stands in its scene's row on every scene of three series (177, 105 and 119 scenes).",
  },
  place_relations: {
    breadth: 'covered-elsewhere',
    depth: 'not-applicable',
    sentence: 'How places sit relative to one another is searched as the places themselves.',
    reason: 'Each place carries the name of the place on the other side in its own row.',
    measured: 'A relation touches every once hollow row: 126 of 126, and 140 of 140.',
  },
  entity_variants: {
    breadth: 'not-yet',
    depth: 'not-applicable',
    sentence: 'Links between the co-resident identities of one person or place cannot be searched.',
    reason: 'A link holds two names and no prose of its own.',
    measured: '73 and 24 links on two series.',
  },
  traversal_edges: {
    breadth: 'not-yet',
    depth: 'not-applicable',
    sentence: 'Ways through between places cannot be searched.',
    reason: 'Its only prose is a note, which no series has filled.',
    measured: '4 rows on one series, none with a note.',
  },
  frame_terrain_features: {
    breadth: 'not-yet',
    depth: 'not-applicable',
    sentence: 'Imported terrain features cannot be searched.',
    reason: 'Terrain is imported, not written by the author, and its names repeat.',
    measured: '2,710 rows on one series; 2 distinct names on another.',
  },
  location_containments: {
    breadth: 'covered-elsewhere',
    depth: 'not-applicable',
    sentence: 'What contains what is searched as the places themselves.',
    reason: "A contained place carries its container's name, as it does those of its other relations.",
    measured: 'It adds to the relations on 2 rows of one series and 1 of another.',
  },
  character_relationships: {
    breadth: 'not-yet',
    depth: 'not-applicable',
    sentence: 'What is recorded about a relationship between two characters cannot be searched.',
    reason: 'The facts of a relationship have no row of their own in the index.',
    measured: '57 rows and 124 facts on one series.',
  },
  character_skills: {
    breadth: 'not-yet',
    depth: 'not-applicable',
    sentence: 'What a character can do cannot be searched.',
    reason: 'The facts of a skill have no row of their own in the index.',
    measured: '40 rows and 40 facts on one series.',
  },
} satisfies Record<string, Coverage>;

/**
 * Works because DOMAINS is checked with satisfies, which keeps its exact keys; annotated as a
 * Record<string, Coverage>, this would be just string.
 */
export type CoverageDomain = keyof typeof DOMAINS;
/**
 * The same object under a wider type. An entry such as ingestion_candidates has no measured field,
 * and its own narrow type would not let a caller ask for one; as Coverage it reads as undefined.
 */
export const SEARCH_COVERAGE: Record<CoverageDomain, Coverage> = DOMAINS;

/**
 * Object.keys is typed as plain strings, and the cast gives the key type back. It holds as long as
 * nothing adds keys to the object at run time. The order is that of the entries above, and the two
 * filters below keep it.
 */
export const allCoverageDomains = () => Object.keys(SEARCH_COVERAGE) as CoverageDomain[];

/**
 * Only "not-yet" counts as a gap. What is covered elsewhere can be found by way of another kind,
 * and what is deliberately left out, such as material in ingestion review, is a decision and not
 * something still to come.
 */
export const uncoveredDomains = (): CoverageDomain[] =>
  allCoverageDomains().filter((domain) => SEARCH_COVERAGE[domain].breadth === 'not-yet');

/** Those that are found by little more than a name. */
export const shallowDomains = (): CoverageDomain[] =>
  allCoverageDomains().filter((domain) => {
    // Both fields are needed: kinds without rows carry the depth "not-applicable" and are no
    // shallow finds. Each indexed kind now has the depth "body", so the list is empty until one is
    // entered as "name-only" or "mixed".
    const { breadth, depth } = SEARCH_COVERAGE[domain];
    return breadth === 'indexed' && (depth === 'name-only' || depth === 'mixed');
  });

/**
 * Meant for an empty search result, so that finding nothing isn't taken as proof that the book
 * holds nothing.
 */
export function coverageGapSentence(): string {
  // Both numbers are counted afresh from the table at each call, so the sentence can't drift from
  // it. With the entries above it speaks of 5 of 28 kinds.
  const [uncovered, total] = [uncoveredDomains().length, allCoverageDomains().length];
  // Needed as a case of its own, since the other sentence would report "0 of 28" and still warn of
  // a gap.
  if (uncovered === 0) return `Every one of the ${total} kinds of thing this book holds is searchable.`;
  return `${uncovered} of ${total} kinds of thing this book holds are not searchable yet — so this may be a gap in the search rather than an absence in the book.`;
}
