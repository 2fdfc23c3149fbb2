/*
 * Drives promotion with candidates that carry nothing but a name, then with candidates that carry
 * a value, and judges the gate by the rows, facts and declines left behind. The drives run one
 * after another on one graph and one database, so later checks see earlier rows: the second pass
 * over an existing character needs the row made just before it. Source text is also scanned, to
 * show that the rule is called and that the summary reads the declines. The request count is read
 * last, so that it covers each drive.
 */
import type { PromotionSummary } from '../../../../shared/types/ingestion/promotion';
import { listFactsForSubject } from '../../../db/queries/facts/bibleFacts';
import { countRowsOf, listTexts } from '../../../db/queries/identity/tableRows';
import { listAllCandidates } from '../../../db/queries/ingestion/candidates';
import type { GraphClient } from '../../../services/graph/GraphClient';
import type { Recorder } from '../../kit/selfCheck';
import { findModule } from '../../kit/sourceText';
import { item } from '../kit';
import { countCreateSites, countInPromotion, drive, errorsOf, NAMED_KINDS, quietCheck, stated } from './subjectDrives';

const THIEF = 'Anselm Thorne';
const OWNER = 'Maubert';

const json = JSON.stringify;
/**
 * Reads the table afresh on each call, so an assertion sees the rows as they stand after the drive
 * just awaited.
 */
const characters = () => listTexts('character_profiles', 'name');
const declineOf = ({ declined }: PromotionSummary, name: string) => declined.find(({ label }) => label === name);
/**
 * The reason must match as well, so a decline made on other grounds does not count as this rule at
 * work.
 */
const isRefusedAsBare = (summary: PromotionSummary, name: string) =>
  declineOf(summary, name)?.reason === 'bare-existence';

async function checkRefused({ ok }: Recorder, graph: GraphClient): Promise<void> {
  const bare = await drive(graph, 'ai', 'the generation', [
    item('character', THIEF, {}),
    item('location', 'Castle', {}),
  ]);
  // A drive that failed would leave no row either, so 1a and 1b also demand that no errors were
  // reported.
  const [errors, locations] = [errorsOf(bare), listTexts('location_profiles', 'name')];
  ok(
    `1a a bare proposal must not create a character — found ${json(characters())}${errors}`,
    !characters().includes(THIEF) && !errors,
  );
  ok(
    `1b a bare proposal must not create a location — found ${json(locations)}${errors}`,
    !locations.includes('Castle') && !errors,
  );
  ok(
    `1c the refusal must be reported as a decline with its own reason — got ${json(bare.declined)}`,
    isRefusedAsBare(bare, THIEF),
  );
  // A missing decline becomes an empty detail and fails 6a. Without 6a, an empty detail would slip
  // through the wording test in 6b.
  const detail = declineOf(bare, THIEF)?.detail ?? '';
  ok('6a a decline must say what was missing, not merely that it happened', detail !== '');
  ok(
    `6b the detail must NOT say "never" — the same candidate under her own hand promotes — got "${detail}"`,
    !/\bnever\b/i.test(detail),
  );
  ok(
    '6c a refused candidate keeps promoted_at NULL, so it is still there to look at',
    listAllCandidates().some(({ title, promotedAt }) => title === THIEF && promotedAt === null),
  );

  // The value is stated, but as a list. This separates having some payload from having a value
  // that can become a fact.
  const listOnly = await drive(graph, 'ai', 'the generation again', [
    stated('character', 'Brannock', 'speechPatterns', ['clipped', 'precise']),
  ]);
  ok(
    '4a provenance on an ARRAY column yields no fact, so it must not create a row either',
    !characters().includes('Brannock'),
  );
  ok(
    `4b and it must be refused for the SAME reason — got ${json(listOnly.declined)}`,
    isRefusedAsBare(listOnly, 'Brannock'),
  );
}

