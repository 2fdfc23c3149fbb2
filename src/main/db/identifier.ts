/** The name of a table or a column as it stands in SQL, where it can't be a parameter. */
export const identifier = (name: string): string => `"${name.replaceAll('"', '""')}"`;
