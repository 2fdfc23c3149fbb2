import { classifyCrossVariant } from '../../../shared/audits/crossVariant';
import type { AuditFinding, AuditResult } from '../../../shared/types/audits/audit';
import { getRawDatabase } from '../../db/database';
import { assignPlaceToFrame } from '../../db/queries/map/mapFrames';
import { upsertCharacterProfile } from '../../db/queries/records/characters/characterProfiles';
import { assembleFrameContinuityAudit, assembleSpatialAudit } from '../../services/audits/movementAudits';
import { assembleTemporalAudit } from '../../services/audits/temporalAudit';
import { crossVariantInstrumentation, loadVariantAxes } from '../../services/audits/variantAxes';
import { linkEntityVariantPair } from '../../services/records/variants/variantRecords';
import { linkEventVariantPair } from '../../services/timeline/eventVariants';
import { type Outcome, stackOf } from '../kit/closings';
import { type Expectations, expectationsOf } from '../kit/expectations';
import { type SelfCheckOptions, selfCheck } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';
import { at, plantPlace, plantScene, who } from '../map/movementFixtures';
import { addLocation } from '../map/placeFixtures';
import { dated, plantCoast, plantMap } from './journeyFixtures';

const counts = ({ passed, failed }: Outcome): string => `\n${passed} passed, ${failed} failed`;

const OPTIONS: SelfCheckOptions = {
  name: 'VARIANT_AUDIT',
  numbered: true,
  closing: {
    passed: (outcome) => `${counts(outcome)}\nVARIANT_AUDIT OK`,
    failed: (outcome) => `${counts(outcome)}\nFAILED: ${outcome.labels.join(' | ')}`,
    escaped: { line: (failure) => `VARIANT_AUDIT smoke threw: ${stackOf(failure)}`, onStderr: true },
  },
};

const REGION = 'f-region';
const [KEEP, HARBOR, VAULT, OTHER_VAULT] = ['The Keep', 'The Harbor', 'The Vault', 'The Vault (1973 NYC)'];

/** Each row is one story moment, at which one character is in every scene. */
// biome-ignore format: a table
const MOMENTS: [seqIndex: number, character: string, placeByScene: Record<string, string>][] = [
  [5, 'Alice', { tv1: KEEP, tv2: HARBOR }],
  [6, 'Bob', { sc1: KEEP, sc2: HARBOR }],
  [7, 'Cara', { ch1: KEEP, ch3: HARBOR }],
  [7, 'Dana', { ch2: KEEP }],
  [8, 'Eve', { mx1: KEEP, mx2: HARBOR, mx3: 'The Docks' }],
  [9, 'Finn', { lv1: VAULT, lv2: OTHER_VAULT }],
  [20, 'Zed', { sp1: 'Home', sp2: 'FarShore' }],
  [21, 'Yara', { sl1: VAULT, sl2: OTHER_VAULT }],
  [22, 'Xan', { sn1: 'Home', sn2: 'FarShore' }],
];
const SCENE_LINKS = ['tv1 tv2', 'ch1 ch2', 'ch2 ch3', 'mx1 mx2', 'oc1 oc2', 'rb1 rb2', 'sp1 sp2'];

function plantWorld(): void {
  plantMap(REGION);
  plantCoast(REGION, [300, 400]);
  for (const [name, away] of Object.entries({ Home: 0, FarShore: 1, [VAULT]: 0, [OTHER_VAULT]: 1 })) {
    addLocation(name);
    plantPlace(name, [0, 120 * away]);
    assignPlaceToFrame(name, REGION, 3000 * away, 4000 * away);
  }
  for (const [seqIndex, character, scenes] of MOMENTS) {
    for (const [id, place] of Object.entries(scenes)) plantScene(seqIndex, [who(character), at(place)], { id });
  }
  plantScene(1, [], { id: 'oc1', ...dated('1805-06-12') });
  plantScene(2, [], { id: 'oc2', ...dated('1805-06-01') });
  plantScene(10, [who('Gil')], { id: 'rb1', revealChapter: 9 });
  plantScene(11, [who('Gil')], { id: 'rb2', revealChapter: 3 });

  for (const [one = '', other = ''] of SCENE_LINKS.map((link) => link.split(' '))) {
    linkEventVariantPair(one, other, 'human');
  }
  linkEntityVariantPair('location', VAULT, OTHER_VAULT, 'human');
  for (const name of ['Alice', 'Alice (1973 NYC)']) upsertCharacterProfile({ name });
  linkEntityVariantPair('character', 'Alice', 'Alice (1973 NYC)', 'human');
}

