/*
 * Checks how the moments at which a reader or character learns something are stored, ordered and
 * audited. Before each test a series is planted with three characters, two chapters and one fact
 * per character. The tests then set disclosures or links, run the exposure audit and compare its
 * findings. Several also dismiss findings and check that the dismissals follow the subjects
 * through renames, merges and their undoing. Because finding ids contain the names or fact ids
 * concerned, such a change has to carry the dismissals over to new ids.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { getDatabase, schema } from '../../../src/main/db/database';
import { dismissedFindingSet } from '../../../src/main/db/queries/audits/findingDismissal';
import { renumberSpine } from '../../../src/main/db/queries/sections/spine';
import { placesOf, plantProse } from '../../../src/main/runs/disclosure/disclosureSmoke/anchoring/fixture';
import {
  at,
  plantArrangement,
  plantBook,
  plantDocument,
  plantFacts,
} from '../../../src/main/runs/disclosure/disclosureSmoke/plant';
import { setDisclosure } from '../../../src/main/services/disclosure/disclosures';
import { rollbackMerges } from '../../../src/main/services/identity/identityMerge';
import { renameSubject } from '../../../src/main/services/identity/rename';
import { AUDIENCE } from '../../../src/shared/disclosure/assembly';
import type {
  DisclosureEventKind,
  DisclosurePosition,
  ReaderProfile,
} from '../../../src/shared/types/disclosure/disclosure';
import { askFirstSeries as ask, openHandlerContext } from './handlerContext';

/**
 * The quotation marks test names that need escaping. The name also sorts before Hobb and Mara,
 * while its later replacement Zora sorts after them, which is what turns a pair round.
 */
const ANNA = 'Anna "the Gull"';

let context: Awaited<ReturnType<typeof openHandlerContext>>;
beforeEach(async () => {
  context = await openHandlerContext();
  await ask('series:create', { name: 'The Salt Road' });
  for (const name of [ANNA, 'Hobb', 'Mara']) await ask('writing:createCharacter', { name });
  // One text of 200 characters is split at 100 into chapters `one` and `two`. The facts at 10 and
  // 20 put Anna and Hobb in the first chapter, and the one at 150 puts Mara in the second.
  plantDocument('text', 'The Salt Road', 200);
  plantBook('book', 1, 'The Salt Road', [
    ['one', 'One', 'text', 0, 100],
    ['two', 'Two', 'text', 100, 200],
  ]);
  plantFacts('character', [
    ['of-anna', ANNA, 'age', 'text', 10],
    ['of-hobb', 'Hobb', 'age', 'text', 20],
    ['of-mara', 'Mara', 'age', 'text', 150],
  ]);
});
afterEach(() => context.close());

test('the graph hides what the reader has not met in the order asked for, and answers in no other order', async () => {
  await ask('writing:addCharacterRelationship', 'Hobb', ANNA, 'KNOWS', {});
  await ask('writing:createStoryArc', { name: 'Heist' });
  plantFacts('relationship', [['tie', `Hobb|${ANNA}|KNOWS`, 'history', 'text', 30]]);
  plantFacts('story_arc', [['arc', 'Heist', 'stakes', 'text', 40]]);
  // The same chapters in reverse: here `two` is read first.
  plantArrangement('back', 'book', 'Backwards', ['two', 'one']);
  async function metAt(chapterId: string, offset: number, arrangementId?: string | null) {
    const { nodes, edges, order } = await ask(
      'disclosure:graphAsOf',
      at(chapterId, offset),
      null,
      'book',
      arrangementId,
    );
    // Flattens the answer into one list: the name of the order used, then the visible nodes, then
    // the visible relationships.
    return [order.name, ...nodes.visible.map(({ label }) => label), ...edges.visible.map(({ relType }) => relType)];
  }
  // At the end of chapter `one` the facts at 10, 20, 30 and 40 are behind the reader and Mara's at
  // 150 is not. Backwards, the end of `two` comes before `one` has been read, so Mara alone is
  // met. Passing `null` for the arrangement, unlike leaving it out, is refused.
  expect(await metAt('one', 100)).toEqual(['Chapter order', ANNA, 'Hobb', 'Heist', 'KNOWS']);
  expect(await metAt('two', 200, 'back')).toEqual(['Backwards', 'Mara']);
  await expect(metAt('one', 100, null)).rejects.toThrow('none of them is the working one');
});

