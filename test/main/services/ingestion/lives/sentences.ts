import { inferred, item, revealed } from '../../../../../src/main/runs/ingestion/kit/items';
import type { BiblePrior, CandidateType, ExtractedItem } from '../../../../../src/shared/types/ingestion/extraction';

/**
 * What the sentences of a life tell. A model finds it in them, and a test says with the same sentence what it expects.
 *
 * | Wren is dead. Wren is a nurse.            | her status, her trade                                    |
 * | Again, Wren is dead. Wren is dead by now. | the same in other words                                  |
 * | Wren seems dead.                          | the same, but only concluded, without a quotation        |
 * | Wren must be dead.                        | the same, quoted so freely that a person has to place it |
 * | Wren may be dead.                         | the same, without a word on where it says so             |
 * | They cried «Wren! Dead» that day.         | whatever a model takes it for: it quotes only that part  |
 */

export type Told = Pick<ExtractedItem, 'candidateType' | 'title' | 'payload'>;

/** Everybody else is a character. */
const THINGS: Record<string, CandidateType> = {
  'The ring': 'prop',
  'The mill': 'location',
  'The barn': 'location',
  Barn: 'location',
  'The fire': 'story_arc',
  'The blaze': 'story_arc',
  'The gun': 'setup_payoff',
  'The pistol': 'setup_payoff',
  'The ball': 'scene',
  'Ada at the ball': 'scene',
  'Eve at the ball': 'scene',
  'The ball (2)': 'scene',
  'The ball (4)': 'scene',
  'The will': 'secret',
  'Дом Зосимова': 'location',
  'Дом Воронова': 'location',
  'Брак Зосимова': 'secret',
  'Брак Воронова': 'secret',
  'The old will': 'secret',
  'The last will': 'secret',
  'The remark': 'commentary',
};
export const LISTS = ['aliases', 'speechPatterns', 'knownBy', 'keptFrom', 'participants'];
/** Of the last, no series has heard. */
const TIES: Record<string, string> = {
  loves: 'LOVES',
  raises: 'PARENT_OF',
  obeys: 'CHILD_OF',
  teaches: 'MENTOR_OF',
  haunts: 'HAUNTS',
};

const named = (name: string): string => name.replace(/^the /, 'The ');

function found(name: string, field: string, value: string): Told {
  const title = named(name);
  const payload = { name: title, [field]: LISTS.includes(field) ? value.split(' and ') : value };
  return { candidateType: THINGS[title] ?? 'character', title, payload };
}

function tie(title: string, from: string, to: string, type: string, words: Record<string, string>): Told {
  const said = Object.entries(words).filter(([, value]) => value);
  return { candidateType: 'relationship', title, payload: { from, to, type, ...Object.fromEntries(said) } };
}

const camelCase = (field: string): string => field.replace(/ (\w)/g, (_, letter: string) => letter.toUpperCase());

