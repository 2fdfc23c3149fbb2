import { expect, test } from 'vitest';
import { getRawDatabase } from '../../../../../src/main/db/database';
import * as characters from '../../../../../src/main/db/queries/records/characters/characterProfiles';
import * as drafts from '../../../../../src/main/db/queries/records/drafts';
import * as lexicon from '../../../../../src/main/db/queries/records/lexicon';
import * as locations from '../../../../../src/main/db/queries/records/locationProfiles';
import * as props from '../../../../../src/main/db/queries/records/propProfiles';
import * as secrets from '../../../../../src/main/db/queries/records/secretProfiles';
import * as bible from '../../../../../src/main/db/queries/records/seriesBible';
import * as setups from '../../../../../src/main/db/queries/records/setupPayoffs';
import * as arcs from '../../../../../src/main/db/queries/records/storyArcs';
import { BIBLE_FIELDS, type CataloguedKind } from '../../../../../src/shared/facts/bibleFields';
import { emptySeriesForEachTest } from '../../../emptySeries';

emptySeriesForEachTest();

type Values = Record<string, unknown>;
const everyField = (kind: CataloguedKind, text: (field: string) => unknown, list: unknown): Values =>
  Object.fromEntries(BIBLE_FIELDS[kind].map((spec) => [spec.field, spec.kind === 'array' ? list : text(spec.field)]));

const rooms = [{ name: 'Quay', description: 'Wet.' }];
const points = [{ description: 'The alarm', episodeNumber: 4 }];

test.each([
  {
    kind: 'character' as const,
    special: { gender: 'FEMALE', pronouns: 'SHE_HER' },
    get: characters.getCharacterProfile,
    upsert: characters.upsertCharacterProfile,
    update: characters.updateCharacterProfile,
  },
  {
    kind: 'location' as const,
    special: { locationType: 'recurring', subLocations: rooms },
    emptied: { locationType: 'primary', subLocations: [] },
    get: locations.getLocationProfile,
    upsert: locations.upsertLocationProfile,
    update: locations.updateLocationProfile,
  },
  {
    kind: 'prop' as const,
    get: props.getPropProfile,
    upsert: props.upsertPropProfile,
    update: props.updatePropProfile,
  },
  {
    kind: 'secret' as const,
    get: secrets.getSecretProfile,
    upsert: secrets.upsertSecretProfile,
    update: secrets.updateSecretProfile,
  },
  {
    kind: 'story_arc' as const,
    special: { escalationPoints: points },
    emptied: { escalationPoints: [] },
    get: arcs.getStoryArc,
    upsert: arcs.upsertStoryArc,
    update: arcs.updateStoryArc,
  },
])('a $kind keeps what an update leaves out and loses what a whole writing leaves out', (record) => {
  const { kind, special = {}, emptied = {}, get, upsert, update } = record;
  const written = { ...everyField(kind, (field) => `its ${field}`, ['O’Hara', 'two']), ...special };
  upsert({ name: 'Wren', ...written });
  expect(get('Wren')).toMatchObject(written);

  const change = update('Wren', { currentStatus: 'lost', mood: null });
  const given = kind === 'location' ? { mood: '' } : { currentStatus: 'lost' };
  expect(change?.before).toMatchObject(written);
  expect(change?.after).toMatchObject({ ...written, ...given });
  expect(get('Wren')).toEqual(change?.after);
  expect([update('Wren', {}), update('Nobody', given)]).toEqual([null, null]);

  upsert({ name: 'Wren' });
  expect(get('Wren')).toMatchObject({ ...everyField(kind, () => '', []), ...emptied });
});

test('values that do not fit become what their kind makes of them', () => {
  const given = { aliases: 'The Captain', currentStatus: 7 };
  characters.upsertCharacterProfile({ name: 'Mara', ...given, gender: 'female' });
  expect(characters.getCharacterProfile('Mara')).toMatchObject({
    aliases: ['The Captain'],
    currentStatus: '7',
    gender: 'FEMALE',
  });
  props.upsertPropProfile({ name: 'Chart', ...given });
  expect(props.getPropProfile('Chart')).toMatchObject({ aliases: [], currentStatus: '' });
  lexicon.createLexiconTerm('weave', { variants: ' the Weaving ', relatedTerms: ['loom', ' ', 3] });
  expect(lexicon.getLexiconTerm('weave')).toMatchObject({ variants: ['the Weaving'], relatedTerms: ['loom'] });
  setups.storeSetupPayoff({ setup: 'The gun', payoffEpisode: ' 12b' });
  setups.storeSetupPayoff({ setup: 'The letter', payoffEpisode: 'soon' });
  expect(setups.listSetupPayoffs().map(({ payoffEpisode }) => payoffEpisode)).toEqual(['12', '0']);
});

