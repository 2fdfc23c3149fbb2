/*
 * Takes a profile from having no series to having one open series, and checks at each stage what
 * the first-run status, the stored keys and the search index report. The stages share the registry
 * and the open database and depend on their order: the empty profile is examined first, then a
 * probe series is created and opened, and the AI and search checks run with it open. Reads that
 * may throw are wrapped so that they yield undefined, which the conditions count as a failure.
 * Nothing is examined unless the user data folder is the declared throwaway.
 */
import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync } from 'node:fs';
import { resolve } from 'node:path';
import { eq } from 'drizzle-orm';
import { messageOf } from '../../../shared/common/unknownValues';
import {
  getDatabase,
  getRawDatabase,
  isDatabaseInitialized,
  LOCATION_SEARCH_TRIGGERS,
  schema,
  switchDatabase,
} from '../../db/database';
import { insertDocumentIfNew } from '../../db/queries/facts/documents';
import { finishRun, openRun } from '../../db/queries/ingestion/ingestionRuns';
import { createSeries, listSeries, setActiveSeries } from '../../db/queries/series/series';
import { registryPathIn } from '../../db/registry';
import { getKeyStatus } from '../../services/ai/apiKey';
import { getInstallation } from '../../services/app/installation';
import { readFirstRunStatus } from '../../services/series/firstRunStatus';
import { seriesPaths } from '../../services/series/seriesFolders';
import type { Closing } from '../kit/closings';
import { establishGateModelTiers, withNeutralProviderEnv, withVariables } from '../kit/gateEnvNeutral';
import { NOTHING_FORCED } from '../kit/providerState';
import { type Recorder, selfCheck } from '../kit/selfCheck';
import { findModule } from '../kit/sourceText';

/** What a new installation starts into. The run writes into its user data, so that has to be a throwaway folder. */

const { mapPlaces, placeRelations } = schema;

/** In pieces, or a scanner would take it for a real key. */
const FIXTURE_KEY = ['sk', 'ant', 'first-run-fixture-000000000000'].join('-');

/** A step that throws fails its own check, and the others still run. */
function attempt<T>(whenThrown: string, step: () => T): T | undefined {
  // The step has to be synchronous, since nothing is awaited here. Callers compare the result with
  // an exact value through `?.`, so the undefined of a failed step never passes for a good answer.
  try {
    return step();
  } catch (failure) {
    console.log(`    ℹ ${whenThrown} — ${messageOf(failure)}`);
    return undefined;
  }
}

const readStatus = () => attempt('readFirstRunStatus threw', readFirstRunStatus);

/**
 * Has to run before any series exists: its zeros and its closed database are the starting point
 * from which checkFirstSeries expects movement.
 */
function checkEmptyProfile({ ok }: Recorder, userData: string): void {
  const registry = registryPathIn(userData);
  const { length: count } = listSeries();
  ok(
    `2. the registry was created in the empty profile and holds 0 series — ${count} found`,
    existsSync(registry) && count === 0,
    existsSync(registry) ? `${count} series` : `no registry at ${registry}`,
  );
  ok(
    '3. ★ NO series database is open (index opens one only `if (activeSeriesId)`)',
    !isDatabaseInitialized(),
    'a database was open on a profile with no series — the boot path opened something it should not have',
  );
  // A failed read gives undefined, which is not null, so the first comparison already ends the
  // condition and the later `status.` accesses are not reached.
  const status = readStatus();
  ok(
    '4. ★ readFirstRunStatus() answers on an empty profile instead of throwing',
    status?.activeSeriesName === null &&
      [status.seriesCount, status.ingestedDocuments, status.promotedFacts].every((figure) => figure === 0) &&
      !(status.keys.anthropic || status.keys.google || status.ollamaChosen),
    status ? `got ${JSON.stringify(status)}` : 'threw',
  );
  ok(
    '5. both providers report "no stored key" on a profile with no app_credentials rows',
    (['anthropic', 'google'] as const).every((provider) => {
      // Each provider is attempted separately. Comparing the provider in the answer also catches a
      // status that belongs to the other one.
      const key = attempt('getKeyStatus threw', () => getKeyStatus(provider));
      return key?.provider === provider && !key.hasStoredKey;
    }),
  );
}

/**
 * Builds the opposite of the empty profile. The series is registered and its database opened
 * before the documents and the run are written.
 */
