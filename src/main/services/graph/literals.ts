export type GraphValue = null | boolean | number | string | GraphValue[];
export type GraphParams = Record<string, GraphValue>;

/** A value as it is written into a statement. */
export function formatGraphLiteral(value: GraphValue | undefined): string {
  if (value === null || value === undefined) return 'NULL';
  if (typeof value === 'number') return Number.isFinite(value) ? String(value) : 'NULL';
  if (typeof value === 'boolean') return String(value);
  if (Array.isArray(value)) return `[${value.map(formatGraphLiteral).join(', ')}]`;
  return `'${String(value).replace(/[\\']/g, '\\$&')}'`;
}

/** The statement with its parameters written in. One that isn't given stays, for the engine to name it. */
export const inlineParams = (cypher: string, params: GraphParams): string =>
  cypher.replace(/\$([A-Za-z_][A-Za-z0-9_]*)/g, (token, name: string) =>
    Object.hasOwn(params, name) ? formatGraphLiteral(params[name]) : token,
  );