test('a write that is refused leaves the earlier disclosure', async () => {
  const claim = { factId: 'of-mara', knower: { kind: 'audience', ref: 'anyone' }, eventKind: 'exposed' } as const;
  await ask('disclosure:set', { ...claim, position: { rung: 'chapter', ref: 'one' } });
  // The cast gets the unknown rung past the type checker, so the refusal has to come at run time.
  // The earlier disclosure in chapter `one` must still stand afterwards.
  await expect(
    ask('disclosure:set', { ...claim, position: { rung: 'page' as 'chapter', ref: '7' } }),
  ).rejects.toThrow();
  expect((await ask('disclosure:assemble', { subjectKind: 'character', subjectRef: 'Mara' })).events).toMatchObject([
    { knower: { ref: '' }, source: 'authored', position: at('one', null), overriddenDerived: at('two', 150) },
  ]);
  // The first claim puts Mara's fact earlier than its place in the text, this one puts Anna's
  // later. Both times the author's position stands and the place from the text, here offset 10 in
  // `one`, is reported as overridden.
  await ask('disclosure:set', { ...claim, factId: 'of-anna', position: { rung: 'chapter', ref: 'two' } });
  expect((await ask('disclosure:assemble', { subjectKind: 'character', subjectRef: ANNA })).events).toMatchObject([
    { position: at('two', null), overriddenDerived: at('one', 10) },
  ]);
});

test('dismissed findings stay dismissed through a rename that turns a pair round, and through its undoing', async () => {
  const persona = (refB: string) => ({ kind: 'persona', refA: ANNA, refB, linkedBy: 'human' as const });
  // Two links are stored but just the one to Hobb gets a position below. That yields a
  // `face-before-link` finding for Hobb, since both faces are met before offset 190 of `two`, and
  // a `link-unpositioned` one for Mara.
  getDatabase().insert(schema.entityVariants).values(['Hobb', 'Mara'].map(persona)).run();
  const position = at('two', 190);
  await ask('disclosure:setLinkDisclosure', {
    ...persona('Hobb'),
    knower: { kind: 'audience', ref: '' },
    eventKind: 'exposed',
    position,
  });
  // Both characters recognize Mara's fact though nothing has exposed it to them, which gives a
  // finding for each.
  for (const ref of [ANNA, 'Hobb']) {
    await ask('disclosure:set', {
      factId: 'of-mara',
      knower: { kind: 'character', ref },
      eventKind: 'recognized',
      position,
    });
  }
  const found = async () => new Set((await ask('disclosure:exposureAudit')).findings.map(({ id }) => id));
  const before = await found();
  for (const findingId of before) await ask('audit:dismissFinding', { findingKind: 'exposure', findingId });

  // A location shares Hobb's name and is renamed first. The findings about the character Hobb must
  // keep his name, so a rename has to respect the kind of subject.
  await ask('writing:createLocation', { name: 'Hobb' });
  renameSubject('location', 'Hobb', 'Hobb Hall');
  const { runId } = renameSubject('character', ANNA, 'Zora');
  const after = await found();
  // In the pairs the names stand in alphabetical order, so Zora has moved to second place where
  // Anna would have come first. The ids are compared as a list, which fixes their order too.
  expect([...after]).toEqual([
    'face-before-link|Hobb|Zora',
    'link-unpositioned|Mara|Zora',
    'recognized-unexposed|["of-mara","character","Zora"]',
    'recognized-unexposed|["of-mara","character","Hobb"]',
  ]);
  expect(dismissedFindingSet('exposure')).toEqual(after);

  // Takes back the run of the character's rename alone. Findings and dismissals must both return
  // to the ids they had before it.
  rollbackMerges(runId);
  expect([await found(), dismissedFindingSet('exposure')]).toEqual([before, before]);
});

