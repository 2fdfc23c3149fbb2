/*
 * Runs a model over the scenes of a series to find out which listed characters are merely named
 * there. `chooseScenes` sorts out what need not or must not be read, the reader sends back one
 * outcome per scene, and `takeOutcome` stores it and updates a summary that the whole run shares.
 * The same id names the task and the stored run, and `closeRun` ends both, after success as after
 * failure. Results are stored scene by scene, so those that came before a failure remain.
 */
import { type IndexedText, indexCodePoints, sliceByCodepoint } from '../../../shared/common/codePoints';
import { counted } from '../../../shared/common/counted';
import { messageOf } from '../../../shared/common/unknownValues';
import type { PlacedSceneProfile } from '../../../shared/types/records/scene';
import type { KeptName, PresenceScene, PresenceVerdict } from '../../../shared/types/timeline/scenePresence';
import { getDocument } from '../../db/queries/facts/documents';
import {
  addRunUsage,
  finishRun,
  openRun,
  recordModelUsed,
  setRunCounts,
} from '../../db/queries/ingestion/ingestionRuns';
import {
  AUTHOR_PRESENCE_KEY,
  getScenePresenceRow,
  listSceneProfilesWithPlacement,
  setScenePresence,
} from '../../db/queries/timeline/sceneProfiles';
import { sha256 } from '../../files/sha256';
import { addUsage, type TokenUsage, ZERO_USAGE } from '../ai/tokenUsage';
import { applyPresenceAnswers, presenceReadKey } from '../lanes/scenePresence';
import type { PresenceOutcome, ScenePresenceReader } from '../lanes/scenePresenceReader';
import { finishTask, startTask } from '../tasks/taskRegistry';

export interface PresenceReadOptions {
  seriesTitle: string;
  /** Reads again what was read under the same key. What the author has ruled on is never read. */
  force?: boolean;
  /**
   * Exact scene names. Left out or empty it means every scene, and an unknown name stops the call
   * before a run is opened.
   */
  only?: readonly string[];
  /**
   * How many scenes to send at most, counted after the skipped ones are out. Zero or less means no
   * limit.
   */
  limit?: number;
  emit?: (line: string) => void;
}

/**
 * Why a scene is not sent. The same words serve as the answer for a scene and as the name of its
 * counter.
 */
type Skipped = Record<'skippedNoParticipants' | 'skippedAuthor' | 'skippedAlreadyRead' | 'skippedNoSpan', number>;

/**
 * Filled while the run goes on and read by the progress lines. A sent scene ends up in `read`, in
 * `failed`, or in `skippedAuthor` when the author ruled on it during the run.
 */
export interface PresenceReadSummary extends Skipped {
  runId: string;
  provider: ScenePresenceReader['provider'];
  model: string;
  readKey: string;
  scenesTotal: number;
  sent: number;
  read: number;
  failed: { scene: string; error: string }[];
  namesMoved: number;
  keptByReason: Partial<Record<KeptName['why'], number>>;
  usage: TokenUsage;
  wallSeconds: number;
  scenes: (PresenceVerdict & { scene: string; listed: string[]; seconds: number })[];
}

/** Reads stretches of the stored documents, each document once. Null where there is no text. */
function spanReader(): (documentId: string, start: number, end: number) => string | null {
  const documents = new Map<string, IndexedText>();
  return (documentId, start, end) => {
    // A document that can't be found is remembered as an empty text, so it is not looked up again
    // for the next scene.
    const document = documents.get(documentId) ?? indexCodePoints(getDocument(documentId)?.content ?? '');
    documents.set(documentId, document);
    // Start and end count code points, not the units of a JavaScript string, so a plain slice
    // would be off after characters such as emoji.
    const text = sliceByCodepoint(document, start, end);
    return text.trim() === '' ? null : text;
  };
}

/** The same for two runs that moved the same names, in whatever order they read. */
export function presenceDigest({ scenes }: Pick<PresenceReadSummary, 'scenes'>): string {
  // Control characters separate the names, so that two lists don't run into the same text. A scene
  // where nobody moved gives a row as well, so the digest also depends on which scenes were read.
  const rows = scenes.map(({ scene, mentioned }) => `${scene}\u0000${mentioned.join('\u0001')}`);
  return sha256(rows.sort().join('\n'));
}

