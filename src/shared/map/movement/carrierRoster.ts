import { countLeading } from '../../common/binarySearch';
import { byCodeUnits, inNameOrder } from '../../common/collator';
import { groupBy } from '../../common/groupBy';
import type { FrameKind } from '../../types/map/map';
import type { CarrierRoster, MemberKind, MoverKind } from '../../types/map/movement';

/** Who travels in what at one scene, as the maps draw and list it. */

/** The deepest nesting of carriers that is listed. */
export const MAX_DEPTH = 16;

export interface RosterNode {
  frameId: string;
  name: string;
  kind: FrameKind;
  placeId: string | null;
  children: RosterNode[];
  members: { kind: MemberKind; ref: string }[];
  /** The distinct members in it and in the carriers inside it. */
  total: number;
  /** Carriers inside it were left out: too deep, or a loop. */
  truncatedAtDepth: boolean;
}

/** The carriers that stand at one place. */
export interface CarrierGlyph {
  placeId: string;
  roots: RosterNode[];
  memberKeys: ReadonlySet<string>;
  total: number;
}

export type RosterRow = { key: string; depth: number } & (
  | { type: 'carrier'; frameId: string; name: string; kind: FrameKind; total: number; truncated: boolean }
  | { type: 'member'; kind: MemberKind; ref: string; carrierName: string }
);

type Frame = CarrierRoster['frames'][number];

/** What moves as an item is carried as a prop. */
export const memberKey = (kind: MemberKind | MoverKind, ref: string): string =>
  `${kind === 'prop' ? 'item' : kind}:${ref}`;

const keysOf = ({ members, children }: Pick<RosterNode, 'members' | 'children'>): string[] => [
  ...members.map(({ kind, ref }) => memberKey(kind, ref)),
  ...children.flatMap(keysOf),
];

const byNameAndId = (frame: Frame, otherFrame: Frame): number =>
  inNameOrder(frame.name, otherFrame.name) || byCodeUnits(frame.id, otherFrame.id);

/** The last scene at or before a position at which anything is carried. */
export const rosterSceneAt = ({ scenes }: CarrierRoster, seqIndex: number): number | null =>
  scenes[countLeading(scenes.length, (at) => (scenes[at] as number) <= seqIndex) - 1] ?? null;

/**
 * The outermost carriers at a scene, each with all that is inside it. Nothing may be carried in the scenes after it: at
 * `seq`, which is one of them, those whose time is over have left.
 */
export function rosterAt(roster: CarrierRoster, scene: number, seq = scene): RosterNode[] {
  const frames = new Map(roster.frames.map((frame) => [frame.id, frame]));
  const active = roster.members.filter(
    ({ frameId, fromSeq, toSeq }) => (fromSeq ?? scene) <= scene && seq <= (toSeq ?? seq) && frames.has(frameId),
  );
  const contents = groupBy(active, ({ frameId }) => frameId);
  const placeIds = new Map(
    roster.places.filter(({ seqIndex }) => seqIndex === scene).map(({ frameId, placeId }) => [frameId, placeId]),
  );
  const framesIn = (memberships: typeof active) =>
    new Set(memberships.flatMap((each) => (each.subjectKind === 'frame' && frames.get(each.subjectRef)) || []));

  function nodeOf(frame: Frame, above: readonly Frame[]): RosterNode {
    const [memberships, path] = [contents.get(frame.id) ?? [], [...above, frame]];
    const carried = memberships
      .filter(({ subjectKind }) => subjectKind !== 'frame')
      .map(({ subjectKind: kind, subjectRef: ref }) => [memberKey(kind, ref), { kind, ref }] as const);
    const members = [...new Map(carried).values()].sort((one, other) => inNameOrder(one.ref, other.ref));
    const nested = [...framesIn(memberships)].sort(byNameAndId);
    const listed = above.length < MAX_DEPTH ? nested.filter((child) => !path.includes(child)) : [];
    const children = listed.map((child) => nodeOf(child, path));
    return {
      frameId: frame.id,
      name: frame.name,
      kind: frame.kind,
      placeId: placeIds.get(frame.id) ?? null,
      children,
      members,
      total: new Set(keysOf({ members, children })).size,
      truncatedAtDepth: listed.length < nested.length,
    };
  }

  const withParent = framesIn(active);
  return roster.frames
    .filter((frame) => contents.has(frame.id) && !withParent.has(frame))
    .sort(byNameAndId)
    .map((frame) => nodeOf(frame, []));
}

export const glyphsAt = (roster: CarrierRoster, scene: number, seq?: number): CarrierGlyph[] =>
  [...groupBy(rosterAt(roster, scene, seq), ({ placeId }) => placeId)]
    .flatMap(([placeId, roots]) => {
      const memberKeys = new Set(roots.flatMap(keysOf));
      return placeId === null ? [] : { placeId, roots, memberKeys, total: memberKeys.size };
    })
    .sort((one, other) => byCodeUnits(one.placeId, other.placeId));

export const glyphLabel = ({ roots }: CarrierGlyph): string =>
  roots.length === 1 && roots[0] ? roots[0].name : `${roots.length} carriers`;

function rowsOf(node: RosterNode, depth: number, pathAbove: string): RosterRow[] {
  const { frameId, name, kind, total, truncatedAtDepth: truncated } = node;
  const path = `${pathAbove}/${frameId}`;
  return [
    { type: 'carrier', key: `c:${path}`, depth, frameId, name, kind, total, truncated },
    ...node.children.flatMap((child) => rowsOf(child, depth + 1, path)),
    ...node.members.map(
      (member): RosterRow => ({
        type: 'member',
        key: `m:${path}:${member.kind}:${member.ref}`,
        depth: depth + 1,
        ...member,
        carrierName: name,
      }),
    ),
  ];
}

export const flattenRoster = (roots: readonly RosterNode[]): RosterRow[] =>
  roots.flatMap((root) => rowsOf(root, 0, ''));

/** A row that matches keeps the carriers above it, and a carrier all beneath it. Only members are counted. */
export function searchRoster(
  rows: readonly RosterRow[],
  matches: (row: RosterRow) => boolean,
): { rows: RosterRow[]; matched: number; total: number } {
  const keptRows = new Set<RosterRow>();
  const path: { row: RosterRow; isMatch: boolean }[] = [];
  for (const row of rows) {
    path.length = row.depth;
    const isMatch = path.at(-1)?.isMatch || matches(row);
    path.push({ row, isMatch });
    if (isMatch) for (const step of path) keptRows.add(step.row);
  }
  const countMembers = (some: readonly RosterRow[]) => some.filter(({ type }) => type === 'member').length;
  return { rows: [...keptRows], matched: countMembers([...keptRows]), total: countMembers(rows) };
}
