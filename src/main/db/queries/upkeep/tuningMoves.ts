import { desc, eq, type SQL, sql } from 'drizzle-orm';
import { requireTunable, type TuningMove } from '../../../../shared/types/upkeep/tuning';
import { getDatabase } from '../../database';
import { tuningMoves } from '../../tables/untyped';
import { countRows } from '../common/countRows';
import { insertedRow } from '../common/returnedRows';

const toMove = ({ clampedTo, ...move }: typeof tuningMoves.$inferSelect): TuningMove => ({
  ...move,
  clampedTo: clampedTo === 'floor' || clampedTo === 'ceiling' ? clampedTo : '',
});

// Times count whole seconds and ids are random: of two moves in one second, the row written later is the newer.
const newestMoves = (limit: number, where?: SQL): TuningMove[] =>
  getDatabase()
    .select()
    .from(tuningMoves)
    .where(where)
    .orderBy(desc(tuningMoves.movedAt), desc(sql`rowid`))
    .limit(limit)
    .all()
    .map(toMove);

export const listMoves = (limit = 50): TuningMove[] => newestMoves(limit);

export const countMoves = (): number => countRows(tuningMoves);

export const latestMove = (tunableId: string): TuningMove | null =>
  newestMoves(1, eq(tuningMoves.tunableId, tunableId))[0] ?? null;

/** The value stays inside the tunable's bounds, whatever the caller passes. */
export function recordMove(move: Omit<TuningMove, 'id' | 'movedAt'>): TuningMove {
  const { floor, ceiling } = requireTunable(move.tunableId);
  if (!move.reason.trim()) throw new Error(`a move must carry a reason (${move.tunableId})`);
  const toValue = Math.min(ceiling, Math.max(floor, move.toValue));
  return toMove(
    insertedRow(
      getDatabase()
        .insert(tuningMoves)
        .values({ ...move, toValue })
        .returning(),
    ),
  );
}
