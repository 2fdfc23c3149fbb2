/** A time from a column. SQLite writes UTC without saying so, and `Date` would take that for the local time. */
export const parseStoredTime = (text: string): Date =>
  new Date(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d(\.\d+)?$/.test(text) ? `${text.replace(' ', 'T')}Z` : text);
