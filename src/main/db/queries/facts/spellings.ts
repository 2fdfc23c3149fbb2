import { recordForm, spellingForm } from '../../../../shared/identity/names';
import type { BibleSubjectKind } from '../../../../shared/types/facts/bible';
import { getRawDatabase, type RawDatabase } from '../../database';
import { perConnection } from '../../perConnection';

/** Finds names that are written alike. A reading asks for thousands, so each is read once and kept by its form. */

type SpellingsOf = (name: string) => readonly string[];

interface Place {
  place: number;
  name: string;
}

function spellingsIn(table: string, column = 'name', formOf = spellingForm) {
  // An arc is renamed in its place. Every other name comes in at the end of its table.
  const growsAtEnd = table !== 'story_arcs';
  const ofSeries = perConnection((raw: RawDatabase): SpellingsOf => {
    const readFrom = raw.prepare(
      `SELECT rowid AS place, ${column} AS name FROM ${table} WHERE rowid >= ? ORDER BY rowid`,
    );
    const namesByForm = new Map<string, string[]>();
    let lastRow: Place | undefined;
    return (name) => {
      let rows = readFrom.all(lastRow?.place ?? 0) as Place[];
      if (lastRow && growsAtEnd && rows[0]?.name === lastRow.name) rows.shift();
      else {
        namesByForm.clear();
        if (lastRow) rows = readFrom.all(0) as Place[];
      }
      for (const row of rows) {
        const form = formOf(row.name);
        const names = namesByForm.get(form) ?? [];
        if (!names.includes(row.name)) namesByForm.set(form, [...names, row.name]);
        lastRow = row;
      }
      return namesByForm.get(formOf(name)) ?? [];
    };
  });
  return (name: string) => ofSeries(getRawDatabase())(name);
}

const formOf =
  (kind: BibleSubjectKind) =>
  (name: string): string =>
    recordForm(kind, name);

const IN_BIBLE: { [Kind in BibleSubjectKind]?: SpellingsOf } = {
  character: spellingsIn('character_profiles', 'name', formOf('character')),
  location: spellingsIn('location_profiles', 'name', formOf('location')),
  prop: spellingsIn('prop_profiles', 'name', formOf('prop')),
  secret: spellingsIn('secret_profiles'),
  scene: spellingsIn('scene_profiles'),
  story_arc: spellingsIn('story_arcs'),
  lexicon: spellingsIn('lexicon_terms'),
  role: spellingsIn('roles'),
  reference: spellingsIn('reference_notes'),
  setup_payoff: spellingsIn('setup_payoffs', 'setup'),
};

/** The names of records that are written like this one. A record may be gone since. */
export const listSpellings = (kind: BibleSubjectKind, name: string): readonly string[] => IN_BIBLE[kind]?.(name) ?? [];

// Where the kind is open, the strictest form counts.
/** The names written like this one on which she has decided, of any kind. */
export const listDecidedSpellings = spellingsIn('identity_merges', 'losing_ref', formOf('character'));

/** The titles written like this one under which a reading has found something, of any type. */
export const listTitleSpellings = spellingsIn('ingestion_candidates', 'title', formOf('character'));
