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

export async function readBibleLists(): Promise<BibleLists> {
  const read = Object.entries(READERS).map(async ([field, reader]) => [field, await reader()]);
  return Object.fromEntries(await Promise.all(read));
}

type Written = BibleLists & { selection: readonly BriefSelectionRef[] };
type SetState = (change: (state: Written) => Partial<Written>) => void;
type Writing = typeof taleweft.writing;
type ArgsOf<Method extends keyof Writing> = Parameters<Writing[Method]>;

const listKindOf = (kind: MergeSubjectKind): ListKind => (kind === 'character' || kind === 'location' ? kind : 'prop');

/**
 * Each action sends one write and then reads back what it changed: what the page shows is always what was
 * stored, never a guess made ahead of the answer. A failure of either request reaches the caller.
 */
export function recordWrites(set: SetState) {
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
    const stored = to === null ? { [field]: await READERS[field]() } : await readBibleLists();
    if (sameSeries()) set(() => stored);
    return answer;
  }

  /**
   * For a write that gives a record another name, or joins two. It is stored as it arrives but answers only when the graph
   * has followed, which takes seconds in a long series. Requests are answered in their order: what is read behind it holds
   * the change already, and a refusal comes first.
   */
  async function writeNames(
    kind: ListKind,
    send: (writing: Writing) => Promise<unknown>,
    from: string[],
    to: string | null,
  ): Promise<void> {
    const sameSeries = noteSeries();
    const answer = send(taleweft.writing);
    // The other lists hold names too, as that of who is present in a scene.
    const lists = readBibleLists();
    const stored = await Promise.race([answer.then(() => lists), lists]);
    if (sameSeries()) set(({ selection }) => ({ ...stored, selection: withTicksMoved(selection, kind, from, to) }));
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
      const [[name], sameSeries] = [args, noteSeries()];
      await taleweft.writing.updateCharacter(...args);
      const stored = await taleweft.writing.getCharacter(name);
      if (!stored || !sameSeries()) return;
      let isListed = false;
      set(({ characters }) => {
        isListed = characters.some((known) => known.name === name);
        return { characters: characters.map((known) => (known.name === name ? stored : known)) };
      });
      if (isListed) return;
      // Its rename has not reached the lists yet.
      const lists = await readBibleLists();
      if (sameSeries()) set(() => lists);
    },
    renameCharacter: rename('character', 'renameCharacter'),
    deleteCharacter: remove('character', 'deleteCharacter'),
    createCharacterVariant: passOn('character', 'createCharacterVariant'),

    createLocation: passOn('location', 'createLocation'),
    updateLocation: passOn('location', 'updateLocation'),
    renameLocation: rename('location', 'renameLocation'),
    deleteLocation: remove('location', 'deleteLocation'),
    createLocationVariant: passOn('location', 'createLocationVariant'),
    promoteMapPlaces: (names: string[]) => write('location', () => taleweft.map.promoteToBible(names)),

    createProp: passOn('prop', 'createProp'),
    updateProp: passOn('prop', 'updateProp'),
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