function openProbeSeries(userData: string): void {
  const id = randomUUID();
  const { dbPath, screenwritersDir } = seriesPaths(userData, 'first-run-probe');
  mkdirSync(screenwritersDir, { recursive: true });
  createSeries(id, { name: 'First Run Probe' }, 'first-run-probe', dbPath, screenwritersDir);
  switchDatabase(dbPath);
  setActiveSeries(id);
  // Both titles are plain ASCII, so their length serves as byte size and as code point count. The
  // hash is merely a distinct text, made unique by the series id.
  const [read] = ['probe.txt', 'never read.txt'].map((title) => {
    const size = { byteSize: title.length, codepointLength: title.length };
    return insertDocumentIfNew({ title, content: title, ...size, contentHash: `${title} ${id}`, kind: 'file' });
  });
  // Only the first document gets a finished run. With two documents stored, an ingestedDocuments
  // of 1 shows that the figure counts those that were read and not those that exist.
  finishRun(openRun({ id: randomUUID(), kind: 'ingest', documentId: read?.id }), 'done');
}

function checkFirstSeries({ ok }: Recorder, userData: string): void {
  // Building and reading share one attempt, so a failure in either leaves status undefined; checks
  // 6 to 8 then fail and the first two labels show "?".
  const status = attempt('the opposite case could not be built', () => {
    openProbeSeries(userData);
    return readFirstRunStatus();
  });
  ok(
    `6. ★ the registry half MOVES — seriesCount 0 → ${status?.seriesCount ?? '?'}`,
    status?.seriesCount === 1,
    'the same read returned 0 after a series was created — it is not reading anything',
  );
  ok(
    `7. ★ the per-series half MOVES — ingestedDocuments 0 → ${status?.ingestedDocuments ?? '?'}`,
    status?.ingestedDocuments === 1,
    'the document count did not change after a document was read — it is hardcoded, or guarded shut',
  );
  const name = status?.activeSeriesName ?? null;
  ok(`8. the open series is named — ${JSON.stringify(name)}`, name === 'First Run Probe');
  // Together with check 3 this shows isDatabaseInitialized giving both answers in a single run.
  ok('9. ★ a series database IS open once one exists (assertion 3 was not a constant)', isDatabaseInitialized());
}

async function checkAiStep({ ok }: Recorder): Promise<void> {
  // The key exists only in the environment set up for this read. Check 4 saw the same flag false
  // without it.
  const keyed = await withNeutralProviderEnv([{ provider: 'anthropic', key: FIXTURE_KEY }], readStatus);
  ok(
    '10. ★ a key in the ENVIRONMENT counts as available (Settings and the first-run path agree)',
    keyed?.keys.anthropic === true,
    'an env key left the step unticked while Settings would report it In Use — the two surfaces disagree',
  );
  // Replaces the model tiers until restore is called. readStatus catches its own failures, so the
  // restore is reached even when the read throws.
  const restore = establishGateModelTiers('ollama', 'gate-o-triage,gate-o-extract,gate-o-escalate');
  const local = readStatus();
  restore();
  // The panel is checked as source text, not rendered. The second pattern may not cross a
  // semicolon, so ollamaChosen has to occur in the very statement that assigns hasAi.
  const panel = findModule('FirstRunPath').text;
  ok(
    "10b. ★ Ollama models chosen and no key ⇒ connected; the panel's AI step is done on a key OR Ollama",
    local?.ollamaChosen === true &&
      !(local.keys.anthropic || local.keys.google) &&
      /\bdone: hasAi\b/.test(panel) &&
      /\bhasAi =[^;]*\bollamaChosen\b/.test(panel),
    'an Ollama-only author would still be told to add an AI key',
  );
}

/**
 * The random suffix makes the name unique, so it can serve as the key for finding, renaming and
 * deleting exactly this place.
 */
function addPlace(prefix: string, description = ''): string {
  const name = `${prefix}${randomUUID()}`;
  getDatabase().insert(mapPlaces).values({ name, description, placeKind: 'landmark', positionSource: 'manual' }).run();
  return name;
}

const removePlace = (name: string) => getDatabase().delete(mapPlaces).where(eq(mapPlaces.name, name)).run();

/** The bodies of the rows that the search index has for a place. */
const indexed = (name: string) =>
  getRawDatabase()
    .prepare("SELECT body FROM search_index WHERE entity_type = 'location' AND entity_key = ?")
    .pluck()
    .all(name) as string[];

/**
 * Looks for the word in the body indexed under `name`; the key of the row itself does not count.
 */
const isFoundBy = (name: string, word: string): boolean => indexed(name).some((body) => body.includes(word));

/**
 * Writes to the place table only and reads the index only, so whatever arrives there was put there
 * by the database. Exactly one row is required, so a doubled entry fails as well.
 */
function placeRoundTrip(): boolean {
  const name = addPlace('__first_run_trigger_probe_', 'first-run trigger probe');
  const arrived = indexed(name).length === 1;
  removePlace(name);
  return arrived && indexed(name).length === 0;
}

