/** The ids of the story graph. Saved layouts are kept under those of the nodes, so none of these may change. */

export const characterNodeId = (name: string): string => `Character:${name}`;
export const locId = (name: string): string => `Location:${name}`;
export const subId = (location: string, name: string): string => `SubLocation:${location}/${name}`;
export const arcId = (name: string): string => `StoryArc:${name}`;
export const escId = (arc: string, description: string, chapter: number): string =>
  `EscalationPoint:${arc}#${description}@${chapter}`;
export const propId = (name: string): string => `Prop:${name}`;

export const edgeId = (word: string, source: string, target: string): string => `${word}|${source}|${target}`;

export const characterRelEdgeId = (from: string, to: string, type: string): string =>
  edgeId(type, characterNodeId(from), characterNodeId(to));

/** At the first colon: a name may have more. */
export function splitNodeId(id: string): { type: string; key: string } {
  const colon = id.indexOf(':');
  return { type: id.slice(0, Math.max(colon, 0)), key: id.slice(colon + 1) };
}
