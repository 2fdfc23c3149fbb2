/** A name with a note in parentheses behind it, as a reading leaves them: "Harbour (location unspecified)". */
export interface DecoratedName {
  raw: string;
  base: string;
  note: string;
  /** A hedge doubts the place, a kind says what it is, a qualifier tells it from its namesakes. */
  klass: 'hedge' | 'kind' | 'qualifier' | null;
  /** The name means the same without its note. */
  baseIsUsable: boolean;
}

const HEDGES = new Set([
  'location unspecified',
  'location unknown',
  'unspecified',
  'unnamed',
  'implied',
  'a known place',
  'specific location unknown',
  'location not further specified within the scene',
  'not explicitly stated but implied',
  'inferred from the description',
]);

const HEDGE_PREFIXES = [
  'inferred from',
  'not explicitly stated',
  'implied by',
  'likely ',
  'possibly ',
  'specific location',
  'location not further specified',
];

const KINDS = new Set([
  'ship',
  'steamship',
  'boat',
  'vessel',
  'transatlantic',
  'transatlantic vessel',
  'large room',
  'salon',
  'copy',
]);

function classOf(note: string): DecoratedName['klass'] {
  if (HEDGES.has(note) || HEDGE_PREFIXES.some((prefix) => note.startsWith(prefix))) return 'hedge';
  return KINDS.has(note) ? 'kind' : 'qualifier';
}

export function parseDecoratedName(name: string | null | undefined): DecoratedName {
  const raw = name ?? '';
  const whole = raw.trim();
  const decoration = /\(([^()]*)\)$/.exec(whole);
  if (!decoration?.index) return { raw, base: whole, note: '', klass: null, baseIsUsable: false };
  const note = (decoration[1] ?? '').trim();
  const klass = classOf(note.toLowerCase());
  return { raw, base: whole.slice(0, decoration.index).trim(), note, klass, baseIsUsable: klass === 'hedge' };
}

/** The words to look a place up by. */
export function resolvableName(name: string | null | undefined): string {
  const { raw, base, baseIsUsable } = parseDecoratedName(name);
  return baseIsUsable ? base : raw.trim();
}
