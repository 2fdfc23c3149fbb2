import { messageOf } from '../../../shared/common/unknownValues';
import type { CharacterRelationship } from '../../../shared/types/records/character';
import { onPlaceDataChanged } from '../../db/queries/map/mapPlaces';
import { listChapterStates } from '../../db/queries/records/chapterStates';
import { listCharacterNames, listCharacterProfiles } from '../../db/queries/records/characters/characterProfiles';
import { listCharacterRelationships } from '../../db/queries/records/characters/characterRelationships';
import { listCharacterSkills } from '../../db/queries/records/characters/characterSkills';
import { listDrafts } from '../../db/queries/records/drafts';
import { listLocationProfiles, storeKnownLocationTypes } from '../../db/queries/records/locationProfiles';
import { listPropProfiles } from '../../db/queries/records/propProfiles';
import { listNotes } from '../../db/queries/records/roleRefNotes';
import { listSecretProfiles } from '../../db/queries/records/secretProfiles';
import { getSeriesBible } from '../../db/queries/records/seriesBible';
import { listSetupPayoffs } from '../../db/queries/records/setupPayoffs';
import { listStoryArcs } from '../../db/queries/records/storyArcs';
import { listRelationshipTypes } from '../../db/queries/records/vocabularies';
import { createLogger } from '../app/logger';
import type { GraphClient } from '../graph/GraphClient';
import { refreshPlaceSources, schedulePlaceSourcesRefresh } from '../map/places/placeSourcesStore';
import { arcNodes } from '../records/arcGraph';
import { chapterStateNodes, setupNodes } from '../records/chapterKnowledge';
import { createSkillEdges } from '../records/characters/characterSkills';
import { characterNodes } from '../records/characters/characters';
import { createTieEdges } from '../records/characters/characterTies';
import { draftNodes } from '../records/draftGraph';
import { locationNodes } from '../records/locationGraph';
import { propNodes } from '../records/propGraph';
import { inBatches, type PutOptions, type RecordNodes } from '../records/recordNodes';
import { referenceNodes, roleNodes } from '../records/roleRefGraph';
import { secretNodes } from '../records/secretGraph';
import { seriesBibleNodes } from '../records/seriesBibleGraph';
import { letOthersWork } from '../tasks/inSlices';

const log = createLogger('GraphRebuild');

/** Writes some of what a rebuild puts into the graph; a rebuild that was overtaken stops there. */
export type BatchWriter = (write: () => Promise<void>) => Promise<void>;
type Fill = (graph: GraphClient, writeBatch: BatchWriter, options: PutOptions) => Promise<number>;

/** When the graph turns down more records of one kind than this, the fault is its own. */
const MOST_UNFIT = 50;

/** Writes records, leaving out those that the graph can't hold; their failures are added to `unfit`. */
async function putFitting<Stored>(put: (records: Stored[]) => Promise<void>, records: Stored[], unfit: string[]) {
  try {
    await put(records);
  } catch (failure) {
    if (unfit.length >= MOST_UNFIT) throw failure;
    if (records.length === 1) unfit.push(`${JSON.stringify(records[0]).slice(0, 80)}: ${failure}`);
    else for (const record of records) await putFitting(put, [record], unfit);
  }
}

const fill =
  <Stored>(nodes: RecordNodes<Stored>, list: () => Stored[]): Fill =>
  async (graph, writeBatch, options) => {
    // To read thousands of records takes a while. The engine has the first of them before the next kind is read.
    await letOthersWork();
    const records = list();
    // Nothing is lost by it: the engine would take them in no sooner.
    await graph.caughtUp();
    const unfit: string[] = [];
    // A write that failed may have left a part behind, so no record is new after it.
    const put = (batch: Stored[]) =>
      nodes.put(graph, batch, options).catch(() => putFitting((few) => nodes.put(graph, few), batch, unfit));
    await inBatches(records, (some) => writeBatch(() => put(some)));
    warnOf(unfit, 'record(s) could NOT be put into the graph whole. They remain in SQLite:');
    return records.length - unfit.length;
  };

const RECORDS = {
  characters: fill(characterNodes, listCharacterProfiles),
  drafts: fill(draftNodes, listDrafts),
  seriesBible: fill(seriesBibleNodes, () => {
    const bible = getSeriesBible();
    return bible ? [bible] : [];
  }),
  roles: fill(roleNodes, () => listNotes('role')),
  references: fill(referenceNodes, () => listNotes('reference')),
  storyArcs: fill(arcNodes, listStoryArcs),
  locations: fill(locationNodes, listLocationProfiles),
  setupPayoffs: fill(setupNodes, listSetupPayoffs),
  chapterStates: fill(chapterStateNodes, listChapterStates),
  props: fill(propNodes, listPropProfiles),
  secrets: fill(secretNodes, listSecretProfiles),
} satisfies Record<string, Fill>;

type MirroredRecords = keyof typeof RECORDS;
type RecordCounts = Record<MirroredRecords, number>;

export interface GraphRebuildCounts extends RecordCounts {
  relationships: number;
  /** Ties that stay in the series until the missing character returns. */
  relationshipsUnresolved: number;
  skills: number;
  skillsUnresolved: number;
}