test('who is first met in the chapter that tells the two to be one isn’t met too soon', async () => {
  const link = { kind: 'persona', refA: ANNA, refB: 'Mara' };
  getDatabase()
    .insert(schema.entityVariants)
    .values({ ...link, linkedBy: 'human' })
    .run();
  const found = async (position: DisclosurePosition) => {
    // The link is the same on both calls, so the second position replaces the first.
    await ask('disclosure:setLinkDisclosure', { ...link, knower: AUDIENCE, eventKind: 'exposed', position });
    return (await ask('disclosure:exposureAudit')).findings.map(({ kind }) => kind);
  };
  const { cutoffs } = await ask('disclosure:cutoffs', 'book');
  // Takes the position that the window offers for chapter `two`. Mara is first met at 150 in that
  // chapter, which passes when the link is told at this position but counts as too early when it
  // is told at exactly 190.
  const picked = cutoffs.find(({ chapterId }) => chapterId === 'two')?.position ?? at('one', null);
  expect(await found(picked)).toEqual([]);
  expect(await found(at('two', 190))).toEqual(['face-before-link']);
});

test('what one reader recognizes is not held against what another is told', async () => {
  const disclose = (eventKind: DisclosureEventKind, readerProfile: ReaderProfile | '', ref: string) => {
    setDisclosure({ factId: 'of-mara', knower: AUDIENCE, eventKind, readerProfile, position: at(ref, null) }, 'tool');
  };
  const found = async () => (await ask('disclosure:exposureAudit')).findings.map(({ kind }) => kind);
  // The attentive reader recognizes the fact in `one` and the casual one is told in `two`, so
  // there is nothing to compare. The third disclosure names no profile and therefore is held
  // against the attentive reader's, whose recognition comes a chapter earlier.
  disclose('recognized', 'attentive', 'one');
  disclose('exposed', 'casual', 'two');
  expect(await found()).toEqual([]);
  disclose('exposed', '', 'two');
  expect(await found()).toEqual(['recognized-before-exposed']);
});

test('what was recorded of a chapter that a draft has cut since is in no chapter 0', async () => {
  setDisclosure({ factId: 'of-mara', knower: AUDIENCE, eventKind: 'recognized', position: at('two', 190) }, 'tool');
  // The disclosure has to be set first, while `two` still has a place in the order. Afterwards the
  // finding must say in words that the chapter is outside the order and carry no `chapterNumber`.
  renumberSpine('book', ['one'], { leaving: ['two'] });
  const [finding] = (await ask('disclosure:exposureAudit')).findings;
  expect(finding?.detail).toContain('recognized this at a chapter outside this order,');
  expect(finding).not.toHaveProperty('chapterNumber');
});

test('a dismissed finding about a fact stays so when a merge folds the fact into another, and after its undo', async () => {
  const knower = { kind: 'character', ref: 'Mara' } as const;
  await ask('disclosure:set', { factId: 'of-mara', knower, eventKind: 'recognized', position: at('two', 190) });
  const found = async () => new Set((await ask('disclosure:exposureAudit')).findings.map(({ id }) => id));
  const before = await found();
  for (const findingId of before) await ask('audit:dismissFinding', { findingKind: 'exposure', findingId });

  // Mara is both the subject of the fact and the one who recognizes it. Merging her into Hobb
  // folds `of-mara` into `of-hobb` and changes the knower as well, so both parts of the finding's
  // id change and the dismissal has to follow.
  const group = { subjectKind: 'character' as const, canonicalRef: 'Hobb', losingRefs: ['Mara'] };
  const { runId } = await ask('identity:decide', { verdict: 'merge', identityClass: 'near-name', ...group });
  const after = new Set(['recognized-unexposed|["of-hobb","character","Hobb"]']);
  expect([await found(), dismissedFindingSet('exposure')]).toEqual([after, after]);
  rollbackMerges(runId);
  expect([await found(), dismissedFindingSet('exposure')]).toEqual([before, before]);
});

test('what the author anchors from the window is her own word, and a second pass leaves it', async () => {
  plantProse();
  // Both anchors are found without asking the resolver, and they are stored as `authored`. The
  // second pass therefore counts both as standing and anchors nothing.
  expect(await ask('disclosure:anchorProse')).toMatchObject({ anchored: 2, askedResolver: 0 });
  expect(placesOf('fN', 'exposed')).toEqual([['authored', 'chapter', 'ch-A', expect.any(Number)]]);
  expect(await ask('disclosure:anchorProse')).toMatchObject({ anchored: 0, skippedAuthoredStands: 2 });
});
