/*
 * Plants a small book, derives its timeline and checks the resulting order, casts and audit, then
 * derives again after edits and after a deletion. All steps share one database and build on each
 * other, so their order matters: the receipt and spine of the first derivation are the yardstick
 * for the later ones. The final assembled timeline is handed back to timelineCheck.
 */
import type { AssembledTimeline } from '../../../shared/types/timeline/timelineModel';
import { upsertCharacterProfile } from '../../db/queries/records/characters/characterProfiles';
import { upsertPropProfile } from '../../db/queries/records/propProfiles';
import { storeSetupPayoff } from '../../db/queries/records/setupPayoffs';
import { upsertStoryArc } from '../../db/queries/records/storyArcs';
import { deleteScene } from '../../db/queries/sections/scenes';
import { getEvent, listEvents, setRevealChapter, upsertEvent } from '../../db/queries/timeline/storyEvents';
import { deriveTimeline } from '../../services/timeline/deriveTimeline';
import { stampSubjectPresence } from '../../services/timeline/eventAuthoring';
import { assembleTimeline } from '../../services/timeline/timelineGraph';
import { untilFirstFailure } from '../kit/firstFailure';
import { plantAppearance, plantThinScene, plantTwoChapters } from './spineFixtures';
import { timelineCheck } from './timelineCheck';

const NAME = 'DERIVE_SMOKE';
const PEARL = 'The Black Pearl';
const expect = untilFirstFailure(NAME);

/** Answers the ids of the two scenes of the first chapter, which stand against their numbers. */
function plantSources(): [string, string] {
  // The last argument is the sort position: scene 1 gets 20 and scene 2 gets 10, so a derivation
  // that went by scene number would fail the order check.
  const { bookId, first, second } = plantTwoChapters();
  const [one, two] = [plantThinScene(first, 1, 20), plantThinScene(first, 2, 10)];
  plantThinScene(second, 3, 10);
  plantThinScene(second, 4, 20);
  upsertCharacterProfile({ name: 'Alice' });
  plantAppearance(bookId, one, 'Alice');
  // Ghost is given no profile, so the audit must report this name as dangling while Alice passes.
  plantAppearance(bookId, two, 'Ghost');
  storeSetupPayoff({ setup: 'The locked door', payoff: 'opened', payoffEpisode: '2' });
  upsertStoryArc({ name: 'Main Arc', escalationPoints: [{ description: 'tension rises', episodeNumber: 1 }] });
  // This event has neither a derived id nor a source, and must survive every derivation below at
  // position 999.
  upsertEvent({ id: 'manual:keep-me', seqIndex: 999, title: 'Hand-authored' });
  return [one, two];
}

const spine = (): string[] => listEvents().map(({ seqIndex, title }) => `${seqIndex} ${title}`);
const castOf = (eventId: string) =>
  getEvent(eventId)
    ?.participants.map(({ entityRef }) => entityRef)
    .sort();

function checkDerivation(): AssembledTimeline {
  const [one, two] = plantSources();
  const [eventOne, eventTwo] = [`derived:scene:${one}`, `derived:scene:${two}`];
  const first = deriveTimeline();
  const { tracks, audit } = assembleTimeline();
  // Four scenes, one payoff and one escalation make the six events; the hand-authored one is not
  // counted.
  expect(
    'scenes, payoffs, escalations, events',
    [first.scenes, first.payoffs, first.escalations, first.eventsUpserted],
    [4, 1, 1, 6],
  );
  // Derived events stand in steps of 10. The escalation of episode 1 follows the first chapter's
  // scenes, and the payoff of episode 2 follows the second's.
  const order = [
    '10 Scene 2',
    '20 Scene 1',
    '30 Main Arc: tension rises',
    '40 Scene 3',
    '50 Scene 4',
    '60 Payoff: The locked door',
    '999 Hand-authored',
  ];
  expect('the order of the story', spine(), order);
  expect('the cast of scene 1', castOf(eventOne), ['Alice']);
  expect(
    'the tracks',
    tracks.map(({ entityRef }) => entityRef),
    ['Alice', 'Ghost'],
  );
  expect(
    'who has no profile',
    audit.danglingParticipants.map(({ entityRef }) => entityRef),
    ['Ghost'],
  );

  // Array elements are evaluated left to right, so the spine is read after the second derivation.
  // An equal receipt and an equal order show that repeating it changes nothing.
  expect('a second derivation', [deriveTimeline(), spine()], [first, order]);

  setRevealChapter(eventTwo, 7);
  upsertPropProfile({ name: PEARL });
  // False although the event is derived: the cast check after the next derivation finds the prop
  // still there.
  expect('a stamped prop is volatile', stampSubjectPresence(eventTwo, 'item', PEARL).volatile, false);
  // Without a cast to put right, the derivation would leave the event alone and prove nothing.
  stampSubjectPresence(eventTwo, 'character', 'Alice');
  expect('the stamps of a derivation', deriveTimeline().participantsStamped, first.participantsStamped);
  expect('the reveal chapter', getEvent(eventTwo)?.revealChapter, 7);
  // The derivation takes the stamped Alice out again and restores the scene's own cast, but keeps
  // the prop.
  expect('the cast beside the prop', castOf(eventTwo), ['Ghost', PEARL]);

  // Three of the four scenes remain, so exactly one derived event loses its source and is pruned.
  deleteScene(one);
  const pruned = deriveTimeline();
  expect('scenes read and events pruned', [pruned.scenes, pruned.eventsPruned], [3, 1]);
  expect(
    "the deleted scene's event, and the author's",
    [getEvent(eventOne), getEvent('manual:keep-me')?.seqIndex],
    [null, 999],
  );
  return assembleTimeline();
}

export const runDeriveSmoke = (): Promise<0 | 1> => timelineCheck(NAME, 'DeriveSmoke', checkDerivation);