function profilesNamed(names: readonly string[] = []): PlacedSceneProfile[] {
  const profiles = listSceneProfilesWithPlacement();
  const missing = names.filter((wanted) => !profiles.some(({ name }) => name === wanted));
  if (missing.length > 0) throw new Error(`no scene named: ${missing.join(' | ')}`);
  return names.length > 0 ? profiles.filter(({ name }) => names.includes(name)) : profiles;
}

function chooseScenes(readKey: string, { only, force, limit = 0 }: PresenceReadOptions) {
  const textOf = spanReader();
  const sceneOrSkip = (profile: PlacedSceneProfile): PresenceScene | keyof Skipped => {
    const { name, synopsis, setting, documentId, charStart, charEnd } = profile;
    const participants = profile.participants.map((each) => each.trim()).filter((each) => each !== '');
    if (participants.length === 0) return 'skippedNoParticipants';
    // Stands before the test of `force`, so that even a forced run leaves the author's rulings
    // alone.
    if (profile.presenceReadKey === AUTHOR_PRESENCE_KEY) return 'skippedAuthor';
    // The key is derived from the model, so a scene read under another key is read again without
    // force.
    if (!force && profile.presenceReadKey === readKey) return 'skippedAlreadyRead';
    // Tested against null, because 0 is a valid start: the scene at the very beginning of a
    // document.
    const spanText = documentId && charStart !== null && charEnd !== null && textOf(documentId, charStart, charEnd);
    return spanText ? { name, synopsis, setting, participants, spanText } : 'skippedNoSpan';
  };
  const choices = profilesNamed(only).map(sceneOrSkip);
  const skipped: Skipped = { skippedNoParticipants: 0, skippedAuthor: 0, skippedAlreadyRead: 0, skippedNoSpan: 0 };
  for (const choice of choices) if (typeof choice === 'string') skipped[choice] += 1;
  // The limit applies to what is left after skipping: of 10 scenes with 4 skipped, a limit of 5
  // sends 5 of the other 6. The total still says 10.
  const scenes = choices.filter((each) => typeof each !== 'string').slice(0, limit > 0 ? limit : undefined);
  return { scenes, counts: { scenesTotal: choices.length, ...skipped, sent: scenes.length } };
}

/** Stores and counts what came for one scene, and answers its line of progress. */
function takeOutcome(summary: PresenceReadSummary, scene: PresenceScene, outcome: PresenceOutcome, seconds: number) {
  const { name, participants, spanText } = scene;
  // Added before the outcome is looked at, so that the tokens of a failed scene count too.
  summary.usage = addUsage(summary.usage, outcome.usage);
  // The scene keeps what was stored for it, and its read key stays as it was, so a later run can
  // try it again.
  if (!outcome.answers) {
    const error = outcome.error ?? 'no answer';
    summary.failed.push({ scene: name, error });
    return `✗ ${name} — ${error} (not written)`;
  }
  // Asked again at this point, since the choice of scenes was made before the model began and the
  // author may have ruled in between.
  if (getScenePresenceRow(name)?.presenceReadKey === AUTHOR_PRESENCE_KEY) {
    summary.skippedAuthor += 1;
    return `${name} — the author has ruled on it meanwhile`;
  }
  const verdict = applyPresenceAnswers(participants, outcome.answers, spanText);
  // Stored with the read key, by which the next run under the same key knows to skip this scene.
  setScenePresence(name, verdict.mentioned, summary.readKey, summary.model);
  summary.read += 1;
  summary.namesMoved += verdict.mentioned.length;
  for (const { why } of verdict.kept) summary.keptByReason[why] = (summary.keptByReason[why] ?? 0) + 1;
  summary.scenes.push({ scene: name, listed: participants, ...verdict, seconds });
  return `${name} — ${verdict.mentioned.length > 0 ? `named only: ${verdict.mentioned.join(', ')}` : 'no change'}`;
}

