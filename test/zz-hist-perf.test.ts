/*
 * Fills an in-memory database with characters, skills and relationships, then prints how long
 * reading, copying, sorting and comparing them takes. Nothing is asserted, so the test fails only
 * if a step throws or the time limit runs out. The figures are meant to be read side by side:
 * several steps do the same work in different ways.
 */
import { test } from 'vitest';
import { initDatabase, getRawDatabase, closeDatabase } from '../src/main/db/database';
import { upsertCharacterProfile, updateCharacterProfile } from '../src/main/db/queries/characterProfiles';
import { upsertCharacterRelationship } from '../src/main/db/queries/characterRelationships';
import { upsertCharacterSkill } from '../src/main/db/queries/characterSkills';
import { CHARACTER_FIELDS } from '../src/shared/bibleFields';
import { listSavedRecords, savedRowOf } from '../src/main/db/queries/savedForms';
import { notedWrite, NOTED_KINDS, promotedWrite } from '../src/main/services/history/notedWrites';
import { savedWrite } from '../src/main/services/history/savedWrites';
/**
 * Awaits the result, so that an asynchronous step is measured to its end. The result itself is
 * dropped.
 */
const time = async (l: string, f: () => unknown) => { const t = performance.now(); const r = await f(); console.log(l, (performance.now() - t).toFixed(1)); };
test('perf', async () => {
  initDatabase(':memory:');
  const raw = getRawDatabase();
  // One transaction around all the writes spares a commit for each of them.
  raw.transaction(() => {
    // `name` gets filler here like the other fields; the loop below overrides it, which works
    // because it stands after the spread.
    const f = Object.fromEntries(CHARACTER_FIELDS.map((x) => [x.field, x.kind === 'array' ? ['one', 'two'] : `some text of ${x.field} that runs on for a while`]));
    for (let i = 0; i < 2000; i++) { upsertCharacterProfile({ ...f, name: `C${i}` }); upsertCharacterSkill(`C${i}`, 'Sail', 'x'); }
    // The triples repeat every 2000 steps: i = 3, 2003 and 4003 all ask for C3 KNOWS C22.
    for (let i = 0; i < 5000; i++) upsertCharacterRelationship(`C${i % 2000}`, `C${(i * 7 + 1) % 2000}`, i % 2 ? 'KNOWS' : 'LOVES', { history: 'long ago' });
  })();
  const { getDatabase, schema } = await import('../src/main/db/database');
  const { listAllDurableRelationships } = await import('../src/main/db/queries/characterRelationships');
  const { differingFields } = await import('../src/main/services/history/recordSave');
  // The first round also pays for warming up, so the later ones are the better guide.
  for (let k = 0; k < 3; k++) {
    await time('drizzle rows', () => getDatabase().select().from(schema.characterProfiles).all());
    await time('raw rows', () => raw.prepare('select * from character_profiles').all());
    // `raw()` yields arrays of column values instead of objects, so the gap to the line above is
    // the price of building the objects.
    await time('raw raw rows', () => raw.prepare('select * from character_profiles').raw().all());
    await time('ties', () => listAllDurableRelationships());
    await time('list', () => listSavedRecords(NOTED_KINDS));
    const { listCharacterSkills } = await import('../src/main/db/queries/characterSkills');
    const { listVariantLinks } = await import('../src/main/db/queries/entityVariants');
    await time('skills', () => listCharacterSkills());
    await time('links', () => listVariantLinks('character'));
    const rows = getDatabase().select().from(schema.characterProfiles).all();
    await time('spread', () => rows.map((r) => ({ ...r, a: 1, b: 2, c: 3, d: 4, e: 5, f: 6 })));
    // This writes into `rows` itself, so it has to come after the spread, which copies them and
    // leaves them as they were.
    await time('assign', () => rows.map((r) => Object.assign(r, { a: 1, b: 2, c: 3, d: 4, e: 5, f: 6 })));
    const ties = listAllDurableRelationships();
    const { inNameOrder } = await import('../src/shared/collator');
    // Sorts 2000 groups of up to five. The start wraps at 5000, so i = 5005 takes entries 5 to 9
    // again; past the end of the list a slice is just empty.
    await time('sort ties', () => { for (let i = 0; i < 10000; i += 5) ties.slice(i % 5000, i % 5000 + 5).toSorted((x, y) => inNameOrder(`${x.from}|${x.to}|${x.type}`, `${y.from}|${y.to}|${y.type}`)); });
    const a = listSavedRecords(NOTED_KINDS), b = listSavedRecords(NOTED_KINDS);
    // Serialises only values that aren't identical, because two equal arrays from separate reads
    // still differ under `!==`. The next variant leaves that step out and so counts such arrays as
    // different.
    await time('cmp2', () => { let n = 0; for (const [id, r] of a) { const o = b.get(id)!.form; for (const f in r.form) { const x = r.form[f], y = o[f]; if (x !== y && JSON.stringify(x) !== JSON.stringify(y)) n++; } } return n; });
    await time('cmp3', () => { let n = 0; for (const [id, r] of a) { const o = b.get(id)!.form; for (const f of Object.keys(r.form)) { const x = r.form[f], y = o[f]; if (x !== y) n++; } } return n; });
    // The callback writes nothing, so the figure is the cost of `notedWrite` alone.
    await time('noted', () => notedWrite('x', () => 1));
    await time('compare', () => { for (const [id, r] of a) differingFields(r.form, b.get(id)!.form); });
  }
  closeDatabase();
}, 100000);
