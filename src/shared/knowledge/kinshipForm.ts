/*
 * Builds a kinship query from form drafts and words the audit and the paths that come back.
 * toQuery trims the text fields and turns empty ones into null or an empty list, so that a blank
 * form asks for anyone by any tie. The line functions then tell what was asked, how many routes
 * each step left, whom the routes reach and what was passed over. They keep no state, and a label
 * function passed in puts tie types into words.
 */
import { counted } from '../common/counted';
import { listTitles } from '../common/listWords';
import type {
  KinshipAudit,
  KinshipFilter,
  KinshipPath,
  KinshipQuerySpec,
  KinshipStep,
} from '../types/knowledge/kinshipQuery';

/** From the form of a kinship question to the query, and from its answer to words. */

/** A kind of tie as the form holds it; what is empty means "any". */
export interface TieDraft {
  type: string;
  category: string;
}

export interface StepDraft extends TieDraft {
  followImplied: boolean;
  gender: string;
  occupation: string;
}

/**
 * The tie fields here become startTie and the other three the start filter.
 */
export interface StartDraft extends TieDraft {
  gender: string;
  occupation: string;
  name: string;
}

/**
 * One shared object, so a form has to copy it before changing a field; blankDraft makes a new one
 * at each call instead.
 */
export const BLANK_START: StartDraft = { type: '', category: '', gender: '', occupation: '', name: '' };

export const blankDraft = (): StepDraft => ({
  type: '',
  category: '',
  followImplied: false,
  gender: '',
  occupation: '',
});

/**
 * Spreading an empty string adds no key, so blank fields leave no trace. An occupation of " smith
 * " becomes "smith", one of spaces alone counts as blank, and with no key left the answer is null
 * rather than an empty filter.
 */
function toFilter(gender: string, occupation: string, name: string): KinshipFilter | null {
  const filter: KinshipFilter = {
    ...(gender && { gender }),
    ...(occupation.trim() && { occupationContains: occupation.trim() }),
    ...(name.trim() && { nameContains: name.trim() }),
  };
  return Object.keys(filter).length > 0 ? filter : null;
}

/**
 * The form holds at most one type where the query takes a list. A step has no name field, hence
 * the empty last argument.
 */
const toStep = ({ type, category, followImplied, gender, occupation }: StepDraft): KinshipStep => ({
  types: type ? [type] : [],
  category: category || null,
  followImplied,
  where: toFilter(gender, occupation, ''),
});

export function toQuery(start: StartDraft, steps: readonly StepDraft[]): KinshipQuerySpec {
  const { type, category } = start;
  // Gender and occupation of the start go into its own filter, so the draft behind startTie leaves
  // them blank and they aren't asked of the other end of that tie.
  return {
    start: toFilter(start.gender, start.occupation, start.name),
    startTie: type || category ? toStep({ ...blankDraft(), type, category }) : null,
    steps: steps.map(toStep),
    maxPaths: 0,
  };
}

type LabelOf = (type: string) => string;

export function corpusLine({ charactersConsidered, tiesInCorpus }: KinshipAudit, start: KinshipFilter | null): string {
  // Unset conditions come out as undefined or an empty string and are filtered away, so " and "
  // joins only what was really asked.
  const conditions = [
    start?.gender && `gender ${start.gender}`,
    start?.occupationContains && `occupation contains “${start.occupationContains}”`,
    start?.nameContains && `name contains “${start.nameContains}”`,
  ].filter(Boolean);
  const corpus = `${charactersConsidered.toLocaleString()} characters · ${tiesInCorpus.toLocaleString()} ties in this corpus`;
  return conditions.length > 0 ? `${corpus} · asked for ${conditions.join(' and ')}` : corpus;
}

/** How many routes were left at the start and after each step. */
export function chainLines(funnel: readonly number[], steps: readonly KinshipStep[], labelOf: LabelOf) {
  // The first count belongs to the start, so afterStep[0] is step 1. An empty funnel reads as
  // nobody at the start.
  const [starts = 0, ...afterStep] = funnel;
  const start = `start — ${counted(starts, 'character')}${starts === 0 ? ' ← nobody matched the start filter' : ''}`;
  const lines = steps.map(({ types: [type], category }, at) => {
    // Undefined and 0 differ: with a funnel of 3, 5, 0 and three steps, step 1 has 5 routes, the
    // chain ends at step 2, and step 3 was not reached.
    const routes = afterStep[at];
    const outcome = routes === undefined ? 'not reached' : counted(routes, 'route');
    const tie = type ? labelOf(type) : (category ?? 'any tie');
    const endsHere = routes === 0;
    return { text: `step ${at + 1} ${tie} — ${outcome}${endsHere ? ' ← the chain ends here' : ''}`, endsHere };
  });
  return [{ text: start, endsHere: false }, ...lines];
}

export function matchesLine(matches: number, unresolvedCount: number): string {
  const line = `Matched character${matches === 1 ? '' : 's'} — click a name to see its route`;
  // The added words are only for a single match, where a longer list underneath could look like
  // further results held back.
  return matches === 1 && unresolvedCount > 0
    ? `${line} (the ${unresolvedCount.toLocaleString()} below are a different list — nothing was withheld)`
    : line;
}

/** Each word stands behind the one whom it describes, not before the one to whom the tie leads. */
export function routeLine({ hops, end }: KinshipPath): string {
  // A hop from Anna with the term "parent of" to an end of Ben reads "Anna (parent) → Ben". Where
  // the tie is stored under another type than it was read as, that type is added.
  const steps = hops.map(({ from, term, readType, storedType }) => {
    const storedNote = readType === storedType ? '' : `, stored ${storedType}`;
    return `${from} (${term.replace(/ of$/i, '')}${storedNote})`;
  });
  return [...steps, end].join(' → ');
}

/** Whoever asks for somebody's children looks for these names, not for the one that the query began with. */
export function endsLine(paths: readonly KinshipPath[]): string | null {
  // A path without hops ends where it began, so it leads to nobody and is left out. The set names
  // an end once, however many routes reach it.
  const ends = new Set(paths.flatMap(({ hops, end }) => (hops.length > 0 ? [end] : [])));
  return ends.size > 0 ? `leads to ${listTitles([...ends])}` : null;
}

export const unresolvedLine = ({ reason, step }: KinshipAudit['unresolved'][number]): string =>
  `${reason === 'gender-unknown' ? 'gender never stated' : 'occupation never stated'} · ${step === 0 ? 'at the start' : `at step ${step}`}`;

/** What the query passed over, although its answer is complete. */
export function skippedNotes({ cyclesBroken, danglingRefs, unregisteredTypes }: KinshipAudit, labelOf: LabelOf) {
  // A condition that fails leaves false in its place, which the filter drops; with nothing passed
  // over, the list is empty.
  return [
    cyclesBroken > 0 && `${cyclesBroken.toLocaleString()} route(s) looped back on themselves and were stopped.`,
    danglingRefs.length > 0 && `Ties naming characters the bible does not hold: ${danglingRefs.join(', ')}`,
    unregisteredTypes.length > 0 &&
      `Tie types in no vocabulary (followed anyway): ${unregisteredTypes.map(labelOf).join(', ')}`,
  ].filter((note) => note !== false);
}
