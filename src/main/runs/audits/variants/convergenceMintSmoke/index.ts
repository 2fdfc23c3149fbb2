import { variantedKindOf } from '../../../../../shared/audits/convergence';
import { composeConvergenceLabel, variantLabelOf } from '../../../../../shared/records/variantNames';
import { listFactsForSubject } from '../../../../db/queries/facts/bibleFacts';
import { upsertCharacterProfile } from '../../../../db/queries/records/characters/characterProfiles';
import { subjectIsCanon } from '../../../../services/audits/canonVerdict';
import { getMintForEvent, mintConvergence } from '../../../../services/audits/convergenceMint';
import { CLOSINGS } from '../../../kit/closings';
import { type Expectations, expectationsOf } from '../../../kit/expectations';
import { selfCheck } from '../../../kit/selfCheck';
import { withEmptySeries } from '../../../kit/series';
import { at, who } from '../../../map/movementFixtures';
import {
  declareOwnWork,
  KELLOW,
  KELLOW_1973,
  LOMAX,
  NOT_CANON,
  nameAfter,
  RUDDLE,
  sceneOf,
  seedTrial,
} from './fixture';
import { checkFirstMint, checkSecondMint, checkUndo, sourcesOf } from './trial';

const mintAt = (sceneId: string, copyFields?: boolean) => mintConvergence(sceneId, { copyFields }, 'human');

function checkLabels({ equal }: Expectations): void {
  const labelOf = (ref: string, title = 'The trial') => composeConvergenceLabel(ref, title, 'evt-source-1');
  const labels = ['converged at The trial', '1973 NYC, converged at The trial'];
  equal('0. two variants of one figure get two labels', [labelOf(KELLOW), labelOf(KELLOW_1973)], labels);
  equal(
    '0b. each label is read back from the new name',
    [KELLOW, KELLOW_1973].map((ref) => variantLabelOf(nameAfter('The trial', ref))),
    labels,
  );
  equal('0c. a label is the same every time', new Set(Array.from({ length: 10 }, () => labelOf(KELLOW))).size, 1);
  equal(
    '0d. a title loses its parentheses',
    labelOf(KELLOW, 'A Ledger in Jade (2003)'),
    'converged at A Ledger in Jade 2003',
  );
  equal(
    '0e. each kind of participant has its axis, or none',
    ['item', 'character', 'location', 'scene'].map(variantedKindOf),
    ['prop', 'character', 'location', null],
  );
}

function checkCanon({ ok, equal }: Expectations): void {
  const notCanonFor = (label: string, sceneId: string, words: string, copyFields?: boolean) => {
    const mint = mintAt(sceneId, copyFields);
    ok(label, !mint.verdict.inCanon && mint.verdict.why.includes(words), mint.verdict.why);
    return mint;
  };
  declareOwnWork(false);
  const reunion = sceneOf('The reunion', 20, who(RUDDLE), at(LOMAX));
  const { convergences, verdict } = notCanonFor('8. any other author mints no canon', reunion, 'authorship', false);
  equal('8z. nobody converges where nobody is present twice', convergences, []);
  const ledger = getMintForEvent(reunion);
  equal('8b. the ledger keeps the verdict', [ledger?.inCanon, ledger?.canonWhy], [false, verdict.why]);
  mintAt(sceneOf('The second reunion', 21, who(RUDDLE)), true);
  const copied = listFactsForSubject('character', nameAfter('The second reunion', RUDDLE));
  equal(
    '8c. what such a mint copies is neither canon nor ratified',
    copied.map(({ inCanon, ratified }) => [inCanon, ratified]),
    [[false, false]],
  );

  declareOwnWork(true);
  const conspiracy = sceneOf('The conspiracy', 30, who(RUDDLE), who(NOT_CANON));
  notCanonFor('9. one who is not canon makes the whole mint so', conspiracy, NOT_CANON);
  const reunited = nameAfter('The reunion', RUDDLE);
  equal('10. a variant minted without its fields has no fact', listFactsForSubject('character', reunited), []);
  equal(
    '10b. the ledger still knows that it is not canon',
    [reunited, KELLOW].map((ref) => subjectIsCanon('character', ref)),
    [false, true],
  );
  notCanonFor('10c. and it passes that on', sceneOf('The aftermath', 40, who(KELLOW), who(reunited)), reunited);
}

function checkRefusals({ equal, refuses }: Expectations): void {
  refuses('12. an empty scene is refused', () => mintAt(sceneOf('Nobody', 50)), 'no participants');
  refuses('12b. an unknown scene is refused', () => mintAt('evt-does-not-exist'), 'no story event');
  const impostor = nameAfter('The impostor', RUDDLE);
  upsertCharacterProfile({ name: impostor });
  const { declined, minted } = mintAt(sceneOf('The impostor', 60, who(RUDDLE)));
  equal(
    '13. a namesake that is no variant of the participant is not written onto',
    [declined.map(({ entityRef }) => entityRef), minted, listFactsForSubject('character', impostor)],
    [[RUDDLE], [], []],
  );
  const letter = sceneOf('The letter', 70, who(RUDDLE), { ...who(KELLOW), role: 'mentioned' });
  equal(
    '14. whoever is only named in a scene is not minted',
    mintAt(letter).minted.map(({ sourceRef }) => sourceRef),
    [RUDDLE],
  );
}

export const runConvergenceMintSmoke = (): Promise<0 | 1> =>
  selfCheck(
    {
      name: 'CONVERGENCE_MINT',
      banner: '\nCONVERGENCE_MINT — a variant convergence as a variant-minting act (24-03)\n',
      closing: CLOSINGS.passedAndFailed,
    },
    (recorder) =>
      withEmptySeries(() => {
        const expect = expectationsOf(recorder);
        checkLabels(expect);
        const trial = seedTrial();
        const before = sourcesOf(trial);
        const mint = mintAt(trial);
        checkFirstMint(expect, mint, before);
        checkSecondMint(expect, mint);
        checkCanon(expect);
        checkUndo(expect, mint, before);
        checkRefusals(expect);
      }),
  );
