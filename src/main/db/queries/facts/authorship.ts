import { and, eq } from 'drizzle-orm';
import type {
  AuthorshipDeclaration,
  AuthorshipState,
  NewAuthorshipDeclaration,
} from '../../../../shared/types/facts/authorship';
import { getDatabase, schema } from '../../database';

const { authorshipDeclaration, bibleFacts } = schema;

const AUTHORSHIP_DECLARATION_ID = 'series';

export function getAuthorshipDeclaration(): AuthorshipDeclaration | null {
  const row = getDatabase().select().from(authorshipDeclaration).get();
  if (!row) return null;
  const { id, ...declaration } = row;
  return declaration;
}

/** Says whose work the series is. A later answer replaces this one, and keeps the scanned name unless it brings another. */
export function declareAuthorship(answer: NewAuthorshipDeclaration): AuthorshipDeclaration {
  const { isOriginalAuthor, declaredBy, source, scannedAuthorName } = answer;
  const declaration = {
    isOriginalAuthor,
    declaredBy,
    source,
    declaredAt: new Date().toISOString(),
    ...(scannedAuthorName ? { scannedAuthorName } : {}),
  };
  getDatabase()
    .insert(authorshipDeclaration)
    .values({ id: AUTHORSHIP_DECLARATION_ID, ...declaration })
    .onConflictDoUpdate({ target: authorshipDeclaration.id, set: declaration })
    .run();
  const stored = getAuthorshipDeclaration();
  if (!stored) throw new Error('authorship declaration did not persist');
  return stored;
}

export function resolveAuthorship(): AuthorshipState {
  const declaration = getAuthorshipDeclaration();
  return { isOriginalAuthor: declaration?.isOriginalAuthor ?? true, declared: declaration !== null, declaration };
}

/** The author's own facts that are in canon, for whoever says late that the series is somebody else's work. */
export function offerReflagAsNonCanon(): { count: number; ids: string[] } {
  const facts = getDatabase()
    .select({ id: bibleFacts.id })
    .from(bibleFacts)
    .where(and(eq(bibleFacts.origin, 'authored'), eq(bibleFacts.inCanon, true)))
    .all();
  return { count: facts.length, ids: facts.map((fact) => fact.id) };
}
