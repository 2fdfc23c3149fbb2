import { and, eq, gte } from 'drizzle-orm';
import type {
  AuthorshipDeclaration,
  AuthorshipState,
  NewAuthorshipDeclaration,
} from '../../../../shared/types/facts/authorship';
import type { BibleActor } from '../../../../shared/types/facts/bible';
import { getDatabase, inTransaction, schema } from '../../database';
import { ratifyFactsByIds, setFactsCanonicalByIds } from './bibleFacts';

const { authorshipDeclaration, bibleFacts } = schema;

const AUTHORSHIP_DECLARATION_ID = 'series';

export function getAuthorshipDeclaration(): AuthorshipDeclaration | null {
  const row = getDatabase().select().from(authorshipDeclaration).get();
  if (!row) return null;
  const { id, ...declaration } = row;
  return declaration;
}

/**
 * Says whose work the series is. A later answer replaces this one, and keeps the scanned name unless it brings another. The
 * same answer given again holds since it was first given.
 */
export function declareAuthorship(answer: NewAuthorshipDeclaration): AuthorshipDeclaration {
  const { isOriginalAuthor, declaredBy, source, scannedAuthorName } = answer;
  const lastAnswer = getAuthorshipDeclaration();
  const declaration = {
    isOriginalAuthor,
    declaredBy,
    source,
    declaredAt: lastAnswer?.isOriginalAuthor === isOriginalAuthor ? lastAnswer.declaredAt : new Date().toISOString(),
    ...(scannedAuthorName ? { scannedAuthorName } : {}),
  };
  getDatabase()
    .insert(authorshipDeclaration)
    .values({ id: AUTHORSHIP_DECLARATION_ID, ...declaration })
    .onConflictDoUpdate({ target: authorshipDeclaration.id, set: declaration })
    .run();
  const storedDeclaration = getAuthorshipDeclaration();
  if (!storedDeclaration) throw new Error('authorship declaration did not persist');
  return storedDeclaration;
}

export function resolveAuthorship(): AuthorshipState {
  const declaration = getAuthorshipDeclaration();
  return { isOriginalAuthor: declaration?.isOriginalAuthor ?? true, declared: declaration !== null, declaration };
}

/**
 * The author's own facts that are in canon, for whoever says late that the series is somebody else's work. For whoever takes
 * that back, those that have left canon since she said so.
 */
export function offerReflag(ruledOutSince?: string): { count: number; ids: string[] } {
  const { id, origin, inCanon, canonSetAt } = bibleFacts;
  const facts = getDatabase()
    .select({ id })
    .from(bibleFacts)
    .where(
      and(
        eq(origin, 'authored'),
        eq(inCanon, ruledOutSince === undefined),
        ruledOutSince === undefined ? undefined : gte(canonSetAt, ruledOutSince),
      ),
    )
    .all();
  return { count: facts.length, ids: facts.map((fact) => fact.id) };
}

/** In the author's own work her word needs nobody's confirmation. */
export const takeBackIntoCanon = (ids: readonly string[], actor: BibleActor): { changed: string[] } =>
  inTransaction(() => {
    ratifyFactsByIds(ids, true, actor);
    return setFactsCanonicalByIds(ids, true, actor);
  });
