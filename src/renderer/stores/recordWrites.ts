import { inListOrder } from '../../shared/common/collator';
import { type BriefSelectionRef, withTicksMoved } from '../../shared/records/briefSelection';
import type { ListedRecords, ListKind } from '../../shared/records/knowledgeSidebar';
import type { MergeSubjectKind } from '../../shared/types/identity/identity';
import type { AbsorbRequest, DisownRequest, PromoteAliasRequest } from '../../shared/types/identity/identityActs';
import type { KnowledgeSeriesBible } from '../../shared/types/records/records';
import { noteSeries } from './seriesScope';

/** The field of the writing store that holds each list. */
export const LIST_FIELD = {
  character: 'characters',
  location: 'locations',
  prop: 'props',
  arc: 'storyArcs',
  secret: 'secrets',
  event: 'events',
  draft: 'drafts',
  role: 'roles',
  reference: 'references',
} as const satisfies Record<ListKind, string>;

export type BibleLists = { seriesBible: KnowledgeSeriesBible | null } & {
  [Kind in ListKind as (typeof LIST_FIELD)[Kind]]: ListedRecords[Kind][];
};

const READERS: { [Field in keyof BibleLists]: () => Promise<BibleLists[Field]> } = {
  seriesBible: () => taleweft.writing.getSeriesBible(),
  characters: () => taleweft.writing.getCharacters(),
  locations: () => taleweft.writing.getLocations(),
  props: () => taleweft.writing.getProps(),
  storyArcs: () => taleweft.writing.getStoryArcs(),
  drafts: () => taleweft.writing.getDrafts(),
  roles: () => taleweft.writing.getRoles(),
  references: () => taleweft.writing.getReferences(),
  events: () => taleweft.writing.getEvents(),
  secrets: () => taleweft.writing.getSecrets(),
};

export const emptyBibleLists = (): BibleLists =>
  ({ seriesBible: null, ...Object.fromEntries(Object.values(LIST_FIELD).map((field) => [field, []])) }) as BibleLists;

/**
 * The lists come together, when the slowest is there. What was saved meanwhile is on the page by then, and they may have
 * been read before it: then they are read again. `shownLists` answers what the page shows.
 */
export async function readBibleLists(shownLists: () => BibleLists): Promise<BibleLists> {
  const [listsBefore, sameSeries] = [shownLists(), noteSeries()];
  const fields = Object.keys(READERS) as (keyof BibleLists)[];
  const entries = await Promise.all(fields.map(async (field) => [field, await READERS[field]()]));
  const isOvertaken = fields.some((field) => shownLists()[field] !== listsBefore[field]);
  return isOvertaken && sameSeries() ? readBibleLists(shownLists) : Object.fromEntries(entries);
}

type Written = BibleLists & { selection: readonly BriefSelectionRef[] };
type SetState = (change: (state: Written) => Partial<Written>) => void;
type Writing = typeof taleweft.writing;
type ArgsOf<Method extends keyof Writing> = Parameters<Writing[Method]>;

const listKindOf = (kind: MergeSubjectKind): ListKind => (kind === 'character' || kind === 'location' ? kind : 'prop');

/** An editor's Save stores a new name first. When that was all, an update would wait for the graph to say nothing new. */
const saysOnlyName = (name: string, data: object, ...otherArgs: unknown[]): boolean =>
  Object.entries(data).every(([field, value]) => field === 'name' && value === name) &&
  'name' in data &&
  otherArgs.every((other) => other === undefined);

/**
 * Makes the list of one kind as it is after a record has got another name or was joined with one; null while the old name
 * is still there. A long series has megabytes of characters, so only the one that lives on is read.
 */
