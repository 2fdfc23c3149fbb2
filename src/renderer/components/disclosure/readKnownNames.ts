/** What the reader calls characters whose name comes later. It is a map: somebody may be called "constructor". */
export const readKnownNames = async (
  ...reader: Parameters<typeof taleweft.disclosure.knownNames>
): Promise<ReadonlyMap<string, string>> => new Map(Object.entries(await taleweft.disclosure.knownNames(...reader)));
