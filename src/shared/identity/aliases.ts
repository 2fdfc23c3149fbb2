export { decodeStrings as parseAliasList } from '../common/storedValues';

/** The other names of a record: each once, in the order given, and never its main name. */
export const aliasesBeside = (mainName: string, names: readonly string[]): string[] =>
  [...new Set(names)].filter((name) => name !== mainName);
