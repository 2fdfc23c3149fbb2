/*
 * Checks what becomes of a field once something other than a text has written it: the ghostwriter,
 * a tool or she herself. A life sets up a record, changes it by an act and mostly hands in a
 * further text; `leadLives` runs these steps in order on one series and then checks what the bible
 * says or what waited for her. The outcome hangs on whose word came last and on whether the new
 * text has news of that very field, so swapping two steps makes another case. Where a sentence
 * can't state the result, an act in the list looks at the stored row itself.
 */
import { expect } from 'vitest';
import { getRawDatabase } from '../../../../../src/main/db/database';
import {
  listFactsForSubject,
  setFactCanonical,
  setFactRatified,
} from '../../../../../src/main/db/queries/facts/bibleFacts';
import { SUBJECT_ROWS } from '../../../../../src/main/db/queries/facts/subjectRows';
import type { GraphClient } from '../../../../../src/main/services/graph/GraphClient';
import { updateCharacter } from '../../../../../src/main/services/records/characters/characters';
import { author, correct, enter, ghostwriter, merge } from './acts';
import { evening, leadLives, promote } from './kit';

/**
 * What the ghostwriter has changed in a record stays until a text says something new of that field. What she has written
 * herself stays as she settled it.
 */

const keeper = 'Storm: Wren is a keeper. / Mill / Ford';
/**
 * A new draft with news, but none about her trade: Storm repeats the sentence of `keeper` word for
 * word, and only Mill adds something. That keeps apart two questions, whether the draft was taken
 * in at all, which her build shows, and whether it touched the trade. After HEAD KEEPER the trade
 * has to stay, and after an emptied field it has to come back as keeper. It has nothing to do with
 * the option `asBefore` of `evening`.
 */
const asBefore = "Storm: Wren is a keeper. / Mill: Wren's build: tall. / Ford";
/**
 * The old trade stays in Storm while Mill, a later chapter, tells a new one, so the draft holds
 * both and pilot is the news. The chapters are those of `keeper`, which makes this a draft of the
 * same novel and not a sequel. One life swaps pilot for vip, to show that a difference in capitals
 * alone doesn't displace her own VIP.
 */
const pilot = 'Storm: Wren is a keeper. / Mill: Wren is a pilot. / Ford';

/** Takes her trade out of the record. */
const emptiedBy =
  (actor: 'human' | 'tool') =>
  ({ graph }: { graph: GraphClient }) =>
    updateCharacter(graph, 'Wren', { occupation: '' }, actor);
/**
 * Reads the stored row, because the life that ends with it has no `bible` sentence to compare. It
 * must follow the draft that offers pilot: checked before, it would merely confirm that the field
 * had been emptied. A record that is gone altogether fails here too, since undefined doesn't match
 * an object.
 */
const hasNoTrade = () => expect(SUBJECT_ROWS.character?.('Wren')).toMatchObject({ occupation: '' });

/**
 * To be called inside an act, as the lives do, and not while the list of evenings is built, when
 * no evening has yet made a fact. The name counts as well: the ruling on Beth's trade is made
 * before she is merged into Wren, while the fact is still listed under Beth. A missing fact raises
 * no error in the lookup itself, so a mistyped field isn't reported at this point.
 */
const factId = (kind: 'character' | 'story_arc', name: string, field: string): string =>
  listFactsForSubject(kind, name).find((one) => one.field === field)?.id ?? '';

/**
 * The `asked` of a life is compared after its last evening, so a question on an earlier one needs
 * this check. `evening` notes what waits before it approves anything, and each later evening
 * overwrites the note. It therefore has to stand directly behind the evening that it judges, as it
 * does between the chapters that come back from number 2 and from number 4.
 */
const nothingAsked = ({ asked }: { asked: string[] }) => expect(asked).toEqual([]);

