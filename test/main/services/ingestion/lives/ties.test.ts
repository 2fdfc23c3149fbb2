import { expect } from 'vitest';
import {
  countApprovedUnpromoted,
  listCandidatesByStatus,
  updateCandidateStatusBulk,
} from '../../../../../src/main/db/queries/ingestion/candidates';
import { listCharacterRelationships } from '../../../../../src/main/db/queries/records/characters/characterRelationships';
import { listLocationContainments } from '../../../../../src/main/db/queries/records/locationContainments';
import { revealed } from '../../../../../src/main/runs/ingestion/kit/items';
import { factOf, seedSource } from '../../../../../src/main/runs/ingestion/promotion/sources';
import type { GraphClient } from '../../../../../src/main/services/graph/GraphClient';
import { mergeSubject } from '../../../../../src/main/services/identity/mergeSubject';
import { runPromotion } from '../../../../../src/main/services/ingestion/promotion';
import type { FieldProvenanceEntry } from '../../../../../src/shared/types/ingestion/extraction';
import { consolidate, correct, enter, merge, promoteApproved, rule } from './acts';
import { evening, leadLives, promote } from './kit';

/** What joins two: people, a character and a skill, a place and the one that it lies in. */

/** She promotes what she has said yes to, and is told why some of it waits. */
const heldBack =
  (...why: string[]) =>
  async ({ graph }: { graph: GraphClient }) => {
    const { declined, errors, proposed } = await runPromotion(graph);
    expect({ declined: declined.map(({ reason, detail }) => detail ?? reason).sort(), errors, proposed }).toEqual({
      declined: why.map((one) => expect.stringContaining(one)),
      errors: [],
      proposed: [],
    });
  };

const friendsVersion = (told: string) =>
  evening(`Inn: ${told} / Quay / Well`, { hand: 'variant', answer: 'yes, and promotes nothing' });

const BOOK = 'Kyle was her landlord. Kilroy knew Ada.';
const UNREASONED: FieldProvenanceEntry = { field: 'relation', origin: 'inferred', confidence: 'low' };

/** A tie to Ada that was found in `BOOK`. */
const found = (from: string, words: object, entry: FieldProvenanceEntry) => (): void => {
  const { propose } = seedSource('Book', BOOK);
  propose('relationship', `Ada and ${from}`, { from, to: 'Ada', type: 'KNOWS', ...words }, entry);
};

/** Ada and Kyle, whom the text calls Kilroy as well. */
const ofTwoNames = [enter('Ada', 'Kyle', 'Kilroy'), merge('Kyle', 'Kilroy')];

/** One woman, whose name a model spells in two ways. */
const KATES = [
  'Storm: Katerina is a smith. Katerina loves Tom dearly.',
  'Mill: Katarina is a smith. Katarina loves Tom madly.',
  'Ford',
].join(' / ');

/** It shows her at it, and doesn't say how well she does it. */
const AT_SEA = 'By the cold sea, Ada can swim.';
const swims = (told: string, how?: Parameters<typeof evening>[1]) =>
  evening(`Storm: Ada can swim badly. / Mill: ${told} / Ford: ${AT_SEA}`, how);

