/*
 * Swaps a record's main name with one of its aliases by renaming the record and then keeping the
 * old name as an alias. The check can be called by itself to learn whether a promotion would be
 * refused, and the promotion runs it again before writing. Rename, alias and ledger patch share
 * one run id and one transaction.
 */
import type { MergeSubjectKind } from '../../../shared/types/identity/identity';
import type { ActResult, PromoteAliasRequest, PromoteOutcome } from '../../../shared/types/identity/identityActs';
import { inTransaction } from '../../db/database';
import { getProfileRow } from '../../db/queries/identity/profileRows';
import { aliasesIn, keepAsAlias, log, newDecisionRunId, patchLedgerRow } from './authoredSteps';
import { renameSubject } from './rename';

/**
 * Answers with a refusal instead of throwing, and a null refusal means the promotion may go ahead.
 * The aliases stay empty until the record has been found.
 */
export function checkPromoteAlias(
  kind: MergeSubjectKind,
  request: PromoteAliasRequest,
): { refusal: string | null; aliases: string[] } {
  const [name, alias] = [request.name.trim(), request.alias.trim()];
  if (name === '' || alias === '')
    return { refusal: 'a promotion needs a record and one of its other names', aliases: [] };
  if (alias === name) return { refusal: `"${name}" is already the main name`, aliases: [] };
  const row = getProfileRow(kind, name);
  if (!row) return { refusal: `there is no ${kind} record named "${name}"`, aliases: [] };
  const aliases = aliasesIn(row);
  // Tested before the alias list, so a name that is both a listed alias and a record of its own
  // gets the advice to combine the two.
  if (getProfileRow(kind, alias)) {
    const refusal = `"${alias}" already has its own ${kind} record, so this is not a rename — combine the two records instead, and choose "${alias}" as the surviving name.`;
    return { refusal, aliases };
  }
  if (aliases.includes(alias)) return { refusal: null, aliases };
  const refusal = `"${alias}" is not one of "${name}"'s other names — add it to this record's other names first, then promote it.`;
  return { refusal, aliases };
}

/** A record's main name and one of its aliases change places. */
export function promoteAlias(kind: MergeSubjectKind, request: PromoteAliasRequest): PromoteOutcome {
  const { refusal } = checkPromoteAlias(kind, request);
  if (refusal) throw new Error(refusal);
  const [name, alias, runId] = [request.name.trim(), request.alias.trim(), newDecisionRunId('promote')];
  return inTransaction(() => {
    // The rename has to come first: until then no record bears the alias as its name, and the next
    // line adds the old name to that record.
    const renamed = renameSubject(kind, name, alias, runId);
    const { aliases, filled } = keepAsAlias(kind, alias, name);
    // The rename filed its ledger row under the old name, hence `name` and not `alias`. The
    // columns that `keepAsAlias` filled are known only now, so they are added to that row
    // afterwards.
    patchLedgerRow(runId, kind, name, { laterColumns: filled }, Date.now());
    log.info(
      `PROMOTE ALIAS run=${runId} ${kind} "${name}" → "${alias}" aliases=[${aliases.join(', ')}] sites=${renamed.rowsRewritten}`,
    );
    return { runId, survivingName: alias, aliases, renamed, graphRebuildRequired: true };
  });
}

export const promoteAliasInApp = (
  kind: MergeSubjectKind,
  request: PromoteAliasRequest,
): ActResult<'promoted', PromoteOutcome> => ({ promoted: promoteAlias(kind, request), graphRebuildRequired: true });
