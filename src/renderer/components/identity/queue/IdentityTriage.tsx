import { useState } from 'react';
import { unwrapIpcMessage } from '../../../../shared/ai/runOutcome';
import { shownByFilter } from '../../../../shared/identity/queueWords';
import { triageCountLine, triageWords } from '../../../../shared/identity/triageWords';
import {
  TRIAGE_KINDS,
  type TriageCounts,
  type TriageEntry,
  type TriageKind,
} from '../../../../shared/types/identity/nameTriage';
import { useRequest } from '../../../hooks/useRequest';
import { Segments } from '../../shared/fields/Segments';
import { Section } from '../../shared/layout/Section';
import { ListSearch } from '../../shared/lists/ListSearch';
import { useLongListFilter } from '../../shared/lists/useLongListFilter';
import { VirtualList } from '../../shared/lists/VirtualList';
import { Failure } from '../../shared/status/Failure';
import { Empty, Loaded } from '../../shared/status/Loaded';
import { Note } from '../../shared/status/Note';
import { TriageRow } from './TriageRow';
import type { Rule } from './useIdentityQueue';

const kindsWith = (counts: TriageCounts | null) =>
  TRIAGE_KINDS.map((kind) => ({ value: kind, label: triageWords(kind).many, count: counts?.[kind] }));

async function readTriage(kind: TriageKind) {
  const [entries, names] = await Promise.all([
    taleweft.writing.listTriage(kind),
    taleweft.writing.listRecordNames(kind),
  ]);
  return { entries, names };
}

/** Single names that may be wrong: those without a record, and records whose name may not be one person or place. */
export function IdentityTriage({
  counts,
  refreshKey,
  rule,
}: {
  counts: TriageCounts | null;
  refreshKey: number;
  rule: Rule;
}) {
  const [kind, setKind] = useState<TriageKind>('character');
  const request = useRequest(() => readTriage(kind), [kind], [refreshKey]);
  const { noun, being } = triageWords(kind);
  return (
    <Section
      title="Names still to sort out"
      note={
        <>
          {`Two things end up here: names the story uses that have no ${noun} record, and ${noun} records whose name may not be one ${being}. `}
          <em>This is not a list of mistakes — it is the work, hardest first.</em> Most of these names are fine.
        </>
      }
      actions={
        <Segments<TriageKind>
          hideLabel
          label="Kind of name"
          value={kind}
          options={kindsWith(counts)}
          onChange={setKind}
        />
      }
    >
      <Loaded request={request} loadingWords="Reading the bible…">
        {({ entries, names }) => <TriageList key={kind} {...{ kind, entries, names, rule }} />}
      </Loaded>
    </Section>
  );
}

function TriageList({
  kind,
  entries,
  names,
  rule,
}: {
  kind: TriageKind;
  entries: readonly TriageEntry[];
  names: readonly string[];
  rule: Rule;
}) {
  const { rows, query, box } = useLongListFilter(entries, 0, ({ ref }) => ref);
  const [open, setOpen] = useState<string | null>(null);
  const [failed, setFailed] = useState<{ ref: string; sentence: string } | null>(null);
  const { many, being } = triageWords(kind);

  async function sortOut(ref: string, write: () => Promise<unknown>): Promise<void> {
    setFailed(null);
    try {
      await rule(write);
    } catch (problem) {
      setFailed({ ref, sentence: unwrapIpcMessage(problem) });
      throw problem;
    }
    // The author may be at the next name by now.
    setOpen((last) => (last === ref ? null : last));
  }
  // A failure is said in the control that was pressed, unless that is no longer there to say it.
  const isOffRow = failed !== null && !rows.some(({ ref }) => ref === failed.ref && ref === open);

  return (
    <>
      {isOffRow && <Failure sentence={`“${failed.ref}”: ${failed.sentence}`} />}
      <Note>
        {triageCountLine(entries, kind)}
        <span role="status">{shownByFilter(rows.length, entries.length)}</span>
      </Note>
      {box ? (
        <ListSearch label="Search the names to sort out" placeholder="Search a name…" {...box} />
      ) : (
        <Empty>
          {`Nothing to sort out for ${many} in this series — every name the story uses has a record, and no record’s name looks like more than one ${being}.`}
        </Empty>
      )}
      {box && rows.length === 0 && (
        <Empty>
          {`No name here matches “${query.trim()}”. ${entries.length.toLocaleString()} are still waiting — clear the search to see them.`}
        </Empty>
      )}
      {rows.length > 0 && (
        <VirtualList
          label="Names to sort out"
          rows={rows}
          rowKey={({ ref }) => ref}
          chosen={open}
          renderRow={(entry) => (
            <TriageRow
              {...{ kind, entry, names }}
              isOpen={entry.ref === open}
              onToggle={() => setOpen(entry.ref === open ? null : entry.ref)}
              onSortOut={(write) => sortOut(entry.ref, write)}
            />
          )}
        />
      )}
    </>
  );
}
