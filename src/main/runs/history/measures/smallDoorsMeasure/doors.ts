import type { MintedEntry, VariantKind } from '../../../../../shared/types/records/variants';
import { setFactRatified } from '../../../../db/queries/facts/bibleFacts';
import { getLexiconTerm } from '../../../../db/queries/records/lexicon';
import { mintOnTimeline } from '../../../../services/audits/convergenceMint';
import type { GraphClient } from '../../../../services/graph/GraphClient';
import { savedWrite } from '../../../../services/history/savedWrites';
import { setPlaceCanonWithBible } from '../../../../services/map/places/mapMadeLocations';
import { createPlaceAtPoint } from '../../../../services/map/places/placeAtPoint';
import { saveCanvasTie } from '../../../../services/records/characters/canvasTies';
import {
  clearPersonaRuling,
  linkPersonaPair,
  rulePersonaPair,
  unlinkPersonaPair,
} from '../../../../services/records/characters/characterVariants';
import { removeLexiconTerm, saveLexiconTerm } from '../../../../services/records/lexicon';
import { unlinkEntityVariantPair } from '../../../../services/records/variants/variantRecords';
import { selectRows } from '../../../kit/realSeries';
import { TIE_REF } from '../orphans';
import { countFactsOf, listNames } from '../recordTables';
import { busiestScene, undoAndRebuild } from '../timelineDoors';
import { TIE_DETAILS } from './census';
import { type DoorLog, NOT_RUN, type Subject } from './doorLog';

/** The small writes of the screens, each made as its channel makes it. Each works on what those before it left. */

const CANON_PLACE = 'Measure Canon 94-04';
const NEW_TERM = 'Measure Term 94';
const MARK = 'measure 94-04';

const subjects = (kind: string, ...refs: string[]): Subject[] => refs.map((ref) => ({ kind, ref }));

const factsOn = (records: Subject[]): number =>
  records.reduce((sum, { kind, ref }) => sum + countFactsOf(kind, ref), 0);

async function savedOnBoth(kind: VariantKind, a: string, b: string, change: () => void): Promise<string> {
  await savedWrite(kind, a, change, { alsoRefs: [b] });
  return 'ok';
}

async function unlinkVariants({ door }: DoorLog): Promise<void> {
  for (const kind of ['character', 'location', 'prop'] as const) {
    const label = `unlink on the reality axis (${kind})`;
    const [link] = selectRows<{ a: string; b: string }>(
      'SELECT ref_a AS a, ref_b AS b FROM entity_variants WHERE kind = ? ORDER BY rowid LIMIT 1',
      kind,
    );
    if (!link) {
      await door(label, `no ${kind} link`, [], () => NOT_RUN);
      continue;
    }
    const { a, b } = link;
    await door(label, `"${a}" ↔ "${b}"`, subjects(kind, a, b), () =>
      savedOnBoth(kind, a, b, () => unlinkEntityVariantPair(kind, a, b)),
    );
  }
}

async function changePersonas({ door, say }: DoorLog): Promise<void> {
  const firstTwo = selectRows<{ name: string }>('SELECT name FROM character_profiles ORDER BY name LIMIT 2');
  const [a, b] = firstTwo.map(({ name }) => name);
  if (a === undefined || b === undefined) return say('\n── personas: fewer than two characters, not run');
  const changes = {
    'writing:linkPersona': () => linkPersonaPair(a, b, 'human'),
    'writing:unlinkPersona': () => unlinkPersonaPair(a, b),
    'writing:rulePersona (different)': () => rulePersonaPair(a, b, 'different', 'measure', 'human'),
    'writing:clearPersonaRuling': () => clearPersonaRuling(a, b),
    'writing:unlinkPersona (not linked)': () => unlinkPersonaPair(a, b),
  };
  for (const [label, change] of Object.entries(changes)) {
    await door(label, `"${a}" + "${b}"`, subjects('character', a, b), () => savedOnBoth('character', a, b, change));
  }
}

function ratifyFact({ door }: DoorLog): Promise<void> {
  const label = 'bible:ratifyFact';
  const [fact] = selectRows<Subject & { id: string; field: string }>(
    'SELECT id, subject_kind AS kind, subject_ref AS ref, field FROM bible_facts WHERE ratified = 0 ORDER BY rowid LIMIT 1',
  );
  if (!fact) return door(label, 'no unratified fact', [], () => NOT_RUN);
  const { id, kind, ref, field } = fact;
  return door(label, `${kind} "${ref}" · ${field}`, subjects(kind, ref), () => {
    const ratified = setFactRatified(id, true, 'human');
    const aboutWho = Object.keys(ratified ?? {}).filter((name) => /ratif|by/i.test(name));
    return `ratified=${ratified?.ratified} · updatedAt=${ratified?.updatedAt} · the row says who: ${JSON.stringify(aboutWho)}`;
  });
}

