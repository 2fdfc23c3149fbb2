/** A name is looked up whole: a note in brackets isn't dropped, nor are two names taken apart. */
export const normaliseGazetteerName = (name: string): string => name.trim().toLowerCase().replace(/\s+/g, ' ');

export const normaliseGazetteerClass = (classRaw: string): string =>
  classRaw
    .trim()
    .toLowerCase()
    .replace(/[\s_]+/g, '-');

/** The SPDX ids under which a list may be imported. */
export const APPROVED_GAZETTEER_LICENCES: readonly string[] = [
  'CC0-1.0',
  'PDDL-1.0',
  'ODC-By-1.0',
  'CC-BY-4.0',
  'CC-BY-3.0',
  'MIT',
  'Unlicense',
];

/** These could put obligations on what the author writes with the list. */
export const SHARE_ALIKE_GAZETTEER_LICENCES: readonly string[] = [
  'ODbL-1.0',
  'CC-BY-SA-4.0',
  'CC-BY-SA-3.0',
  'GPL-3.0-or-later',
  'AGPL-3.0-or-later',
];