leadLives([
  ...[
    { told: 'quoted', tie: 'Ada and Kyle are close. / Mill: Ada and Kilroy are cold.' },
    { told: 'concluded', tie: 'Ada and Kyle seem close. / Mill: Ada and Kilroy seem cold.' },
    { told: 'concluded from one passage', tie: 'Ada and Kyle seem close. Ada and Kilroy seem cold.' },
  ].map(({ told, tie }) => ({
    life: `a tie that is told under two names of one person is no question in the next draft, where its words are ${told}`,
    evenings: [...ofTwoNames, `Storm: ${tie} / Ford`, 'Hill / … / Inn'],
    asked: '',
  })),
  {
    life: 'a tie of somebody whose two names she has joined is one question in the next draft, and in the words that it got last',
    evenings: [
      enter('Tom'),
      evening(KATES, { answer: 'later' }),
      consolidate('Katerina'),
      rule('Katerina', 'approved'),
      promoteApproved,
      evening(`${KATES} / Inn`, { answer: 'later' }),
      () =>
        expect(
          listCandidatesByStatus('pending')
            .map(({ rationale }) => rationale)
            .join(),
        ).not.toContain('from ('),
    ],
    asked: 'Katerina loves Tom madly.',
  },
  {
    life: 'two who make up in a new last chapter are close, also under the name that she has merged',
    evenings: [
      ...ofTwoNames,
      'Storm: Ada and Kyle are close. / Mill: Ada and Kilroy are cold. / Ford',
      '… / Inn: Again, Ada and Kyle are close.',
    ],
    bible: 'Ada and Kilroy are close.',
  },
  {
    life: 'two may love and teach each other, and no words are made up for that',
    evenings: [
      enter('Ada', 'Tom'),
      'Storm: Ada loves Tom dearly. Ada teaches Tom well. / Mill: Tom loves Ada madly. Tom teaches Ada badly. / Ford',
      () => expect(new Set(listCharacterRelationships().map(({ relation }) => relation))).toEqual(new Set([''])),
    ],
    bible: 'Ada loves Tom dearly. Ada teaches Tom well. Tom loves Ada madly. Tom teaches Ada badly.',
  },
  {
    life: 'what each of two feels for the other and calls them is kept, also where both use the same word',
    evenings: [
      enter('Ada', 'Ben'),
      'Storm: Ada raises Ben gently. Ada calls Ben darling. / Mill: Ben obeys Ada meekly. / Ford',
      '… / Inn: Ben calls Ada darling.',
    ],
    asked: 'Ben calls Ada darling.',
    bible: 'Ada raises Ben gently. Ben obeys Ada meekly. Ada calls Ben darling. Ben calls Ada darling.',
    cites: { 'Ada calls Ben darling.': 'Ada calls Ben darling.' },
  },
  {
    life: 'so what one of them feels goes on waiting once she has approved what the other does',
    evenings: [
      enter('Ada', 'Ben'),
      evening('Storm: Ada raises Ben gently. / Mill: Ben obeys Ada meekly. / Ford', { answer: 'later' }),
      rule('Ada and Ben', 'approved'),
      promoteApproved,
      evening('Storm / … / Quay', { answer: 'later' }),
    ],
    asked: 'Ben obeys Ada meekly.',
  },
  {
    life: 'and so does what another woman feels, whom she has merged with her since',
    evenings: [
      enter('Ada', 'Eve', 'Ben'),
      evening('Storm: Ada raises Ben gently. / Mill: Eve raises Ben fiercely. / Ford', { answer: 'later' }),
      rule('Ada and Ben', 'approved'),
      promoteApproved,
      merge('Eve', 'Ada'),
      evening('Storm / … / Quay', { answer: 'later' }),
    ],
    asked: 'Eve raises Ben fiercely.',
  },
  {
    life: 'or has given the same name on her card',
    evenings: [
      enter('Ada', 'Ben'),
      evening("Storm: Ada raises Ben gently. / Mill: Eve raises Ben fiercely. Eve's age: 30. / Ford", {
        answer: 'later',
      }),
      correct('Eve', { name: 'Ada' }, 'Ada'),
      rule('Ada', 'approved'),
      rule('Ada and Ben', 'approved'),
      promoteApproved,
      evening('Storm / … / Quay', { answer: 'later' }),
      evening('… / Inn', { answer: 'later' }),
    ],
    asked: 'Ada raises Ben fiercely.',
  },
  {
    life: 'two may learn the same, each as well as they can',
    evenings: [enter('Ada', 'Tom'), 'Storm: Ada can swim well. / Mill: Tom can swim badly. / Ford'],
    bible: 'Ada can swim well. Tom can swim badly.',
  },
  {
    life: 'how well she swims is what an earlier chapter says once a later one is cut, though the last one shows her at it',
    evenings: [enter('Ada'), swims('Ada can swim well.'), swims('It rained.')],
    asked: 'Ada can swim badly.',
    bible: 'Ada can swim badly.',
  },
  {
    life: 'and no question where she has refused it, and another model reads it out of that last one, too',
    evenings: [
      enter('Ada'),
      swims('Ada can swim well.', { answer: 'no' }),
      swims('Ada can swim well.', { model: 'small', asBefore: true, takes: { [AT_SEA]: 'Ada can swim fast.' } }),
    ],
    asked: '',
  },
  {
    life: 'and what a new draft says, though the next book shows her at it',
    evenings: [
      enter('Ada'),
      'Storm: Ada can swim badly. / Mill / Ford',
      `Inn / Quay / Well: ${AT_SEA}`,
      'Storm: Ada can swim well. / Mill / Ford',
    ],
    bible: 'Ada can swim well.',
  },
  {
    life: 'a mother has parents of her own, loves her child and learns from it',
    evenings: [
      enter('Ada', 'Ben', 'Gran', 'Gramps'),
      'Storm: Gran raises Ada sternly. Ada obeys Gramps meekly. / Mill: Ada loves Ben dearly. Ben teaches Ada well. / Ford',
      '… / Inn: Ada raises Ben gently.',
    ],
    bible: 'Ada raises Ben gently. Ada obeys Gramps meekly.',
  },
  {
    life: 'what is told of somebody who is not in the bible waits until she has entered him',
    evenings: [
      enter('Ada', 'Zed Lane'),
      'Storm: Ada loves Zed dearly. / Mill: Ben can swim well. / Ford',
      heldBack('no character named "Ben"', 'no character named "Zed" (did you mean "Zed Lane"?)'),
      enter('Zed', 'Ben'),
      promote,
    ],
    bible: 'Ada loves Zed dearly. Ben can swim well.',
  },
  {
    life: 'a tie to somebody whom she has refused is held back, until she refuses it too, as she is told',
    evenings: [
      enter('Ada'),
      evening('Storm: Ada loves Zed dearly. Zed is ill. / Mill / Ford', { answer: 'later' }),
      rule('Zed', 'rejected'),
      rule('Ada and Zed', 'approved'),
      heldBack('no character named "Zed". Create them and promote again, or reject what you have approved'),
      () =>
        updateCandidateStatusBulk(
          listCandidatesByStatus('approved').map(({ id }) => id),
          'rejected',
        ),
      'Storm: Ada loves Zed dearly. Zed is ill. It rained. / Mill / Ford',
      () => expect(countApprovedUnpromoted()).toBe(0),
    ],
    asked: '',
  },
  {
    life: 'a kind of tie that a model has made up is held back',
    evenings: [enter('Ada', 'Tom'), 'Storm: Ada haunts Tom nightly. / Mill / Ford', heldBack("'HAUNTS'")],
  },
  {
    life: "a friend's version of Ada is tied to nobody as long as somebody else bears its name",
    evenings: [
      enter('Ada', 'Tom', 'Ada (salt.txt)'),
      friendsVersion('Ada loves Tom dearly.'),
      heldBack('NOT a variant'),
    ],
  },
  {
    life: 'a mill that she has merged with its barn lies in no barn',
    evenings: [
      "Storm: The mill's mood: grim. The barn's mood: grim. / Mill / Ford",
      () => mergeSubject('location', 'The mill', 'The barn'),
      '… / Inn: The mill lies in the barn.',
      () => expect(listLocationContainments()).toEqual([]),
    ],
  },
  {
    life: 'somebody else may say where her mill lies, as long as she has not',
    evenings: [
      "Storm: The mill's mood: grim. / Mill / Ford",
      evening('Inn: The mill lies in the marsh. / Quay / Well', { hand: 'ai' }),
    ],
    bible: 'The mill lies in the marsh.',
  },
  {
    life: "a friend's version moves the places that are its own, and repeats where hers lie",
    evenings: [
      "Storm: The mill's mood: grim. The mill lies in the marsh. / Mill / Ford",
      friendsVersion("The barn's mood: grim."),
      promote,
      friendsVersion('The mill lies in the marsh. The barn lies in the yard. The inn lies in the yard.'),
      heldBack(),
    ],
    bible: 'The mill lies in the marsh. The barn lies in the yard. The inn lies in the yard.',
  },
  {
    life: 'the words of a tie keep their quotation, and what has neither quotation nor reason only adds to them',
    evenings: [
      ...ofTwoNames,
      found('Kyle', { relation: 'her tenant' }, UNREASONED),
      heldBack('quoted for "Kilroy → Ada (knows)"'),
      () =>
        updateCandidateStatusBulk(
          listCandidatesByStatus('approved').map(({ id }) => id),
          'rejected',
        ),
      found('Kyle', { relation: 'her landlord' }, revealed('relation', 'Kyle was her landlord.')),
      found('Kilroy', {}, revealed('type', 'Kilroy knew Ada.')),
      found('Kyle', { relation: 'her landlord', reason: 'money' }, UNREASONED),
      heldBack(),
      found('Kyle', { relation: 'her lover' }, UNREASONED),
      heldBack('quoted for "Kilroy → Ada (knows)"'),
      () => {
        expect(listCharacterRelationships()).toMatchObject([{ relation: 'her landlord', reason: 'money' }]);
        const quotes = factOf('relationship', 'Kilroy|Ada|KNOWS', 'relation')?.evidence.map(({ quote }) => quote);
        expect(quotes).toEqual(['Kyle was her landlord.']);
      },
    ],
  },
  {
    life: 'a tie of which she has only chosen the type goes by the words that a text has for it',
    evenings: [
      enter('Ada', 'Kyle'),
      found('Kyle', {}, { ...revealed('type', 'Kilroy knew Ada.'), correctedFrom: '' }),
      heldBack(),
      found('Kyle', { relation: 'her landlord' }, revealed('relation', 'Kyle was her landlord.')),
      heldBack(),
      () => expect(listCharacterRelationships()).toMatchObject([{ relation: 'her landlord' }]),
    ],
  },
  {
    life: 'a tie that her notes tell otherwise is not to be promoted again, whatever a draft entitles it',
    evenings: [
      enter('Ada', 'Tom'),
      'Storm: Ada and Tom are cold. / Mill / Ford',
      evening('Ada and Tom are close.', { as: 'notes' }),
      'Storm: All through that long and bitter winter, Tom and Ada are cold. / Mill / Ford',
      heldBack(),
    ],
    asked: '',
    bible: 'Ada and Tom are close.',
  },
]);