/**
 * The hand 'variant' makes the text non-canonical, a world beside her own. No other file name is
 * given, so it is called salt.txt, and that is the mark in 'Wren (salt.txt)', which keeps the
 * friend's Wren apart from hers. `evening` also notes this text as the novel handed in last: a '…'
 * directly afterwards would repeat the friend's text, so the life that uses one has her own Storm
 * in between.
 */
const friendsVersion = (told: string) => evening(`Inn: ${told} / Quay / Well`, { hand: 'variant' });

// Lists are settled item by item, unlike a trade. In the first life about them, the draft with
// swears is followed by her own entry of swears and lisps, and then by a draft with whispers:
// swears goes, as it came from the draft before, lisps stays as hers, and whispers joins. When a
// chapter comes back alone, `from` gives its number, and what the other chapters told has to stay.
// After `correct`, a life needs `promote` or another evening, because the answer 'later' has left
// the finding waiting.
leadLives([
  {
    life: 'a draft that says the same as before leaves the trade to which the ghostwriter has added',
    evenings: [keeper, ghostwriter('Wren is a HEAD KEEPER.'), asBefore],
    bible: "Wren is a HEAD KEEPER. Wren's build: tall.",
  },
  {
    life: 'but fills again what he has emptied',
    evenings: [keeper, emptiedBy('tool'), asBefore],
    bible: 'Wren is a keeper.',
  },
  {
    life: 'a new trade takes the place of his',
    evenings: [keeper, ghostwriter('Wren is a spy.'), pilot],
    bible: 'Wren is a pilot.',
  },
  {
    life: 'so does the old one, once she types it into a finding',
    evenings: [
      keeper,
      ghostwriter('Wren is a spy.'),
      evening(pilot, { answer: 'later' }),
      correct('Wren', { occupation: 'keeper' }),
      promote,
    ],
    bible: 'Wren is a keeper.',
  },
  {
    life: "and so does what only somebody else's text had said, once her own does",
    evenings: [evening('Inn: Wren is a keeper. / Quay / Well', { hand: 'ai' }), ghostwriter('Wren is a spy.'), keeper],
    bible: 'Wren is a keeper.',
  },
  {
    life: 'an arc that he has closed stays closed when a corrected paragraph mentions it and a new chapter tells what it was',
    evenings: [
      'Storm: The fire is active. / Mill / Ford',
      ghostwriter('The fire is resolved.'),
      "Storm: The fire is active. / Mill / Ford: Still, the fire is active. / Inn: The fire's summary: who burnt the mill.",
    ],
    bible: "The fire is resolved. The fire's summary: who burnt the mill.",
  },
  {
    life: 'whom he has killed stays dead in a draft that has her alive as before, though she had refused that death in another',
    evenings: [
      'Storm: Wren is alive. / Mill / Ford',
      evening('Storm: Wren is alive. / Mill: Wren is dead. / Ford', { answer: 'no' }),
      ghostwriter('Wren is dead.'),
      "Storm: Wren is alive. / Mill / Ford: Still, Wren is alive. Wren's age: 30.",
    ],
    bible: "Wren is dead. Wren's age: 30.",
  },
  {
    life: 'what she has written herself outlasts a new chapter, also where he has added to it',
    evenings: [keeper, author('Wren is a smuggler.'), ghostwriter('Wren is a smuggler and a spy.'), pilot],
    bible: 'Wren is a smuggler and a spy.',
  },
  {
    life: 'as do her capitals',
    evenings: [keeper, author('Wren is a VIP.'), pilot.replace('pilot', 'vip')],
    bible: 'Wren is a VIP.',
  },
  {
    life: 'but not what he has put in the place of her words',
    evenings: [keeper, author('Wren is a smuggler.'), ghostwriter('Wren is a spy.'), pilot],
    bible: 'Wren is a pilot.',
  },
  {
    life: 'what she has taken out stays out',
    evenings: [keeper, emptiedBy('human'), pilot, hasNoTrade],
  },
  {
    life: 'until he has filled it',
    evenings: [keeper, emptiedBy('human'), ghostwriter('Wren is a spy.'), pilot],
    bible: 'Wren is a pilot.',
  },
  {
    life: 'her last word is the one that she has typed into a finding of her own text',
    evenings: [
      keeper,
      author('Wren is a smuggler.'),
      evening(pilot, { answer: 'later' }),
      correct('Wren', { occupation: 'nun' }),
      promote,
    ],
    bible: 'Wren is a nun.',
  },
  {
    life: "what she has typed into a finding of somebody else's text only waits beside her own word",
    evenings: [
      keeper,
      author('Wren is a smuggler.'),
      evening('Inn: Wren is a pilot. / Quay / Well', { hand: 'ai', answer: 'later' }),
      correct('Wren', { occupation: 'nun' }),
      promote,
      'Hill: Wren is a queen. / Moor / Gate',
    ],
    bible: 'Wren is a smuggler.',
  },
  {
    life: 'whom she has drowned in a finding comes back in a new last chapter: she is asked, and her word stays',
    evenings: [
      evening('Storm: Wren is alive. / Mill: Wren is missing. / Ford', { answer: 'later' }),
      correct('Wren', { currentStatus: 'drowned' }),
      promote,
      '… / Inn: Again, Wren is alive.',
    ],
    asked: 'Wren is alive.',
    bible: 'Wren is drowned.',
  },
  {
    life: 'what she has typed into a finding is no question in an earlier chapter that comes back alone, nor her looks in a later one',
    evenings: [
      evening("Storm: Wren's build: short. / Mill: Wren is alive. Wren's build: tall. / Ford: Wren is missing.", {
        answer: 'later',
      }),
      correct('Wren', { currentStatus: 'drowned', build: 'lean' }),
      promote,
      evening('Mill: Still, Wren is alive.', { from: 2 }),
      nothingAsked,
      evening("Inn: Again, Wren's build: tall.", { from: 4 }),
    ],
    asked: '',
  },
  {
    life: 'what she had refused of a name before she merged it keeps back no other news',
    evenings: [
      enter('Beth', 'Wren'),
      'Storm: Beth is a nurse. / Mill: Wren is a keeper. / Ford',
      () => setFactCanonical(factId('character', 'Beth', 'occupation'), false, 'human'),
      merge('Beth', 'Wren'),
      'Storm: Beth is a nurse. / Mill: Wren is a keeper. / Ford: Beth is a pilot.',
    ],
    bible: 'Wren is a pilot.',
  },
  {
    life: 'a trade that stood in capitals is written as the text has it by now',
    evenings: ['Storm: Wren is a KEEPER. / Mill / Ford', "… / Inn: Wren is a keeper. Wren's age: 30."],
    bible: "Wren is a keeper. Wren's age: 30.",
  },

  // Lists.
  {
    life: 'a list loses what only the draft before had, and keeps what she has put there',
    evenings: [
      evening("Storm: Wren's speech patterns: lisps. / Mill / Ford", { answer: 'no' }),
      "Storm: Wren's speech patterns: swears. / Mill / Ford",
      author("Wren's speech patterns: swears and lisps."),
      "Storm: Wren's speech patterns: whispers. / Mill / Ford",
    ],
    bible: "Wren's speech patterns: lisps and whispers.",
  },
  {
    life: 'a list keeps what the other chapters tell when one comes back alone, and what another book tells',
    evenings: [
      "Storm: Wren's speech patterns: swears. / Mill / Ford",
      "Inn: Wren's speech patterns: whispers. / Quay / Well",
      evening("Quay: Wren's speech patterns: stutters.", { from: 2 }),
    ],
    bible: "Wren's speech patterns: swears and whispers and stutters.",
  },
  {
    life: 'a list keeps what is told under the other name of the same person',
    evenings: [
      enter('Beth', 'Wren'),
      merge('Beth', 'Wren'),
      "Storm: Wren's speech patterns: swears. / Mill: Beth's speech patterns: lisps. / Ford",
      "Storm: Wren's speech patterns: swears. / Mill: Beth's speech patterns: lisps. / Ford: Wren's speech patterns: whispers.",
    ],
    bible: "Wren's speech patterns: swears and lisps and whispers.",
  },
  {
    life: 'whoever is in on a secret no longer goes from its list, whatever she is called by now',
    evenings: [
      enter('Beth', 'Wren'),
      "Storm: The will's known by: Beth. / Mill: The will's known by: Tom. / Ford",
      merge('Beth', 'Wren'),
      "Storm / Mill: The will's known by: Tom. / Ford: The will is out.",
    ],
    bible: "The will's known by: Tom. The will is out.",
  },
  {
    life: "what somebody else's text has added to the list of her heroine stays",
    evenings: [
      keeper,
      evening("Inn: Wren's speech patterns: lisps. / Quay / Well", { hand: 'ai' }),
      "Storm: Wren is a keeper. / Mill: Wren's speech patterns: swears. / Ford",
    ],
    bible: "Wren's speech patterns: lisps and swears.",
  },

  // Others had told of it first.
  {
    life: "an arc of a friend's version becomes hers with what the ghostwriter has noted and she has confirmed, and nothing else",
    evenings: [
      friendsVersion("The fire's summary: arson. The fire's setup: a match. The fire's resolution: rain."),
      ghostwriter("The fire's crisis point: the alarm."),
      () => setFactRatified(factId('story_arc', 'The fire', 'summary'), true, 'human'),
      evening("Hill: The fire's resolution: rain. / Moor / Gate", { answer: 'no' }),
      'Storm: The fire is active. / Mill / Ford',
      () => expect(SUBJECT_ROWS.story_arc?.('The fire')).toMatchObject({ setup: '', resolution: '' }),
    ],
    bible: "The fire is active. The fire's summary: arson. The fire's crisis point: the alarm.",
  },
  {
    life: "whom a friend's version lets in on a secret is its own Wren, once her novel has one",
    evenings: [
      friendsVersion("The will is safe. The will's known by: Wren."),
      keeper,
      friendsVersion("The will is safe. The will's known by: Wren and Tom."),
      () => expect(SUBJECT_ROWS.secret?.('The will')).toMatchObject({ knownBy: '["Wren (salt.txt)","Tom"]' }),
    ],
  },
  {
    life: "what the ghostwriter takes over from a friend's version later on stays",
    evenings: [
      friendsVersion("The fire's summary: arson."),
      'Storm: The fire is active. / Mill / Ford',
      ghostwriter("The fire's summary: arson."),
      "… / Inn: The fire's setup: a match.",
    ],
    bible: "The fire's summary: arson. The fire's setup: a match.",
  },
  {
    life: 'what a model has said of an arc in her own world stays when her text tells of it',
    evenings: [
      evening("Inn: The fire's summary: arson. / Quay / Well", { hand: 'ai' }),
      'Storm: The fire is active. / Mill / Ford',
    ],
    bible: "The fire is active. The fire's summary: arson.",
  },
  {
    life: 'what she had told while nothing of hers was canon yet stays in a list',
    evenings: [
      evening("Inn: The will is safe. The will's known by: Ada. / Quay / Well", {
        answer: 'yes, and promotes nothing',
      }),
      () => getRawDatabase().exec("UPDATE ingestion_runs SET disposition = 'proposal'"),
      promote,
      "Storm: The will's known by: Tom. / Mill / Ford",
    ],
    bible: "The will's known by: Ada and Tom.",
  },
  {
    life: 'a model that only names somebody adds nobody',
    evenings: [
      evening('Inn: Zed comes by. / Quay / Well', { hand: 'ai' }),
      () => expect(SUBJECT_ROWS.character?.('Zed')).toBeUndefined(),
    ],
  },
]);