const runAudits = (): AuditResult<AuditFinding>[] => [
  assembleTemporalAudit(),
  assembleSpatialAudit(),
  assembleFrameContinuityAudit(REGION),
];

const ofScenes = (...refs: string[]) => ({ cause: 'variant-events', refs });
const OF_PLACES = { cause: 'variant-locations', refs: [VAULT, OTHER_VAULT] };

// biome-ignore format: a table
const IN_TIME = [
  ['1. two variants of one scene still overlap, and are tagged', 'presence-overlap|Alice|tv1', ofScenes('tv1', 'tv2')],
  ['2. an overlap within one continuity stays a contradiction', 'presence-overlap|Bob|sc1', null],
  ['3. the two ends of a chain of links are one scene', 'presence-overlap|Cara|ch1', ofScenes('ch1', 'ch3')],
  ['3b. two variants and a third scene are a contradiction', 'presence-overlap|Eve|mx1', null],
  ['4. the places decide where the scenes are not linked', 'presence-overlap|Finn|lv1', OF_PLACES],
  ['4h. an ordering conflict is tagged', 'ordering-conflict|oc2|oc1', ofScenes('oc1', 'oc2')],
  ['4i. so is a reveal before its setup', 'reveal-before-setup|character:Gil|rb2', ofScenes('rb1', 'rb2')],
] as const;

const ON_MAPS = [
  ['instantaneous-bilocation|character:Finn|lv1|lv2', OF_PLACES],
  ['instantaneous-bilocation|character:Xan|sn1|sn2', null],
  ['instantaneous-bilocation|character:Yara|sl1|sl2', OF_PLACES],
  ['instantaneous-bilocation|character:Zed|sp1|sp2', ofScenes('sp1', 'sp2')],
];

const tagsOf = ({ findings }: AuditResult<AuditFinding>) =>
  findings.map(({ id, crossVariant: tag }) => [id, tag && { cause: tag.cause, refs: tag.refs }] as const);

function checkTags({ ok, equal }: Expectations): void {
  const loadsBefore = crossVariantInstrumentation.loads;
  const audits = runAudits();
  equal('6. each audit loads the variant axes once', crossVariantInstrumentation.loads - loadsBefore, 3);

  const [inTime, onGlobe, onMap] = audits.map(tagsOf);
  for (const [label, id, tag] of IN_TIME) equal(label, new Map(inTime).get(id), tag);
  equal('4b. the globe tags by scenes, else by places, else not at all', onGlobe, ON_MAPS);
  equal('4c. so does the local map, under the same ids', onMap, ON_MAPS);

  const [temporal] = audits;
  const tag = temporal?.findings.find(({ id }) => id === 'presence-overlap|Alice|tv1')?.crossVariant;
  ok('1c. a tag explains itself', !!tag?.note.includes('variants of ONE scene ("tv1", "tv2")'), tag);
  equal('1d. a tagged overlap counts under its kind', temporal?.counts['presence-overlap'], 8);
  const tagged = audits.map(({ crossVariantCount }) => crossVariantCount);
  equal('5. each audit counts its tags', tagged, [7, 3, 3]);
  equal("6b. the tag is the classifier's own", classifyCrossVariant(loadVariantAxes(), ['tv1', 'tv2'], []), tag);
  const parameters = [assembleTemporalAudit, assembleSpatialAudit, assembleFrameContinuityAudit].map(
    (run) => run.length,
  );
  equal('7. no audit is told which reality to look at', parameters, [0, 0, 1]);
}

function checkWithoutLinks({ equal }: Expectations): void {
  const linked = runAudits();
  getRawDatabase().exec("DELETE FROM entity_variants WHERE kind = 'character'");
  equal('8. links between characters change nothing', runAudits(), linked);

  getRawDatabase().exec('DELETE FROM entity_variants');
  const untagged = linked.map((audit) => ({
    ...audit,
    findings: audit.findings.map((finding) => ({ ...finding, crossVariant: null })),
    crossVariantCount: 0,
  }));
  equal('9. without any link the findings, ids and counts are the same, and only the tags go', runAudits(), untagged);
}

/** Proves that a clash between variants is tagged as one, and never dropped. */
export const runVariantAuditSmoke = (): Promise<number> =>
  selfCheck(OPTIONS, (recorder) =>
    withEmptySeries(() => {
      plantWorld();
      checkTags(expectationsOf(recorder));
      checkWithoutLinks(expectationsOf(recorder));
    }),
  );