async function checkAllowed({ ok }: Recorder, graph: GraphClient): Promise<void> {
  const checkable = await drive(graph, 'ai', 'a real one', [stated('character', OWNER, 'occupation', 'castle owner')]);
  const facts = listFactsForSubject('character', OWNER);
  ok(
    '3a a proposal carrying one fact-eligible scalar MUST still create its row — the rule is narrow on purpose',
    characters().includes(OWNER),
  );
  ok('3b and it must land at least one fact', facts.length > 0);
  // A test with every() passes on an empty list, so this one means something only because 3b has
  // required at least one fact.
  ok(
    `3c every fact from a proposal lands in_canon = 0 — got ${json(facts.map(({ field, inCanon }) => [field, inCanon]))}`,
    facts.every(({ inCanon }) => !inCanon),
  );
  ok('3d and it is not declined', !declineOf(checkable, OWNER));

  // The candidate is as bare as the refused one, but the drive above has already made the row, so
  // there is no creation left to guard.
  const known = await drive(graph, 'ai', 'a second pass', [item('character', OWNER, {})]);
  ok('5a the existing row survives a bare second pass', characters().includes(OWNER));
  ok(
    `5b an EXISTING subject must not be refused — the rule guards existence, not poverty — got ${json(known.declined)}`,
    !isRefusedAsBare(known, OWNER),
  );

  // Same shape as the refused character, an item with an empty payload. Only the hand changes,
  // from ai to author, so a different outcome must come from the hand.
  const hers = await drive(graph, 'author', 'her own notes', [item('character', 'Elise Varnay', {})]);
  ok(
    `2a ★★ the SAME bare candidate under hand=author MUST create the row — the discriminator is the disposition${errorsOf(hers)}`,
    characters().includes('Elise Varnay'),
  );
  ok(
    `2b and her own material is never refused by this rule — got ${json(hers.declined)}`,
    !declineOf(hers, 'Elise Varnay'),
  );
}

/** One function asks the rule for all kinds, so its reach is tried kind by kind and not counted in the source. */
async function checkReach({ ok }: Recorder, graph: GraphClient): Promise<string> {
  const createSites = countCreateSites();
  // A floor, not an exact count: it catches a pattern that has stopped matching while leaving room
  // for create calls to be added or removed.
  ok(`7a found only ${createSites} create call sites — the scan stopped matching`, createSites > 5);
  // Matches the call as text, with candidate as the first argument, so renaming that argument
  // fails the check even if behaviour is unchanged.
  ok(
    `7b promotion contains no call to mayCreateSubject — the rule is not wired (createBranches=${createSites})`,
    countInPromotion(/\bmayCreateSubject\(candidate,/g) > 0,
  );
  const all = await drive(
    graph,
    'ai',
    'one of each',
    NAMED_KINDS.map(({ kind }) => item(kind, `bare ${kind}`, {})),
  );
  // A kind counts only when it was declined for this reason and its own table has no such row. The
  // total is held against the number of named kinds; the create-site count appears only in the
  // message.
  const guarded = NAMED_KINDS.filter(
    ({ kind, table }) => isRefusedAsBare(all, `bare ${kind}`) && countRowsOf(table, { name: `bare ${kind}` }) === 0,
  ).length;
  ok(
    `7c the rule reaches only ${guarded} site(s) against ${createSites} create call sites — a hole no reader will find`,
    guarded === NAMED_KINDS.length,
  );
  return `${createSites} create sites, ${guarded} rule sites`;
}

function checkSummaryModule({ ok }: Recorder): void {
  const { text } = findModule('promoteSummary');
  const residue = text.indexOf('can never promote');
  ok(
    '9-pre the scan target must be the module that OWNS the promote summary sentence',
    text.includes('export function promoteSummarySentence'),
  );
  ok('9a the summary must read the promotion result’s declined list', /\bdeclined\b/.test(text));
  ok(
    '9b it must render the detail MAIN wrote, not a second copy of the wording (18-03, DERIVE NEVER RESTATE)',
    /\bdetail\b/.test(text),
  );
  // The phrase has to be found first. With an index of -1 the slice would start at the last
  // character and the test would pass on almost no text. When found at 1000, say, characters 1000
  // to 1399 are searched.
  ok(
    '9c a decline must not be reported under "can never promote" — the same candidate under her own hand is written',
    residue >= 0 && !text.slice(residue, residue + 400).includes('declined'),
  );
}

/** A name with nothing to check makes no record when an AI wrote it, and does when the author did. */
export const runExistenceGateSmoke = (): Promise<0 | 1> =>
  quietCheck(
    'EXISTENCE_GATE',
    (_, sites) => `EXISTENCE_GATE_OK 9 (${sites}; bare/array/scalar/enrich drives + the author counter-proof)`,
    async (recorder, graph, requests) => {
      await checkRefused(recorder, graph);
      await checkAllowed(recorder, graph);
      const sites = await checkReach(recorder, graph);
      checkSummaryModule(recorder);
      recorder.ok(`8 the gate must make no network call — made ${requests.length}`, requests.length === 0);
      return sites;
    },
  );
