import { counted } from '../../../../shared/common/counted';
import { inWords, STATUS_FILTERS } from '../../../../shared/ingestion/reviewWords';
import { type CandidateListing, NO_READING } from '../../../../shared/types/ingestion/candidate';
import { GRADES } from '../../../../shared/types/ingestion/ingestion';
import { Choice, type Option, optionsOf } from '../../shared/fields/Choice';
import { Segments } from '../../shared/fields/Segments';
import { ListSearch } from '../../shared/lists/ListSearch';
import type { CandidateReview } from './useCandidateReview';

const SORTS = optionsOf({ grade: 'By grade', title: 'By title', type: 'By type' });

const orAny = <Value extends string>(noun: string, options: Option<Value>[]): Option<Value | 'all'>[] => [
  { value: 'all', label: `Any ${noun}` },
  ...options,
];
const grades = (noun: string) =>
  orAny(
    noun,
    GRADES.map((value) => ({ value, label: `${inWords(noun)}: ${value}` })),
  );

export function CandidateFilters({
  review: { filter, changeFilter, listing: request },
  listing: { counts, types, matching },
  readings,
}: {
  review: CandidateReview;
  listing: CandidateListing;
  readings: Option[];
}) {
  const compact = { small: true, hideLabel: true };
  return (
    <div className="flex flex-wrap items-center gap-2 border-b border-border p-3">
      <Segments
        hideLabel
        label="Status"
        value={filter.status}
        options={STATUS_FILTERS.map((value) => ({ value, label: inWords(value), count: counts[value] ?? 0 }))}
        onChange={(status) => changeFilter({ status })}
      />
      <div className="flex grow basis-44">
        <ListSearch
          label="Search the titles"
          placeholder="Search the titles"
          value={filter.search}
          onChange={(search) => changeFilter({ search })}
        />
        {/* Whoever sees has the list itself, which a line here would push down while she types. */}
        <p role="status" className="sr-only">
          {request.data?.filter.search && `${counted(matching, 'candidate')} found.`}
        </p>
      </div>
      <div className="flex flex-wrap gap-2 *:max-w-32">
        <Choice
          {...compact}
          label="Type"
          value={filter.type}
          options={orAny(
            'type',
            types.map((value) => ({ value, label: inWords(value) })),
          )}
          onChange={(type) => changeFilter({ type })}
        />
        <Choice
          {...compact}
          label="Quality"
          value={filter.quality}
          options={grades('quality')}
          onChange={(quality) => changeFilter({ quality })}
        />
        <Choice
          {...compact}
          label="Relevance"
          value={filter.relevance}
          options={grades('relevance')}
          onChange={(relevance) => changeFilter({ relevance })}
        />
        <Choice
          {...compact}
          label="Reading"
          value={filter.reading}
          options={orAny('reading', [{ value: NO_READING, label: 'No reading' }, ...readings])}
          onChange={(reading) => changeFilter({ reading })}
        />
        <Choice
          {...compact}
          label="Order"
          value={filter.sort}
          options={SORTS}
          onChange={(sort) => changeFilter({ sort })}
        />
      </div>
    </div>
  );
}
