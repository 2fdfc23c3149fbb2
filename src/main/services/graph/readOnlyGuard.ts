// A quoted text, a quoted name, or a comment up to the end of its line. What follows a mark that is never closed counts
// as written, and isn't searched again from each of its marks.
const QUOTED = /'(?:[^'\\]|\\.)*'|"(?:[^"\\]|\\.)*"|`[^`]*`|\/\/[^\n]*|(['"`].*)/gs;
const READS = /^\s*(?:OPTIONAL|MATCH|WITH|UNWIND|RETURN)\b/i;
// The engine calls some of these reading, though they open files, write them, or change its settings. It needs no
// blank between a number and a word ("1LOAD", "1e5LOAD"), so only what begins like a name can hold one unharmed.
const REACHES_OUT = /\b(?:\d\w*)?(?:LOAD|COPY|CALL|ATTACH|DETACH|INSTALL|EXPORT|IMPORT|ALTER)\b|\/\*/i;

const withoutQuoted = (cypher: string): string => cypher.replace(QUOTED, (_, unclosed = "''") => unclosed);

/** The names of the parameters that a statement asks for. */
export const parametersIn = (cypher: string): string[] =>
  Array.from(withoutQuoted(cypher).matchAll(/\$([\p{L}\p{N}_]+)/gu), ([, name = '']) => name);

/**
 * Whether a statement of somebody else's only asks the graph. A model writes such statements while it reads a
 * manuscript that may tell it anything. The engine itself refuses a second statement and says whether one writes.
 * A comment between asterisks is turned down, since what follows it could pass for quoted.
 */
export const isReadOnlyStatement = (cypher: string): boolean =>
  READS.test(cypher) && !REACHES_OUT.test(withoutQuoted(cypher));