/** The first form that fits says what a sentence tells. */
const FORMS: readonly [form: RegExp, tells: (...parts: string[]) => Told][] = [
  // Ada and Tom are cold. Tom and Ada are cold: under another title. Ada and Tom are cold friends: another tie.
  [
    /^(\w+) and (\w+) (?:are|seem) (.+?)( friends)?$/,
    (one = '', other = '', dynamic = '', friends) => {
      const [from = '', to = ''] = [one, other].sort();
      return tie(`${one} and ${other}`, from, to, friends ? 'KNOWS' : 'LOVES', { dynamic });
    },
  ],
  // Tom has the ring.
  [/^(\w+) has (the \w+)$/, (holder = '', thing = '') => found(thing, 'currentHolder', holder)],
  // Wren's greatest fear: water. The ball's participants: Ada and Tom.
  [/^(.+?)'s ([\w ]+): (.+)$/, (owner = '', field = '', value = '') => found(owner, camelCase(field), value)],
  // Ada loves Tom dearly since May.
  [
    new RegExp(`^(\\w+) (${Object.keys(TIES).join('|')}) (\\w+)(?: (?!since )(\\w+))?(?: since (\\w+))?$`),
    (from = '', verb = '', to = '', dynamic = '', since = '') =>
      tie(`${from} and ${to}`, from, to, TIES[verb] ?? '', { dynamic, since }),
  ],
  // Ada calls Tom darling.
  [
    /^(\w+) calls (\w+) (\w+)$/,
    (from = '', to = '', speaksToThem = '') => tie(`${from} and ${to}`, from, to, 'KNOWS', { speaksToThem }),
  ],
  // The mill lies in the marsh.
  [
    /^(.+) lies in (.+)$/,
    (child = '', parent = '') => ({
      candidateType: 'containment',
      title: named(child),
      payload: { child: named(child), parent: named(parent), status: 'within' },
    }),
  ],
  // Ada can swim well. Ada can swim.
  [
    /^(\w+) can (\w+)(?: (\w+))?$/,
    (character, skill = '', level = '') => ({
      candidateType: 'skill',
      title: skill,
      payload: { character, skill, level },
    }),
  ],
  // The gun pays off: Ada shoots.
  [
    /^(The \w+) pays off: (.+)$/,
    (setup = '', payoff) => ({ candidateType: 'setup_payoff', title: setup, payload: { setup, payoff } }),
  ],
  // Zed comes by: that he is there, and nothing else of him.
  [/^(\w+) comes by$/, (name = '') => ({ candidateType: 'character', title: name, payload: { name } })],
  // Wren is a nurse.
  [/^(.+?) (?:is|seems|must be|may be) (?:an?|the) (.+)$/, (name = '', trade = '') => found(name, 'occupation', trade)],
  // Wren is dead. The fire is out.
  [/^(.+?) (?:is|seems|must be|may be) (.+)$/, (name = '', status = '') => found(name, 'currentStatus', status)],
];

/** What a sentence tells, if anything. */
function readSentence(sentence: string): Told | undefined {
  const words = sentence.replace(/^[\w ]+, /, '').replace(/( by now)?\.$/, '');
  for (const [form, tells] of FORMS) {
    const parts = form.exec(words);
    if (parts) return tells(...parts.slice(1));
  }
  return undefined;
}

export const sentencesOf = (text: string): string[] => (text.match(/[^.]+\./g) ?? []).map((one) => one.trim());

/** What a life expects has to be said so that it can be read, or nothing would be compared. */
export const readAll = (sentences: string): Told[] =>
  sentencesOf(sentences).map((sentence) => {
    const told = readSentence(sentence);
    if (!told) throw new Error(`"${sentence}" tells nothing that can be compared.`);
    return told;
  });

/** Whom and what a finding is about. The other fields say something of it. */
export const KEYS = ['name', 'from', 'to', 'type', 'character', 'skill', 'child', 'parent'];

export const isConcluded = (sentence: string): boolean => / seems? /.test(sentence);

/** What a model finds in a sentence, or in what it takes that for. */
export const extract = (sentence: string, meaning = sentence): ExtractedItem[] =>
  sentencesOf(meaning).flatMap((one) => extractOne(sentence, one));

function extractOne(sentence: string, meaning: string): ExtractedItem[] {
  const told = readSentence(meaning);
  if (!told) return [];
  const saidFields = Object.keys(told.payload).filter((field) => !KEYS.includes(field));
  const ownFields = saidFields.length === 0 && told.payload.type ? ['type'] : saidFields;
  const fields = / may be /.test(sentence) ? [] : ownFields;
  const [, quotedPart = sentence] = /«(.+)»/.exec(sentence) ?? [];
  const quote = / must be /.test(sentence) ? `At midnight, alas, ${sentence}` : quotedPart;
  const known = fields.map((field) => (isConcluded(sentence) ? inferred(field, sentence) : revealed(field, quote)));
  return [item(told.candidateType, told.title, told.payload, known)];
}

/** What moves on with the story is asked for again, though the bible has it. */
const ASKED_AGAIN: Record<string, string[]> = {
  character: ['currentStatus', 'aliases', 'occupation', 'arcEndState'],
  prop: ['currentHolder', 'lastKnownLocation', 'currentStatus'],
  secret: ['knownBy', 'currentStatus'],
  story_arc: ['currentStatus', 'resolution'],
};

/** A prompt names what the bible has, and what it lacks of that. */
function isAskedFor({ candidateType, title, payload }: Told, { entries, connections, hints }: BiblePrior): boolean {
  const { from, to, type, setup = title, payoff } = payload;
  if (candidateType === 'relationship')
    return !connections?.tied.some((one) => one.from === from && one.to === to && one.relType === type);
  if (candidateType === 'setup_payoff') return Boolean(payoff) || !hints?.setups.held.includes(String(setup));
  const known = entries.find((one) => one.candidateType === candidateType && one.title === title);
  const again = hints?.asksWhatChanges ? ASKED_AGAIN[candidateType] : undefined;
  const asked = [...(known?.missingFields ?? []).map(({ field }) => field), ...(again ?? [])];
  return !known || asked.some((field) => field in payload);
}

const OTHER_WORDS = ['evidently', 'plainly', 'clearly', 'surely'];
/** Names, states and numbers are the same in every answer. */
const ALWAYS_SAME = [...KEYS, 'setup', 'currentStatus', 'status', 'currentHolder', 'age', 'since'];

/** What a model says of a sentence that was read before: the same in other words, and nothing that the bible has. */
export function retell(item: ExtractedItem, timesRead: number, prior?: BiblePrior): ExtractedItem[] {
  if (prior && !isAskedFor(item, prior)) return [];
  const words = OTHER_WORDS[timesRead % OTHER_WORDS.length];
  const payload = Object.entries(item.payload).map(([field, value]) => {
    const isSame = typeof value !== 'string' || ALWAYS_SAME.includes(field);
    return [field, isSame ? value : `${words} ${value}`];
  });
  return [{ ...item, payload: Object.fromEntries(payload) }];
}

/** What a bible or a card says, without those other words. */
export const inFirstWords = <Said>(said: Said): Said =>
  JSON.parse(JSON.stringify(said).replace(new RegExp(`\\b(${OTHER_WORDS.join('|')}) `, 'g'), ''));