async function listOnceStored(kind: ListKind, from: readonly string[], to: string | null) {
  const oldNames = from.filter((name) => name !== to);
  if (kind !== 'character' || to === null) {
    const list = (await READERS[LIST_FIELD[kind]]()) as { name: string }[];
    return list.some(({ name }) => oldNames.includes(name)) ? null : () => list;
  }
  const [heir, ...oldRecords] = await Promise.all([to, ...oldNames].map((name) => taleweft.writing.getCharacter(name)));
  if (!heir || oldRecords.some((record) => record !== null)) return null;
  return ({ characters }: BibleLists) => {
    const otherCharacters = characters.filter(({ name }) => name !== to && !oldNames.includes(name));
    const place = otherCharacters.findIndex((other) => inListOrder(heir, other) < 0);
    return otherCharacters.toSpliced(place < 0 ? otherCharacters.length : place, 0, heir);
  };
}

/**
 * Each action sends one write and then reads back what it changed: what the page shows is always what was
 * stored, never a guess made ahead of the answer. A failure of either request reaches the caller.
 */
export function recordWrites(set: SetState, get: () => BibleLists, readAllAgain: () => Promise<void>) {
  /** `ticksOf` names the records that the write removed or renamed, and the name under which they live on. */
  async function write<Answer>(
    kind: ListKind | 'seriesBible',
    send: (writing: Writing) => Promise<Answer>,
    ticksOf?: (answer: Answer) => [from: string[], to: string | null],
  ): Promise<Answer> {
    const sameSeries = noteSeries();
    const answer = await send(taleweft.writing);
    const [from, to] = ticksOf?.(answer) ?? [[], null];
    if (kind !== 'seriesBible' && from.length > 0 && sameSeries()) {
      set(({ selection }) => ({ selection: withTicksMoved(selection, kind, from, to) }));
    }
    const field = kind === 'seriesBible' ? kind : LIST_FIELD[kind];
    // The other lists hold names too, as that of who is present in a scene.
    const lists = to === null ? { [field]: await READERS[field]() } : await readBibleLists(get);
    if (sameSeries()) set(() => lists);
    return answer;
  }

  /**
   * For a write that gives a record another name, or joins two. It is stored as it arrives but answers only when the graph
   * has followed, which takes seconds in a long series. Its own list shows it as soon as it is stored; the other lists hold
   * names too, as that of who is present in a scene, and follow after the answer.
   */
  async function writeNames(
    kind: ListKind,
    send: (writing: Writing) => Promise<unknown>,
    from: string[],
    to: string | null,
  ): Promise<void> {
    const sameSeries = noteSeries();
    const answer = send(taleweft.writing);
    const hasFollowed = answer.catch(() => undefined);
    // Where the old name is still there, the write may have been refused: then the answer fails.
    const list = (await listOnceStored(kind, from, to)) ?? (await answer.then(() => listOnceStored(kind, from, to)));
    if (!sameSeries()) return;
    set((state) => ({
      ...(list && { [LIST_FIELD[kind]]: list(state) }),
      selection: withTicksMoved(state.selection, kind, from, to),
    }));
    void hasFollowed.then(async () => {
      if (sameSeries()) await readAllAgain();
    });
  }

  /** The action that takes and answers what the channel does. */
  const passOn =
    <Method extends keyof Writing>(kind: ListKind | 'seriesBible', method: Method) =>
    (...args: ArgsOf<Method>) =>
      write(kind, (writing) => Reflect.apply(writing[method], writing, args)) as ReturnType<Writing[Method]>;

  const rename =
    (kind: ListKind, method: 'renameCharacter' | 'renameLocation' | 'renameProp' | 'mergeProp') =>
    (from: string, to: string): Promise<void> =>
      writeNames(kind, (writing) => writing[method](from, to), [from], to);

  const remove = (kind: ListKind, method: keyof Writing & `delete${string}`) => (name: string) =>
    write(
      kind,
      (writing) => writing[method](name),
      () => [[name], null],
    );

  return {
    updateSeriesBible: passOn('seriesBible', 'updateSeriesBible'),

    createCharacter: passOn('character', 'createCharacter'),
    /** A long series has megabytes of characters, and a Save changes one of them: only that one is read back. */
    async updateCharacter(...args: ArgsOf<'updateCharacter'>): Promise<void> {
      if (saysOnlyName(...args)) return;
      const [[name], sameSeries] = [args, noteSeries()];
      await taleweft.writing.updateCharacter(...args);
      const character = await taleweft.writing.getCharacter(name);
      if (!character || !sameSeries()) return;
      let isListed = false;
      set(({ characters }) => {
        isListed = characters.some((known) => known.name === name);
        return { characters: characters.map((known) => (known.name === name ? character : known)) };
      });
      if (isListed) return;
      // Its rename has not reached the lists yet.
      const lists = await readBibleLists(get);
      if (sameSeries()) set(() => lists);
    },
    renameCharacter: rename('character', 'renameCharacter'),
    deleteCharacter: remove('character', 'deleteCharacter'),
    createCharacterVariant: passOn('character', 'createCharacterVariant'),

    createLocation: passOn('location', 'createLocation'),
    updateLocation: async (...args: ArgsOf<'updateLocation'>): Promise<void> => {
      if (!saysOnlyName(...args)) await write('location', (writing) => writing.updateLocation(...args));
    },
    renameLocation: rename('location', 'renameLocation'),
    deleteLocation: remove('location', 'deleteLocation'),
    createLocationVariant: passOn('location', 'createLocationVariant'),
    promoteMapPlaces: (names: string[]) => write('location', () => taleweft.map.promoteToBible(names)),

    createProp: passOn('prop', 'createProp'),
    updateProp: async (...args: ArgsOf<'updateProp'>): Promise<void> => {
      if (!saysOnlyName(...args)) await write('prop', (writing) => writing.updateProp(...args));
    },
    renameProp: rename('prop', 'renameProp'),
    mergeProp: rename('prop', 'mergeProp'),
    deleteProp: remove('prop', 'deleteProp'),
    createPropVariant: passOn('prop', 'createPropVariant'),

    createSecret: passOn('secret', 'createSecret'),
    updateSecret: passOn('secret', 'updateSecret'),

    createStoryArc: passOn('arc', 'createStoryArc'),
    updateStoryArc: passOn('arc', 'updateStoryArc'),
    deleteStoryArc: remove('arc', 'deleteStoryArc'),
    /** Answers why the arc was not renamed, or null when it was. */
    async renameStoryArc(from: string, to: string): Promise<string | null> {
      const renaming = await write(
        'arc',
        (writing) => writing.renameStoryArc(from, to),
        ({ ok }) => [ok ? [from] : [], to],
      );
      return renaming.ok ? null : renaming.reason || 'The arc could not be renamed.';
    },

    saveDraft: passOn('draft', 'saveDraft'),
    deleteDraft: remove('draft', 'deleteDraft'),
    createRole: passOn('role', 'createRole'),
    updateRole: passOn('role', 'updateRole'),
    deleteRole: remove('role', 'deleteRole'),
    createReference: passOn('reference', 'createReference'),
    updateReference: passOn('reference', 'updateReference'),
    deleteReference: remove('reference', 'deleteReference'),

    mergeSubject: (kind: MergeSubjectKind, from: string, into: string): Promise<void> =>
      writeNames(listKindOf(kind), (writing) => writing.mergeSubject(kind, from, into), [from], into),
    absorbSubject(kind: MergeSubjectKind, request: AbsorbRequest): Promise<void> {
      const { keep, absorb, name } = request;
      const absorbBoth = (writing: Writing) => writing.absorbSubject(kind, request);
      return writeNames(listKindOf(kind), absorbBoth, [keep, absorb], name?.trim() || keep.trim());
    },
    promoteAlias(kind: MergeSubjectKind, request: PromoteAliasRequest): Promise<void> {
      const { name, alias } = request;
      return writeNames(listKindOf(kind), (writing) => writing.promoteAlias(kind, request), [name], alias.trim());
    },
    disownSubject: (kind: MergeSubjectKind, request: DisownRequest): Promise<void> =>
      writeNames(listKindOf(kind), (writing) => writing.disownSubject(kind, request), [request.disown], null),
  };
}

export type RecordWrites = ReturnType<typeof recordWrites>;
