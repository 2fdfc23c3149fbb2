/*
 * Provides the speed tests with a large made-up database and a stopwatch. Seeding writes
 * characters, relationships and places, and gives each of them one fact per field with its
 * evidence, all in one transaction.
 */
import { getDatabase, getRawDatabase, initDatabase, schema } from '../src/main/db/database';
import { randomUUID } from 'node:crypto';
import { CHARACTER_FIELDS, LOCATION_FIELDS, factFields } from '../src/shared/bibleFields';
export function seed(path = ':memory:') {
  initDatabase(path);
  const db = getRawDatabase();
  const f = db.prepare('INSERT INTO bible_facts(id,subject_kind,subject_ref,field,asserted_value,origin,reasoning,ratified) VALUES(?,?,?,?,?,?,?,?)');
  const e = db.prepare('INSERT INTO bible_fact_evidence(id,fact_id,document_id,chunk_id,quote,char_start,char_end,locator) VALUES(?,?,?,?,?,?,?,?)');
  db.transaction(() => {
    let n = 0;
    const put = (kind: string, ref: string, field: string) => {
      // The counter `n` decides the mix: every third fact is inferred, every tenth ratified, and
      // odd ones get two pieces of evidence. So fact 0 is inferred and ratified with one piece,
      // fact 1 revealed with two.
      const id = randomUUID(); const inferred = n % 3 === 0;
      f.run(id, kind, ref, field, 'a value of some forty characters or so ' + n, inferred ? 'inferred' : 'revealed', inferred ? 'because the text shows it in many ways over several scenes' : '', n % 10 === 0 ? 1 : 0);
      for (let k = 0; k < 1 + (n % 2); k++) e.run(randomUUID(), id, 'doc-1', 'chunk-' + (n % 500), inferred ? '' : 'a quote that runs to about a hundred characters, since that is what the manuscript usually says of it ' , 5, 90, inferred ? 'context' : 'exact');
      n++;
    };
    const p = db.prepare('INSERT INTO character_profiles(name) VALUES(?)'), l = db.prepare('INSERT INTO location_profiles(name) VALUES(?)');
    for (let c = 0; c < 2000; c++) { p.run(`Person Number ${c}`); for (const x of factFields(CHARACTER_FIELDS)) put('character', `Person Number ${c}`, x); }
    // Without that table in the schema the rows are skipped, but the relationship facts are still
    // written.
    const r = (schema as any).characterRelationships ? db.prepare('INSERT INTO character_relationships(from_ref,to_ref,rel_type) VALUES(?,?,?)') : null;
    // The pairs repeat, as t = 1 and t = 2001 both join Person 1 to Person 7; the number in the
    // type keeps each reference unique.
    for (let t = 0; t < 5000; t++) { const a = `Person Number ${t % 2000}`, b = `Person Number ${(t * 7) % 2000}`; r?.run(a, b, `TYPE_${t}`); for (const x of ['relation', 'since', 'history', 'dynamic', 'speaksToThem', 'reason']) put('relationship', `${a}|${b}|TYPE_${t}`, x); }
    for (let c = 0; c < 1800; c++) { l.run(`Place ${c}`); for (const x of factFields(LOCATION_FIELDS)) put('location', `Place ${c}`, x); }
  })();
}
/**
 * Calls `f` five times, so it must bear repeating. The first call is a warm-up, the best of the
 * other four is printed, and the last result is returned.
 */
export function time<T>(name: string, f: () => T): T { f(); let best = 1e9, r!: T; for (let i = 0; i < 4; i++) { const t = performance.now(); r = f(); best = Math.min(best, performance.now() - t); } console.log(name, best.toFixed(1), 'ms'); return r; }
