import { useState } from 'react';
import { type CanonState, ORIGINS, originWord, type QueueView } from '../../../../shared/facts/ratificationWords';
import { kindInWords } from '../../../../shared/history/fieldLabels';
import { BIBLE_SUBJECT_KINDS, type BibleSubjectKind } from '../../../../shared/types/facts/bible';
import type { RatificationFilter } from '../../../../shared/types/facts/facts';
import type { SubjectQueueFilter } from '../../../../shared/types/facts/subjectQueue';
import { Choice } from '../../shared/fields/Choice';
import { Field } from '../../shared/fields/Field';
import { Segments } from '../../shared/fields/Segments';
import { Toolbar } from '../../shared/layout/Toolbar';

const CANON_HINTS: Record<QueueView, { proposal: string; canon: string }> = {
  facts: {
    proposal:
      'Facts waiting for you to accept them — an AI wrote them to your brief, and nothing they say has been blessed.',
    canon: 'Facts already accepted as part of your world.',
  },
  subjects: {
    proposal: 'Subjects a reading of your material brought into being and you have not accepted yet.',
    canon: 'Subjects already part of your world.',
  },
};

const SUPPORTS = [
  { value: 'any', label: 'any support', hint: 'Every fact, whatever its support.' },
  {
    value: 'no-citation',
    label: 'no citation',
    hint: 'Only facts whose support contains no citation — they rest on context rows, which record where the reasoning came from rather than proving the claim. This is a correct state, not a broken one.',
  },
] as const;

const asOptions = <Value extends string>(values: readonly Value[]) => values.map((value) => ({ value, label: value }));

interface Filtering<Filter> {
  filter: Filter;
  onChange(filter: Filter): void;
}

export function FactFilters({ filter, onChange }: Filtering<RatificationFilter>) {
  const change = (changes: RatificationFilter) => onChange({ ...filter, ...changes });
  return (
    <>
      <Toolbar field={<Query placeholder="filter by subject or field…" value={filter.query} onChange={change} />}>
        <Kind
          kinds={BIBLE_SUBJECT_KINDS}
          value={filter.subjectKind}
          onChange={(subjectKind) => change({ subjectKind })}
        />
        <Choice
          hideLabel
          label="Origin"
          value={filter.origin ?? ''}
          options={[
            { value: '', label: 'All origins' },
            ...ORIGINS.map((value) => ({ value, label: originWord(value) })),
          ]}
          onChange={(origin) => change({ origin: origin || undefined })}
        />
      </Toolbar>
      <Toolbar>
        <Segments
          hideLabel
          label="Ratification"
          value={filter.ratifiedState ?? 'unratified'}
          options={asOptions(['unratified', 'ratified', 'all'] as const)}
          onChange={(ratifiedState) => change({ ratifiedState })}
        />
        <Segments
          hideLabel
          label="Support"
          value={filter.support ?? 'any'}
          options={SUPPORTS}
          onChange={(support) => change({ support })}
        />
        <Canon view="facts" value={filter.canonState} onChange={change} />
      </Toolbar>
    </>
  );
}

export function SubjectFilters({
  filter,
  onChange,
  kinds,
}: Filtering<SubjectQueueFilter> & {
  /** Absent while an answer is on its way; those of the last one stay on offer. */
  kinds: BibleSubjectKind[] | undefined;
}) {
  const [offered, setOffered] = useState<BibleSubjectKind[]>([]);
  if (kinds && kinds !== offered) setOffered(kinds);
  const change = (changes: SubjectQueueFilter) => onChange({ ...filter, ...changes });
  return (
    <Toolbar field={<Query placeholder="filter by name…" value={filter.query} onChange={change} />}>
      <Kind kinds={offered} value={filter.kind} onChange={(kind) => change({ kind })} />
      <Canon view="subjects" value={filter.canonState} onChange={change} />
    </Toolbar>
  );
}

function Query({
  placeholder,
  value = '',
  onChange,
}: {
  placeholder: string;
  value: string | undefined;
  onChange(changes: { query: string }): void;
}) {
  return <Field hideLabel label="Filter" {...{ placeholder, value }} onChange={(query) => onChange({ query })} />;
}

function Kind({
  kinds,
  value,
  onChange,
}: {
  kinds: readonly BibleSubjectKind[];
  value: BibleSubjectKind | undefined;
  onChange(kind: BibleSubjectKind | undefined): void;
}) {
  return (
    <Choice
      hideLabel
      label="Kind"
      value={value ?? ''}
      options={[{ value: '', label: 'All kinds' }, ...kinds.map((kind) => ({ value: kind, label: kindInWords(kind) }))]}
      onChange={(kind) => onChange(kind || undefined)}
    />
  );
}

function Canon({
  view,
  value = 'all',
  onChange,
}: {
  view: QueueView;
  value: CanonState | undefined;
  onChange(changes: { canonState: CanonState }): void;
}) {
  return (
    <Segments
      hideLabel
      label="Canon"
      value={value}
      options={[
        { value: 'all', label: 'everything', hint: 'Both.' },
        { value: 'proposal', label: 'proposals', hint: CANON_HINTS[view].proposal },
        { value: 'canon', label: 'canon', hint: CANON_HINTS[view].canon },
      ]}
      onChange={(canonState) => onChange({ canonState })}
    />
  );
}