function relationRoundTrip(): { related: boolean; renamed: boolean } {
  // Neither place has a description, so the other's random name can enter a body only through the
  // relation.
  const [parent, child] = [addPlace('__fr_parent_'), addPlace('__fr_child_')];
  const apartAtFirst = !isFoundBy(child, parent);
  getDatabase().insert(placeRelations).values({ fromRef: child, toRef: parent, relationKind: 'within' }).run();
  // The name has to appear on both sides although the relation is stored once, from child to
  // parent. The relation kind must stay out of the child's body.
  const joined = isFoundBy(child, parent) && isFoundBy(parent, child) && !isFoundBy(child, 'within');
  getDatabase().delete(placeRelations).where(eq(placeRelations.fromRef, child)).run();
  // Removing the relation has to take the name out again but leave the child's own row in place.
  const apartAgain = !isFoundBy(child, parent) && indexed(child).length === 1;

  // The relation is already gone, so this step tests the rename of a place by itself. From here on
  // the parent is known only by its new name, which is why the cleanup uses that one.
  const name = `__fr_renamed_${randomUUID()}`;
  getDatabase().update(mapPlaces).set({ name }).where(eq(mapPlaces.name, parent)).run();
  const renamed = indexed(parent).length === 0 && indexed(name).length === 1;
  for (const place of [child, name]) removePlace(place);
  return { related: apartAtFirst && joined && apartAgain, renamed };
}

function checkSearchTriggers({ ok }: Recorder): void {
  const triggers = attempt('sqlite_master could not be read', () =>
    getRawDatabase().prepare("SELECT name FROM sqlite_master WHERE type = 'trigger'").pluck().all(),
  );
  const declared = LOCATION_SEARCH_TRIGGERS.map(({ name }) => name);
  // If the triggers could not be read, all declared names count as absent and the check fails with
  // its own message.
  const absent = declared.filter((name) => !triggers?.includes(name));
  ok(
    `11. ★★ every declared search trigger EXISTS in a FRESH database — ${declared.length} declared, ${declared.length - absent.length} found`,
    absent.length === 0,
    triggers
      ? `absent from sqlite_master on a fresh DB: ${absent.join(', ')} — boot created them in the wrong order, or not at all`
      : 'sqlite_master was unreadable, so this assertion proved nothing',
  );
  ok(
    '12. ★★ a place written to a FRESH database reaches the index, and leaves it when deleted',
    attempt('the trigger round-trip threw', placeRoundTrip) === true,
    'the triggers exist but do not keep the index in step — an existing trigger that throws looks identical to a correct one until it is called',
  );
  const trip = attempt('the relation round-trip threw', relationRoundTrip);
  ok(
    '13. ★★ a RELATION puts the other place’s NAME into a hollow place’s body — both ways, and takes it back out',
    trip?.related === true,
    'the edge tables are declared in the body but contribute nothing — an empty sub-select and a correct one are indistinguishable inside COALESCE',
  );
  ok(
    '14. ★ renaming a place moves its index row — the old key is gone and the new key is present',
    trip?.renamed === true,
    'a rename left an orphan row under the old name, or failed to write the new one — an UPDATE trigger that reaches only one side',
  );
}

/**
 * Without a summary, a failure line lists only what precedes the first full stop of each label:
 * "10b. ★ Ollama…" becomes "10b".
 */
const closing: Partial<Closing> = {
  passed: ({ name, count }) => `\n${name}_OK ${count}`,
  failed: ({ name, failed, count, labels, summary }) =>
    `\n${name}_FAIL ${failed}/${count} — ${summary || labels.map((label) => label.split('.')[0]).join(' | ')}`,
};

export function runFirstRunSmoke(): Promise<number> {
  const banner = 'FIRST_RUN gate — the state a brand-new install boots into (never executed before 28-06)';
  return selfCheck({ name: 'FIRST_RUN', banner, closing }, (recorder) => {
    const userData = getInstallation().userDataFolder;
    const throwaway = process.env.KELMO_FIRST_RUN_PROFILE ?? '';
    // An unset variable is refused explicitly, because resolve('') gives the working directory,
    // which could happen to be the user data folder. Both paths are made absolute and lower-cased,
    // so another spelling of the same folder still matches.
    if (throwaway === '' || resolve(throwaway).toLowerCase() !== resolve(userData).toLowerCase()) {
      recorder.ok(
        `1. REFUSED — userData is ${JSON.stringify(userData)}, not the throwaway ${JSON.stringify(throwaway)}. This gate never runs against a live profile.`,
        false,
      );
      return 'refused to run outside a throwaway profile';
    }
    recorder.ok(`1. ★ running inside the throwaway profile — ${userData}`, true);
    // The provider environment starts without keys, otherwise a key on the developer's machine
    // would upset the empty status expected in check 4.
    return withNeutralProviderEnv([], () =>
      withVariables(NOTHING_FORCED, async () => {
        checkEmptyProfile(recorder, userData);
        checkFirstSeries(recorder, userData);
        await checkAiStep(recorder);
        checkSearchTriggers(recorder);
      }),
    );
  });
}