async function removeAndAddTie({ door, say }: DoorLog, graph: GraphClient): Promise<void> {
  const [tie] = selectRows<{ from: string; to: string; type: string; ref: string }>(
    `SELECT from_ref AS "from", to_ref AS "to", rel_type AS type, ${TIE_REF} AS ref FROM character_relationships
     ORDER BY ${TIE_REF} IN (SELECT subject_ref FROM bible_facts WHERE subject_kind = 'relationship') DESC, rowid LIMIT 1`,
  );
  if (!tie) return say('\n── ties: none on this copy, not run');
  const { from, to, type, ref } = tie;
  const facts = () => countFactsOf('relationship', ref);
  const details = () =>
    JSON.stringify(
      selectRows(`SELECT ${TIE_DETAILS.join()} FROM character_relationships WHERE ${TIE_REF} = ?`, ref)[0],
    );
  const [input, ends] = [`"${from}" → "${to}" (${type})`, subjects('character', from, to)];
  say(`\n   (the tie's facts before: ${facts()}; its details: ${details()})`);
  await door('tie remove (saveCanvasTie remove)', input, ends, async () => {
    await saveCanvasTie(graph, 'remove', from, to, type);
    return `ok · the tie's facts now ${facts()}`;
  });
  await door('tie add back (saveCanvasTie add, no props: as both screens send)', input, ends, async () => {
    await saveCanvasTie(graph, 'add', from, to, type);
    return `ok · the tie's facts now ${facts()} · its details now ${details()}`;
  });
}

async function mintAndUndo({ door, say }: DoorLog, graph: GraphClient): Promise<void> {
  const scene = busiestScene();
  const made: { mintId: string | null; minted: MintedEntry[] } = { mintId: null, minted: [] };
  await door('mint:convergence', scene ? `"${scene.title}"` : 'no scene', [], async () => {
    if (!scene) return NOT_RUN;
    Object.assign(made, await mintOnTimeline(graph, scene.id, {}));
    return `minted ${made.minted.length}`;
  });
  const { mintId, minted } = made;
  say(`   (facts on the minted records: ${factsOn(minted)})`);
  await door('mint:undo', `mint ${mintId}`, minted, async () => {
    if (mintId === null) return NOT_RUN;
    const { rowsRemoved, factsRemoved } = await undoAndRebuild(graph, mintId);
    return `rows removed ${rowsRemoved} · facts removed ${factsRemoved} · facts left on those names ${factsOn(minted)}`;
  });
}

async function makePlaceCanon({ door }: DoorLog, graph: GraphClient): Promise<void> {
  const created = await createPlaceAtPoint(graph, { name: CANON_PLACE, lat: 11, lon: 11 }).catch(() => null);
  const bibleRow = () =>
    JSON.stringify(selectRows('SELECT in_canon, canon_set_by FROM location_profiles WHERE name = ?', CANON_PLACE)[0]);
  const label = 'map:setCanon (map-made, provisional → canon)';
  await door(label, `"${CANON_PLACE}"`, subjects('location', CANON_PLACE), async () => {
    if (!created?.ok || !created.placeId) return `${NOT_RUN}: ${created?.reason ?? 'create failed'}`;
    const before = bibleRow();
    await setPlaceCanonWithBible(created.placeId, true);
    return `bible row ${before} → ${bibleRow()}`;
  });
}

async function saveAndDeleteTerm({ door }: DoorLog): Promise<void> {
  const [term = NEW_TERM] = listNames('lexicon');
  const ends = subjects('lexicon', term);
  await door('lexicon:save', `"${term}"`, ends, async () => {
    await saveLexiconTerm(term, getLexiconTerm(term) ? { usage: MARK } : { definition: MARK });
    return 'ok';
  });
  await door('lexicon:delete', `"${term}"`, ends, async () => {
    await removeLexiconTerm(term);
    return `ok · facts left on it ${factsOn(ends)}`;
  });
}

export async function driveDoors(log: DoorLog, graph: GraphClient): Promise<void> {
  await unlinkVariants(log);
  await changePersonas(log);
  await ratifyFact(log);
  await removeAndAddTie(log, graph);
  await mintAndUndo(log, graph);
  await makePlaceCanon(log, graph);
  await saveAndDeleteTerm(log);
}
