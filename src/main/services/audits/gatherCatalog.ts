import { participantKindOf } from '../../../shared/audits/convergence';
import { GATHER_SUBJECT, nonEmpty, snippetOf } from '../../../shared/audits/gather';
import { inNameOrder } from '../../../shared/common/collator';
import { finishAtOnce, type Steps } from '../../../shared/common/steps';
import type { GatherItem, GatherKind, SubjectScenes } from '../../../shared/types/audits/gather';
import type { VariantKind } from '../../../shared/types/records/variants';
import { listPinnedScenes, listScenesWith } from '../../db/queries/audits/eventAnnotations';
import { listCharacterProfiles } from '../../db/queries/records/characters/characterProfiles';
import { listLocationProfiles } from '../../db/queries/records/locationProfiles';
import { listPropProfiles } from '../../db/queries/records/propProfiles';
import { listNotes } from '../../db/queries/records/roleRefNotes';
import { getSeriesBible } from '../../db/queries/records/seriesBible';
import { listSetupPayoffs } from '../../db/queries/records/setupPayoffs';
import { listStoryArcs } from '../../db/queries/records/storyArcs';
import { readInSlices } from '../tasks/readInSlices';
import { presenceIsVolatile } from '../timeline/eventAuthoring/presence';

const joined = (texts: string[], separator: string): string => texts.filter(nonEmpty).join(separator);

function* gatherItems(): Steps<GatherItem[]> {
  const items: GatherItem[] = [];
  function offer(kind: GatherKind, ref: string, label: string, text: string | undefined): void {
    if (nonEmpty(text)) items.push({ kind, ref, label, snippet: snippetOf(text) });
  }

  for (const { name, secrets, runningThreads } of listCharacterProfiles()) {
    offer('character_secret', name, `${name} — secret`, secrets);
    offer('character_thread', name, `${name} — thread`, runningThreads);
  }
  yield;
  for (const { name, storySignificance, atmosphere } of listLocationProfiles()) {
    offer('location_lore', name, `${name} — lore`, [storySignificance, atmosphere].find(nonEmpty));
  }
  yield;
  for (const { name, narrativeFunction, symbolism } of listPropProfiles()) {
    offer('prop_function', name, `${name} — function`, narrativeFunction);
    offer('prop_symbolism', name, `${name} — symbol`, symbolism);
  }
  for (const { name, content } of listNotes('reference')) offer('reference_note', name, name, content);
  for (const { name, summary, setup, crisisPoint, resolution } of listStoryArcs()) {
    offer('story_arc', name, `${name} — arc`, joined([summary, setup, crisisPoint, resolution], ' · '));
  }
  for (const { setup, introduced, payoff } of listSetupPayoffs()) {
    offer('setup_payoff', setup, `Setup: ${setup}`, joined([introduced, payoff], ' → '));
  }
  const bible = getSeriesBible();
  offer('series_bible', 'worldRules', 'Series bible — world rules', bible?.worldRules);
  offer('series_bible', 'centralTheme', 'Series bible — central theme', bible?.centralTheme);
  for (const [at, theme] of bible?.secondaryThemes.entries() ?? []) {
    offer('series_bible', `theme:${at}`, 'Series bible — theme', theme);
  }
  return items.sort((one, other) => inNameOrder(one.kind, other.kind) || inNameOrder(one.ref, other.ref));
}

/** All that can be pinned to a scene, as the bible says it now. */
export const assembleGatherCatalog = (): GatherItem[] => finishAtOnce(gatherItems());
export const assembleGatherCatalogInSlices = (): Promise<GatherItem[]> => readInSlices(gatherItems);

type Placed = { eventId: string; seqIndex: number | null };

/** Scenes that are gone come last. */
const inStoryOrder = (scene: Placed, otherScene: Placed): number =>
  Number(scene.seqIndex === null) - Number(otherScene.seqIndex === null) ||
  (scene.seqIndex ?? 0) - (otherScene.seqIndex ?? 0) ||
  inNameOrder(scene.eventId, otherScene.eventId);

/** The scenes to which a subject's meaning is pinned, and those in which it is present. */
export function assembleScenesFor(kind: VariantKind, ref: string): SubjectScenes {
  const participantKind = participantKindOf(kind);
  return {
    pins: listPinnedScenes(ref)
      .filter((pin) => GATHER_SUBJECT[pin.kind] === kind)
      .map((pin) => ({ ...pin, title: pin.title ?? pin.eventId, sceneMissing: pin.seqIndex === null }))
      .sort(inStoryOrder),
    presentAt: listScenesWith(participantKind, ref)
      .filter(({ role }) => role !== 'mentioned')
      .map(({ role, ...scene }) => ({ ...scene, volatile: presenceIsVolatile(scene.eventId, participantKind) }))
      .sort(inStoryOrder),
  };
}