test.each(['no JSON', '{"a": 1}', ''])('a stored list of "%s" reads as an empty one', (stored) => {
  locations.upsertLocationProfile({ name: 'Harbour', aliases: ['Port'], subLocations: rooms });
  getRawDatabase().prepare('UPDATE location_profiles SET aliases = ?, sub_locations = ?').run(stored, stored);
  expect(locations.getLocationProfile('Harbour')).toMatchObject({ aliases: [], subLocations: [] });
});

test('a location type of another hand reads as primary and stays stored', () => {
  locations.upsertLocationProfile({ name: 'Harbour', locationType: 'hidden' });
  locations.updateLocationProfile('Harbour', { mood: 'uneasy' });
  expect(locations.getLocationProfile('Harbour')).toMatchObject({ locationType: 'primary', mood: 'uneasy' });
  expect(getRawDatabase().prepare('SELECT location_type FROM location_profiles').pluck().get()).toBe('hidden');
});

test('an edited list of rooms or points is put in order, and one that is not given keeps its own', () => {
  const [attic, quay] = [
    { name: 'Attic', description: '' },
    { name: 'Quay', description: 'Wet.' },
  ];
  locations.upsertLocationProfile({ name: 'Harbour', subLocations: [quay, attic] });
  locations.updateLocationProfile('Harbour', { mood: 'uneasy' });
  expect(locations.getLocationProfile('Harbour')?.subLocations).toEqual([quay, attic]);
  locations.updateLocationProfile('Harbour', { subLocations: [{ ...quay, description: 'Dry.' }, attic, quay] });
  expect(locations.getLocationProfile('Harbour')?.subLocations).toEqual([attic, quay]);

  const [one, two] = [
    { description: 'one', episodeNumber: 1 },
    { description: 'two', episodeNumber: 2 },
  ];
  arcs.upsertStoryArc({ name: 'The Heist' });
  arcs.updateStoryArc('The Heist', { escalationPoints: [two, one, two] });
  expect(arcs.getStoryArc('The Heist')?.escalationPoints).toEqual([one, two]);
});

test('the first fields that are given make the series bible, and no writing touches its year', () => {
  expect(bible.updateSeriesBible({ mood: 'none of its fields' } as object)).toBeNull();
  expect(bible.getSeriesBible()).toBeNull();
  expect(bible.updateSeriesBible({ title: 'Clockwork Saga' })).toMatchObject({
    before: null,
    after: { storyYear: null },
  });
  getRawDatabase().prepare('UPDATE series_bible SET story_year = 1872').run();
  bible.updateSeriesBible({ secondaryThemes: 'debt' });
  expect(bible.getSeriesBible()).toMatchObject({ title: 'Clockwork Saga', secondaryThemes: ['debt'], storyYear: 1872 });
  bible.upsertSeriesBible({ logline: 'A debt comes due.' });
  expect(bible.getSeriesBible()).toMatchObject({ title: '', secondaryThemes: [], storyYear: 1872 });
});

test('a term that is created again gains what is given and loses nothing', () => {
  lexicon.createLexiconTerm('weave', { definition: 'To lie well.', termType: 'repurposed' });
  lexicon.createLexiconTerm('weave', { usage: 'Among thieves.' });
  lexicon.createLexiconTerm('glim');
  expect(lexicon.listLexiconTermViews()).toMatchObject([
    { name: 'glim', factCount: 0 },
    { name: 'weave', definition: 'To lie well.', usage: 'Among thieves.' },
  ]);
});

test('a draft saved again keeps the time of its first saving', () => {
  drafts.upsertDraft({ filename: 'ch02-v1.md', episodeNumber: 2, version: 1, content: 'Rain.' });
  const first = drafts.getDraft('ch02-v1.md');
  drafts.upsertDraft({ filename: 'ch02-v1.md', episodeNumber: 2, version: 2, content: 'Rain, then fog.' });
  expect(drafts.listDrafts()).toMatchObject([{ episodeNumber: 2, version: 2, createdAt: first?.createdAt }]);
});

test('the rooms that a model has listed by their bare names keep them', () => {
  locations.upsertLocationProfile({ name: 'Inn', subLocations: ['Hall'] as never });
  expect(locations.getLocationProfile('Inn')?.subLocations).toEqual([{ name: 'Hall', description: '' }]);
});
