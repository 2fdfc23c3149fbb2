import { useNavigate } from 'react-router';
import { emptyQueueNote, type QueueView } from '../../shared/facts/ratificationWords';
import { fieldLabel, kindInWords } from '../../shared/history/fieldLabels';
import { QueueList } from '../components/facts/QueueList';
import { MigrationBanner } from '../components/facts/ratification/MigrationBanner';
import { QueueActions } from '../components/facts/ratification/QueueActions';
import { FactFilters, SubjectFilters } from '../components/facts/ratification/QueueFilters';
import { QueueRow, SubjectRow } from '../components/facts/ratification/QueueRows';
import { type RatificationDesk, useRatificationQueue } from '../components/facts/ratification/useRatificationQueue';
import { Button } from '../components/shared/buttons/Button';
import { Segments } from '../components/shared/fields/Segments';
import { Page } from '../components/shared/layout/Page';
import { Stack } from '../components/shared/layout/Stack';
import { PinnedBar } from '../components/shared/lists/PinnedBar';
import { Loading } from '../components/shared/status/Loading';
import { Note } from '../components/shared/status/Note';

const PURPOSES: Record<QueueView, string> = {
  facts:
    "Bless the tool's reading of the book — many facts at once. Nothing is selected for you; ratifying is always your explicit choice.",
  subjects:
    'Decide which people, places and things belong in your world. Nothing is selected for you; this is always your explicit choice.',
};

const VIEWS = [
  { value: 'facts', label: 'facts', hint: 'Claims about a subject: "Quillan’s occupation is consulting detective."' },
  {
    value: 'subjects',
    label: 'subjects',
    hint: 'The subjects themselves: does this person, place or thing belong in your world at all?',
  },
] as const;

/** Where the author vouches for what a reading has put into the bible, many rows at a time. */
export function RatificationQueuePage() {
  const desk = useRatificationQueue();
  const { question, list, ask } = desk;
  const navigate = useNavigate();
  return (
    <Page
      title="Ratification"
      purpose={PURPOSES[question.view]}
      actions={<Segments label="Showing" value={question.view} options={VIEWS} onChange={(view) => ask({ view })} />}
    >
      {question.view === 'facts' && <MigrationBanner desk={desk} />}
      <Stack>
        {question.view === 'facts' ? (
          <FactFilters filter={question.facts} onChange={(facts) => ask({ facts })} />
        ) : (
          <>
            <Note>
              Duplicate names (Quillan beside Edric Quillan) are the{' '}
              <Button tone="link" role="link" onClick={() => navigate('/identity')}>
                Identity Queue
              </Button>
              's job, not this one.
            </Note>
            <SubjectFilters
              filter={question.subjects}
              kinds={list?.view === 'subjects' ? list.kinds : undefined}
              onChange={(subjects) => ask({ subjects })}
            />
          </>
        )}
        <PinnedBar bar={<QueueActions desk={desk} />} hidesList={desk.failure !== null}>
          <Rows desk={desk} />
        </PinnedBar>
      </Stack>
    </Page>
  );
}

function Rows({ desk: { question, list, failure, selection, acceptOne, runBulk } }: { desk: RatificationDesk }) {
  if (!list) return failure ? null : <Loading />;
  const listProps = { selection, empty: emptyQueueNote(question) };
  return list.view === 'facts' ? (
    <QueueList
      {...listProps}
      label="Facts"
      onUsualRuling={() => runBulk({ kind: 'ratification', ids: [...selection.ids], to: true })}
      rows={list.rows}
      labelOf={({ subjectKind, subjectRef, field }) => `Select ${subjectRef} ${fieldLabel(subjectKind, field)}`}
      renderRow={(row) => <QueueRow row={row} attribution={list.attributions.get(row.id)} onAccept={acceptOne} />}
    />
  ) : (
    <QueueList
      {...listProps}
      label="Subjects"
      rows={list.rows}
      labelOf={({ kind, name }) => `Select ${kindInWords(kind)} ${name}`}
      renderRow={(row) => <SubjectRow row={row} />}
    />
  );
}
