/*
 * Cuts the application's source code into words and notes where those with "beat", "version" or
 * "variant" in them stand. `takeCensus` goes once through the files that the kit lists and fills
 * four collections in that one pass. The helpers after it work on a single word or occurrence:
 * they tell the old spelling from the new, form the new name from the old, and print a place for a
 * report. No state is kept here between calls, so each call builds a new census.
 */
import { listAllSourceFiles, readSource } from '../../kit/sourceText';

/** One word of code: an identifier, or a word in a text. Comments keep their words and aren't read. */
export interface Occurrence {
  file: string;
  /**
   * Counted from 1, as editors count.
   */
  line: number;
  token: string;
  /**
   * The whole line as it stands in the code, with its indentation; `describe` trims and shortens
   * it only for printing.
   */
  text: string;
}

export interface Census {
  /** Each file's code by its path under `src`. */
  code: Map<string, string>;
  /**
   * Each word once, whatever the number of files it occurs in. It can tell whether a name is in
   * use, but not where.
   */
  identifiers: Set<string>;
  /**
   * The letters count in any case and at any place in the word, so `HEARTBEAT_MS` and even
   * `ProbeAttempt` land here.
   */
  beatTokens: Occurrence[];
  /**
   * Holds the old spelling and the new one together; `isSpelledVersion` picks out the old.
   */
  identityTokens: Occurrence[];
}

export function takeCensus(): Census {
  // The files of this folder name the searched words as data, so counting them would make the
  // ledgers report themselves.
  const files = listAllSourceFiles().filter((file) => !file.includes('/vocabularySmoke/'));
  const census: Census = { code: new Map(), identifiers: new Set(), beatTokens: [], identityTokens: [] };
  for (const file of files) {
    const code = readSource(file);
    census.code.set(file, code);
    for (const [at, text] of code.split('\n').entries()) {
      // A line without a word gives null from `match`, hence the empty list. Underscores and
      // digits belong to a word but a hyphen ends it: `user_version` is one token, while
      // `presence-overlap` is two.
      for (const token of text.match(/[A-Za-z_$][\w$]*/g) ?? []) {
        census.identifiers.add(token);
        const occurrence = { file, line: at + 1, token, text };
        // The two tests are independent, so a word that meets both goes into both lists.
        if (/beat/i.test(token)) census.beatTokens.push(occurrence);
        if (/version|variant/i.test(token)) census.identityTokens.push(occurrence);
      }
    }
  }
  return census;
}

/**
 * A word that holds both spellings still counts as the old one.
 */
export const isSpelledVersion = ({ token }: Occurrence): boolean => /version/i.test(token);

/**
 * The three replacements keep the case of the word: `schemaVersion` becomes `schemaVariant`,
 * `versionOf` becomes `variantOf` and `APP_VERSION` becomes `APP_VARIANT`. A mixed spelling such
 * as `VERsion` would come back unchanged, although the census finds it.
 */
export const renameTarget = (token: string): string =>
  token.replaceAll('Version', 'Variant').replaceAll('version', 'variant').replaceAll('VERSION', 'VARIANT');

export const describe = ({ file, line, token, text }: Occurrence): string =>
  `src/${file}:${line}  ${token}  |  ${text.trim().slice(0, 110)}`;