function closeRun({ runId, sent, read, failed, usage }: PresenceReadSummary, error?: string): void {
  // Compared with undefined, so that an error with an empty message still closes the run as
  // failed.
  const state = error === undefined ? 'done' : 'failed';
  // One scene counts as one chunk, and each chosen scene counts as submitted, even when the run
  // broke off early.
  setRunCounts(runId, { chunks: sent, chunksSubmitted: sent, chunksFailed: failed.length });
  addRunUsage(runId, usage);
  finishRun(runId, state, error);
  finishTask(
    runId,
    state,
    error,
    state === 'done' ? { count: read, noun: read === 1 ? 'scene' : 'scenes' } : undefined,
  );
}

const startLine = (summary: PresenceReadSummary): string =>
  `PRESENCE_READ start · ${summary.provider} ${summary.model} · ${summary.sent} to read of ${summary.scenesTotal} scenes (already read ${summary.skippedAlreadyRead}, the author's ${summary.skippedAuthor}, no names ${summary.skippedNoParticipants}, no span ${summary.skippedNoSpan})`;

const endLine = ({ read, failed, namesMoved, wallSeconds, usage }: PresenceReadSummary): string =>
  `PRESENCE_READ done · read ${read} · failed ${failed.length} · names moved ${namesMoved} · ${Math.round(wallSeconds)}s · tokens in ${usage.inputTokens} out ${usage.outputTokens}`;

/** Has a model say who is only named in each scene, and stores every scene as soon as its answer is in. */
export async function runPresenceRead(
  reader: ScenePresenceReader,
  options: PresenceReadOptions,
): Promise<PresenceReadSummary> {
  const { provider, model } = reader;
  const { seriesTitle, emit = console.log } = options;
  // The clock starts before the scenes are chosen, so the wall time includes that work.
  const [began, readKey] = [Date.now(), presenceReadKey(model)];
  // Comes before the task and the run are opened: an unknown scene name throws here and leaves
  // neither behind.
  const { scenes, counts } = chooseScenes(readKey, options);
  const title = `Presence read — ${counted(scenes.length, 'scene')}`;
  const { task, report } = startTask({ kind: 'presence', series: seriesTitle, title, cancellable: false });
  openRun({
    id: task.id,
    kind: 'presence',
    hand: 'ai',
    provider: provider === 'stub' ? '' : provider,
    logPath: task.logPath,
  });
  recordModelUsed(task.id, model);
  const summary: PresenceReadSummary = {
    runId: task.id,
    provider,
    model,
    readKey,
    ...counts,
    read: 0,
    failed: [],
    namesMoved: 0,
    keptByReason: {},
    usage: ZERO_USAGE,
    wallSeconds: 0,
    scenes: [],
  };
  emit(startLine(summary));
  let lastReport = Date.now();
  try {
    await reader.readAll(scenes, (scene, outcome) => {
      // The time since the previous outcome, not since this scene was sent. If a reader works on
      // several at once, it is the gap between two answers.
      const seconds = (Date.now() - lastReport) / 1000;
      lastReport = Date.now();
      const line = takeOutcome(summary, scene, outcome, seconds);
      const progress = { done: summary.read + summary.failed.length, total: summary.sent };
      emit(`  [${progress.done}/${progress.total}] ${line} · ${seconds.toFixed(1)}s`);
      report('presence', `${progress.done}/${progress.total}`, { progress });
    });
    // With a wrong key every scene fails on its own, and that would pass for a finished read.
    if (summary.read === 0 && summary.failed[0]) throw new Error(`No scene could be read: ${summary.failed[0].error}`);
  } catch (failure) {
    // Task and run are closed first, with what was counted so far, and the caller still gets the
    // error. A run in which some scenes failed and at least one was read does not come here for
    // that.
    closeRun(summary, messageOf(failure));
    throw failure;
  }
  // Also reached when no scene was chosen: without a failure there is nothing to throw, and the
  // run is done with a count of 0.
  closeRun(summary);
  summary.wallSeconds = (Date.now() - began) / 1000;
  emit(endLine(summary));
  return summary;
}
