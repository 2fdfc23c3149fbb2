/** What the author's rulings about her maps call things by. A repair fails on a series that lacks one of them. */

export const FRANCE = 'country:250';
export const MAIN_CHARACTER = 'Armand Lenoir';
export const VESSEL = 'Hirondelle';
export const GANGWAY_SCENE = 'At the gangway';

export const SEINE_CASTLE = 'The castle on the Seine';
export const DIEPPE_CASTLE = 'The castle near Dieppe';

/** By Jumièges. */
export const ON_THE_SEINE = { lat: 49.433, lon: 0.819 };
