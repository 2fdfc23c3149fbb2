import { capitalise } from '../../common/capitalise';
import { norm } from './presenceLadder';

/**
 * Reads the names of ships, trains and sledges out of a scene's words and out of prose. The first hit of a list wins. The
 * words around a name are English, and the name itself may be in any script.
 */

// biome-ignore format: a word list
export const VESSEL_TYPE = ['steamship', 'steamer', 'ship', 'vessel', 'boat', 'packet', 'schooner', 'sloop', 'yacht', 'brig', 'train', 'locomotive', 'sledge'];
// biome-ignore format: a word list
const VESSEL_PART = ['quarterdeck', 'forward deck', 'upper deck', 'engine room', 'deck', 'cabin', 'hold', 'gangway', 'berth'];
const NOT_A_NAME = new Set(['yes', 'no', 'oh', 'well', 'sir', 'madam']);

const VESSEL_CONTEXT =
  /\b(?:steamer|steamship|steam|ship|shipping|vessel|boat|packet|schooner|sloop|yacht|brig|craft|pilot|captain|crew|deck|cabin|aboard|on board|harbour|harbor|quay|pier|port|sail|sailed|sailing|voyage|knots|moored|berth|bound for|put to sea)\b/i;
const CONTEXT_CHARS = 120;
const SAMPLE_CHARS = 70;

const PART = `(?:${VESSEL_PART.join('|')})`;
const CAPITALISED_RUN = String.raw`\p{Lu}[\p{L}\p{M}]+(?:\s+\p{Lu}[\p{L}\p{M}]+)*`;
/** Where a script has no capitals, the quotation marks alone tell a name, and two signs can be a whole one. */
function quotedName(shortest: number): string {
  const letters = String.raw`[\p{L}\p{M}' .’-]`;
  return String.raw`['"‘“]((?:\p{Lu}${letters}{${shortest},30}?)|(?:\p{Lo}${letters}{1,30}?))[.,]?['"’”]`;
}

const TYPE_WORDS = VESSEL_TYPE.map((word) => ({ word, pattern: new RegExp(String.raw`\b${word}s?\b`) }));
const QUOTED = new RegExp(quotedName(1), 'u');
/** Looks back from the apostrophe: forwards, each word of a long row would have the rest of it read again. */
const POSSESSIVE = new RegExp(String.raw`['’]s(?<=(${CAPITALISED_RUN})['’]s)\s+${PART}\b`, 'u');
const CONNECTOR = new RegExp(String.raw`\b(?:${PART}\s+(?:of|aboard|on board)|aboard|on board)\s+`, 'i');
const AFTER_CONNECTOR = new RegExp(String.raw`^(?:(?:the|a|an)\s+)?(?:[a-z][a-z-]*\s+){0,3}(${CAPITALISED_RUN})`, 'u');

const LEAD_WORDS = ['the', ...VESSEL_TYPE].flatMap((word) => [word, capitalise(word), word.toUpperCase()]);
const MENTION = new RegExp(String.raw`\b(?:${LEAD_WORDS.join('|')})\s+${quotedName(2)}`, 'gu');

/** Without the sentence's punctuation, and no longer in capitals throughout. */
function foldVesselName(raw: string): string {
  const name = raw.trim().replace(/(?<![.,;:])[.,;:]+$/, '');
  const isShouted = name.length > 1 && name === name.toUpperCase() && /\p{Lu}/u.test(name);
  return isShouted ? name.toLowerCase().replace(/(?<=^|[\s'])\p{Ll}/gu, (letter) => letter.toUpperCase()) : name;
}

const isName = (found: string | undefined): found is string => !!found && !NOT_A_NAME.has(norm(found));

function nameAfterConnector(phrase: string): string | undefined {
  const connector = CONNECTOR.exec(phrase);
  return connector ? AFTER_CONNECTOR.exec(phrase.slice(connector.index + connector[0].length))?.[1] : undefined;
}

export type VesselPhraseRead = { name: string; typeWord: string | null } | { name: null; typeWord: string };

/** Null without a word for a vessel or for a part of one: "aboard the Halcyon" alone could be anything. */
export function readVesselPhrase(ref: string): VesselPhraseRead | null {
  const lower = norm(ref);
  const typeWord = TYPE_WORDS.find(({ pattern }) => pattern.test(lower))?.word ?? null;
  if (!typeWord && !VESSEL_PART.some((part) => lower.includes(part))) return null;
  const name = [QUOTED.exec(ref)?.[1], POSSESSIVE.exec(ref)?.[1], nameAfterConnector(ref)].find(isName);
  if (name) return { name: foldVesselName(name), typeWord };
  return typeWord ? { name: null, typeWord } : null;
}

export interface ManuscriptVesselHit {
  display: string;
  count: number;
  /** The text around the first mention. */
  sample: string;
}

/** By the key of each name that stands in quotes with a ship word near it. */
export function scanManuscriptVessels(text: string): Map<string, ManuscriptVesselHit> {
  const hits = new Map<string, ManuscriptVesselHit>();
  for (const { 0: mention, 1: rawName = '', index } of text.matchAll(MENTION)) {
    const display = foldVesselName(rawName);
    const around = (chars: number) => text.slice(Math.max(0, index - chars), index + mention.length + chars);
    if (!isName(display) || !VESSEL_CONTEXT.test(around(CONTEXT_CHARS))) continue;
    const hit = hits.get(norm(display));
    if (hit) hit.count += 1;
    else hits.set(norm(display), { display, count: 1, sample: around(SAMPLE_CHARS).replace(/\s+/g, ' ').trim() });
  }
  return hits;
}