export const blankCounts = (): GraphRebuildCounts => ({
  ...(Object.fromEntries(Object.keys(RECORDS).map((kind) => [kind, 0])) as RecordCounts),
  relationships: 0,
  relationshipsUnresolved: 0,
  skills: 0,
  skillsUnresolved: 0,
});

function warnOf(entries: string[], remark: string): void {
  if (entries.length > 0) log.warn([`${entries.length} ${remark}`, ...entries.map((entry) => `  ${entry}`)].join('\n'));
}

/** A tie of a type that left the vocabulary is a tie all the same: its row decides. */
async function fillTies(graph: GraphClient, names: Set<string>, writeBatch: BatchWriter, people: Promise<void>) {
  await letOthersWork();
  const types = new Set(listRelationshipTypes().map(({ type }) => type));
  const ties = listCharacterRelationships();
  const missingOf = (tie: CharacterRelationship): string[] =>
    [tie.fromRef, tie.toRef].filter((name) => !names.has(name));
  const textOf = ({ fromRef, relType, toRef }: CharacterRelationship): string => `${fromRef} -[${relType}]-> ${toRef}`;
  const isWhole = ({ fromRef, toRef }: CharacterRelationship): boolean => names.has(fromRef) && names.has(toRef);
  const restoredTies = ties.filter(isWhole);
  const unresolvedTies = ties.filter((tie) => !isWhole(tie));
  await people;
  await inBatches(restoredTies, (some) => writeBatch(() => createTieEdges(graph, some)));
  warnOf(
    restoredTies.filter(({ relType }) => !types.has(relType)).map(textOf),
    "relationship(s) carry a type that is not in this corpus' vocabulary. They were RESTORED — the durable row is the source of truth — but the editor will not offer the type until it is registered:",
  );
  warnOf(
    unresolvedTies.map((tie) => `${textOf(tie)} (missing: ${missingOf(tie).join(', ')})`),
    'relationship(s) could NOT be restored — an endpoint is missing from character_profiles. They remain in SQLite and will restore if the character returns:',
  );
  return { relationships: restoredTies.length, relationshipsUnresolved: unresolvedTies.length };
}

async function fillSkills(graph: GraphClient, names: Set<string>, writeBatch: BatchWriter, people: Promise<void>) {
  await letOthersWork();
  const skills = listCharacterSkills();
  const restoredSkills = skills.filter(({ charRef }) => names.has(charRef));
  const unresolvedSkills = skills.filter(({ charRef }) => !names.has(charRef));
  await people;
  await inBatches(restoredSkills, (some) => writeBatch(() => createSkillEdges(graph, some)));
  warnOf(
    unresolvedSkills.map(({ charRef, skillName }) => `${charRef} -[HAS_SKILL]-> ${skillName}`),
    'skill(s) could NOT be restored — the character is missing from character_profiles. They remain in SQLite and will restore if the character returns:',
  );
  return { skills: restoredSkills.length, skillsUnresolved: unresolvedSkills.length };
}

function logCounts(counts: GraphRebuildCounts): void {
  const { relationshipsUnresolved, skillsUnresolved } = counts;
  const lost = (unresolved: number): string => (unresolved > 0 ? `, ${unresolved} UNRESOLVED` : '');
  const parts = [
    `${counts.drafts} drafts`,
    `${counts.characters} characters`,
    `${counts.seriesBible} bible`,
    `${counts.roles} roles`,
    `${counts.references} references`,
    `${counts.storyArcs} arcs`,
    `${counts.locations} locations`,
    `${counts.setupPayoffs} setup/payoffs`,
    `${counts.chapterStates} chapter states`,
    `${counts.props} props`,
    `${counts.relationships} relationships${lost(relationshipsUnresolved)}`,
    `${counts.skills} skills${lost(skillsUnresolved)}`,
  ];
  log.info(`Rebuilt graph from SQLite (${parts.join(', ')})`);
}

/** Every opening of a series comes by here, so from now on the account of the map's positions follows each write. */
async function keepPlaceSources(): Promise<void> {
  onPlaceDataChanged(schedulePlaceSourcesRefresh);
  try {
    const { computed, written, removed } = await refreshPlaceSources();
    log.info(`Solver account refreshed (${computed} places explained, ${written} written, ${removed} removed)`);
  } catch (failure) {
    log.warn(`place_sources refresh skipped — ${messageOf(failure)}`);
  }
}

/** Writes all that the series in force holds into a graph. */
export async function fillGraph(
  graph: GraphClient,
  writeBatch: BatchWriter,
  options: PutOptions = {},
): Promise<GraphRebuildCounts> {
  const counts = blankCounts();
  await writeBatch(async () => storeKnownLocationTypes());
  const fillKind = async (kind: MirroredRecords): Promise<void> => {
    counts[kind] = await RECORDS[kind](graph, writeBatch, options);
  };
  const names = new Set(listCharacterNames());
  const { characters: _, ...otherRecords } = RECORDS;
  // Side by side, so that one kind is read while the engine takes in another. Ties and skills hang on the people.
  const people = fillKind('characters');
  const [ties, skills] = await Promise.all([
    fillTies(graph, names, writeBatch, people),
    fillSkills(graph, names, writeBatch, people),
    people,
    ...(Object.keys(otherRecords) as MirroredRecords[]).map(fillKind),
    writeBatch(keepPlaceSources),
  ]);
  Object.assign(counts, ties, skills);
  logCounts(counts);
  return counts;
}
