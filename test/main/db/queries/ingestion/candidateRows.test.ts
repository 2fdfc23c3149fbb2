import { expect, test } from 'vitest';
import { listCandidateIds, listCandidateRows } from '../../../../../src/main/db/queries/ingestion/candidateRows';
import { insertCandidate, markCandidatePromoted } from '../../../../../src/main/db/queries/ingestion/candidates';
import { openRun } from '../../../../../src/main/db/queries/ingestion/ingestionRuns';
import {
  CANDIDATES_A_PAGE,
  type CandidateFilter,
  NO_READING,
  UNFILTERED,
} from '../../../../../src/shared/types/ingestion/candidate';
import { emptySeriesForEachTest } from '../../../emptySeries';

emptySeriesForEachTest();

const PROP = { candidateType: 'prop', qualityGrade: 'low', relevanceGrade: 'low' } as const;

test.each<[Partial<CandidateFilter>, string[]]>([
  [{}, ['Mara', 'oar', 'Zed', 'Éowyn']],
  [{ sort: 'title' }, ['Éowyn', 'Mara', 'oar', 'Zed']],
  [{ sort: 'type' }, ['Mara', 'oar', 'Éowyn', 'Zed']],
  [{ status: 'pending', type: 'prop' }, ['Éowyn']],
  [{ quality: 'low', relevance: 'medium' }, ['Zed']],
  [{ search: ' éO ' }, ['Éowyn']],
  [{ reading: 'run' }, ['Mara']],
  [{ reading: NO_READING }, ['oar', 'Zed', 'Éowyn']],
])('the review list with %o', (filter, titles) => {
  openRun({ id: 'run', kind: 'ingest' });
  insertCandidate({ ...PROP, title: 'Éowyn', runId: 'a run that is gone' });
  insertCandidate({ ...PROP, title: 'Zed', status: 'blocked', relevanceGrade: 'medium' });
  insertCandidate({ ...PROP, title: 'oar', candidateType: 'location', qualityGrade: 'medium', status: 'approved' });
  insertCandidate({ ...PROP, title: 'Mara', candidateType: 'character', qualityGrade: 'high', runId: 'run' });
  expect(listCandidateRows(filter)).toMatchObject({
    rows: titles.map((title) => ({ title })),
    matching: titles.length,
    counts: { all: 4, pending: 2, blocked: 1, approved: 1 },
    types: ['character', 'location', 'prop'],
    awaitingPromotion: 1,
  });
});

test('what a promotion has left behind comes first among the approved, in each order', () => {
  const approved = { ...PROP, status: 'approved' } as const;
  markCandidatePromoted(insertCandidate({ ...approved, title: 'Anchor', qualityGrade: 'high' }));
  insertCandidate({ ...approved, title: 'Oar' });
  for (const sort of ['grade', 'title', 'type'] as const) {
    const { rows } = listCandidateRows({ status: 'approved', sort });
    expect(rows.map(({ title }) => title)).toEqual(['Oar', 'Anchor']);
  }
});

test('a page goes on where the one before ended, and one past the end is the last', () => {
  const titles = Array.from({ length: 1001 }, (_, at) => `Oar ${1000 + ((at * 37) % 1001)}`);
  for (const title of titles) insertCandidate({ ...PROP, title });
  const titlesOn = (page: number, filter = {}) => listCandidateRows(filter, page).rows.map(({ title }) => title);
  const secondPage = (all: string[]) => all.slice(CANDIDATES_A_PAGE, 2 * CANDIDATES_A_PAGE);
  expect(titlesOn(1)).toEqual(secondPage(titles));
  expect(titlesOn(1, { sort: 'title' })).toEqual(secondPage([...titles].sort()));
  expect(titlesOn(99)).toEqual(titles.slice(-1));
});

test('"Select all" leaves out what was merged into another, unless that is what the list shows', () => {
  const merged = insertCandidate({ ...PROP, title: 'Oar', status: 'superseded' });
  const kept = insertCandidate({ ...PROP, title: 'Oars' });
  const idsOf = (given: Partial<CandidateFilter>) => {
    const ids = listCandidateIds({ ...UNFILTERED, ...given });
    expect(listCandidateRows(given).selectable).toBe(ids.length);
    return ids;
  };
  expect(idsOf({ search: 'oar' })).toEqual([kept]);
  expect(idsOf({ status: 'superseded' })).toEqual([merged]);
});
