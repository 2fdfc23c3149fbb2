/*
 * Seeds props by name, reads the identity queue back, and checks that families of similar prop
 * names arrive as the expected groups. The small lookups hold no state: each call assembles the
 * queue again, so the answer reflects the database at that moment. The group check counts all prop
 * cards in the queue, so it needs a series with no other prop groups in it.
 */
import { isDeepStrictEqual } from 'node:util';
import type { IdentityQueueGroup } from '../../../../shared/types/identity/identity';
import { upsertPropProfile } from '../../../db/queries/records/propProfiles';
import { assembleIdentityQueue } from '../../../services/identity/identityQueue';
import type { Recorder } from '../../kit/selfCheck';

export const addProps = (...names: string[]): void => {
  for (const name of names) upsertPropProfile({ name });
};

/**
 * A missing group gives an empty list, so a comparison fails cleanly instead of throwing.
 */
export const namesIn = (group?: IdentityQueueGroup): string[] => group?.members.map(({ name }) => name) ?? [];
/**
 * Matches the exact spelling, case included, and gives undefined when no pending group holds the
 * name.
 */
export const pendingWith = (name: string) =>
  assembleIdentityQueue().pending.find((group) => namesIn(group).includes(name));
export const pendingKinds = (): string[] => assembleIdentityQueue().pending.map(({ subjectKind }) => subjectKind);

/** Groups of props as a reading of a real series left them. */
const ALSO_CALLED = [
  ['Protektanto', 'Protektanto (also called: Pro-tek-TAHN-toh)'],
  [
    'Silver locket with secret scripture',
    'Silver locket with secret scripture (also called: locket with hidden scripture)',
  ],
  ['Wedding Garments', 'Wedding Garments (also called: wedding clothes, garments of immortality)'],
];
/**
 * Membership is compared in order as well as in content, so these names must stand in the order in
 * which the queue lists them.
 */
const BRIDGED = [
  ['Glass thermometer', "Gram's old thermometer", 'Old thermometer', 'The Thermometer', 'Thermometer'],
  ["Mariline's Drawing", "Mariline's crayon drawing", "Mariline's sunset drawing"],
];

export function checkMeasuredGroups({ ok }: Recorder): void {
  const measured = [...ALSO_CALLED, ...BRIDGED];
  // The lantern pair is a control that must stay mergeable. It brings the expected card count to
  // six: three suffix groups, two bridged ones and this.
  addProps(...measured.flat(), 'Lantern', 'lantern');
  // Looks up each family by its first name. A family split in two would show up as a shorter
  // member list and a higher card count.
  const groupsOf = (families: string[][]) => families.map(([first = '']) => pendingWith(first));
  const [found, cards] = [groupsOf(measured).map(namesIn), pendingKinds().filter((kind) => kind === 'prop').length];
  ok(
    '19. ★ all five measured ombrevale-slice prop groups reach the queue with their measured membership',
    cards === 6 && isDeepStrictEqual(found, measured),
    `propCards=${cards} (5 hers + 1 control) ${JSON.stringify(found)}`,
  );
  ok(
    '20. the three "(also called: …)" groups classify parenthetical-suffix',
    groupsOf(ALSO_CALLED).every((group) => group?.identityClass === 'parenthetical-suffix'),
    groupsOf(ALSO_CALLED),
  );
  ok(
    '21. ★ both near-name groups are flagged BRIDGED, with the bridge named in the reason',
    groupsOf(BRIDGED).every(
      (group) => group?.identityClass === 'near-name' && group.bridged && group.reason.includes('BRIDGED'),
    ),
    groupsOf(BRIDGED),
  );
  // A group that was absent would have no proposal either, so this result carries weight only
  // together with check 19.
  const [proposed, control] = [groupsOf(measured).filter((group) => group?.proposal), pendingWith('Lantern')];
  ok(
    '22. ★ ZERO of her five groups is auto-mergeable, while the case-variant CONTROL still is',
    proposed.length === 0 &&
      control?.identityClass === 'case-variant' &&
      control.proposal !== null &&
      control.refusalClass === null,
    { proposed, control },
  );
}
