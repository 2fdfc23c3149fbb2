export const normModel = (name: string): string => name.trim().toLowerCase();

/** The models of one reading, as `modelsWithin` takes them. */
export const readerOf = (models: readonly string[]): Set<string> => new Set(models.map(normModel).filter(Boolean));

/** Work by nobody known is within no reader. */
export const modelsWithin = (recorded: readonly string[], reader: ReadonlySet<string>): boolean =>
  recorded.length > 0 && recorded.every((model) => reader.has(normModel(model)));
