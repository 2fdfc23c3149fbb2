import { setImmediate as letOthersWork } from 'node:timers/promises';
import { listChapterStates } from '../../db/queries/chapterStates';
import { listCharacterNames, listCharacterProfiles } from '../../db/queries/characterProfiles';
import { listCharacterRelationships } from '../../db/queries/characterRelationships';
import { listCharacterSkills } from '../../db/queries/characterSkills';
import { listDrafts } from '../../db/queries/drafts';
import { listLocationProfiles } from '../../db/queries/locationProfiles';
import { type MirroredRecords, refreshRows } from '../../db/queries/mirroredRows';
import { listPropProfiles } from '../../db/queries/propProfiles';
import { listNotes } from '../../db/queries/roleRefNotes';
import { listSecretProfiles } from '../../db/queries/secretProfiles';
import { getSeriesBible } from '../../db/queries/seriesBible';
import { listSetupPayoffs } from '../../db/queries/setupPayoffs';
import { listStoryArcs } from '../../db/queries/storyArcs';
import { listRelationshipTypes } from '../../db/queries/vocabularies';
import type { GraphClient } from '../GraphClient';
import { createLogger } from '../logger';
import { arcNodes } from './arcGraph';
import { chapterStateNodes, setupNodes } from './chapterKnowledge';
import { createSkillEdges } from './characterSkills';
import { characterNodes } from './characters';
import { createTieEdges } from './characterTies';
import { draftNodes } from './draftGraph';
import { locationNodes } from './locationGraph';
import { propNodes } from './propGraph';
import { inBatches, type RecordNodes } from './recordNodes';
import { referenceNodes, roleNodes } from './roleRefGraph';
import { secretNodes } from './secretGraph';
import { seriesBibleNodes } from './seriesBibleGraph';

const log = createLogger('GraphRebuild');

/** Writes some of what a rebuild puts into the graph; a rebuild that was overtaken stops there. */
export type WriteSome = (write: () => Promise<void>) => Promise<void>;
type Fill = (graph: GraphClient, writeSome: WriteSome) => Promise<number>;

const all =
  <Stored>(nodes: RecordNodes<Stored>, list: () => Stored[]): Fill =>
  async (graph, writeSome) => {
    // To read thousands of records takes a while, and so does handing them over: others have their turn in between.
    await letOthersWork();
    const records = list();
    await letOthersWork();
    await inBatches(records, (some) => writeSome(() => nodes.put(graph, some)));
    return records.length;
  };

const RECORDS: Record<MirroredRecords, Fill> = {
  characters: all(characterNodes, listCharacterProfiles),
  drafts: all(draftNodes, listDrafts),
  seriesBible: all(seriesBibleNodes, () => {
    const bible = getSeriesBible();
    return bible ? [bible] : [];
  }),
  roles: all(roleNodes, () => listNotes('role')),
  references: all(referenceNodes, () => listNotes('reference')),
  storyArcs: all(arcNodes, listStoryArcs),
  locations: all(locationNodes, listLocationProfiles),
  setupPayoffs: all(setupNodes, listSetupPayoffs),
  chapterStates: all(chapterStateNodes, listChapterStates),
  props: all(propNodes, listPropProfiles),
  secrets: all(secretNodes, listSecretProfiles),
};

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

function warnOf(entries: string[], why: string): void {
  if (entries.length > 0) log.warn([`${entries.length} ${why}`, ...entries.map((entry) => `  ${entry}`)].join('\n'));
}

/** A tie of a type that left the vocabulary is a tie all the same: its row decides. */
async function fillTies(graph: GraphClient, known: Set<string>, writeSome: WriteSome) {
  const types = new Set(listRelationshipTypes().map(({ type }) => type));
  const ties = listCharacterRelationships().map((tie) => ({
    tie,
    text: `${tie.fromRef} -[${tie.relType}]-> ${tie.toRef}`,
    missing: [tie.fromRef, tie.toRef].filter((name) => !known.has(name)),
  }));
  const [restored, unresolved] = [
    ties.filter((one) => one.missing.length === 0),
    ties.filter((one) => one.missing.length > 0),
  ];
  await inBatches(restored, (some) =>
    writeSome(() =>
      createTieEdges(
        graph,
        some.map(({ tie }) => tie),
      ),
    ),
  );
  warnOf(
    restored.filter(({ tie }) => !types.has(tie.relType)).map(({ text }) => text),
    "relationship(s) carry a type that is not in this corpus' vocabulary. They were RESTORED — the durable row is the source of truth — but the editor will not offer the type until it is registered:",
  );
  warnOf(
    unresolved.map(({ text, missing }) => `${text} (missing: ${missing.join(', ')})`),
    'relationship(s) could NOT be restored — an endpoint is missing from character_profiles. They remain in SQLite and will restore if the character returns:',
  );
  return { relationships: restored.length, relationshipsUnresolved: unresolved.length };
}

async function fillSkills(graph: GraphClient, known: Set<string>, writeSome: WriteSome) {
  const skills = listCharacterSkills();
  const restored = skills.filter(({ charRef }) => known.has(charRef));
  const unresolved = skills.filter(({ charRef }) => !known.has(charRef));
  await inBatches(restored, (some) => writeSome(() => createSkillEdges(graph, some)));
  warnOf(
    unresolved.map(({ charRef, skillName }) => `${charRef} -[HAS_SKILL]-> ${skillName}`),
    'skill(s) could NOT be restored — the character is missing from character_profiles. They remain in SQLite and will restore if the character returns:',
  );
  return { skills: restored.length, skillsUnresolved: unresolved.length };
}

function logCounts(counts: GraphRebuildCounts): void {
  const { relationshipsUnresolved, skillsUnresolved } = counts;
  const lost = (unresolved: number): string => (unresolved > 0 ? `, ${unresolved} UNRESOLVED` : '');
  const told = [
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
  log.info(`Rebuilt graph from SQLite (${told.join(', ')})`);
}

/** Writes all that the series in force holds into a graph. */
export async function fillGraph(graph: GraphClient, writeSome: WriteSome): Promise<GraphRebuildCounts> {
  const counts = blankCounts();
  for (const kind of Object.keys(RECORDS) as MirroredRecords[]) {
    await writeSome(async () => refreshRows(kind));
    counts[kind] = await RECORDS[kind](graph, writeSome);
  }
  const known = new Set(listCharacterNames());
  Object.assign(counts, await fillTies(graph, known, writeSome), await fillSkills(graph, known, writeSome));
  logCounts(counts);
  return counts;
}
