import { evidenceLine, type LexiconDraft, LIST_FIELDS, TEXT_FIELDS } from '../../../../shared/records/lexiconWords';
import { changesFrom, laidOver, type RecordChanges } from '../../../../shared/records/listChange';
import type { LexiconTermView } from '../../../../shared/types/records/records';
import { useAction } from '../../../hooks/useAction';
import type { CardDraft } from '../../../hooks/useCardDraft';
import { HistoryPanel } from '../../history/HistoryPanel';
import { Button } from '../../shared/buttons/Button';
import { Card } from '../../shared/layout/Card';
import { Badge } from '../../shared/status/Chip';
import { DetailList } from '../../shared/status/DetailList';
import { Failure } from '../../shared/status/Failure';
import { TermForm } from './TermForm';

const NO_SERIES = 'No series is open.';

export function TermCard({
  term,
  drafts,
  showsHistory,
  onShowHistory,
  onChanged,
}: {
  term: LexiconTermView;
  /** Only the fields that she changed: a promotion may have filled the others since the list was read. */
  drafts: CardDraft<RecordChanges<LexiconDraft>>;
  showsHistory: boolean;
  onShowHistory(shows: boolean): void;
  onChanged(news: string): void;
}) {
  const { name, createdAt, updatedAt, factCount, ...storedFields } = term;
  const draft = drafts.of(name);

  const save = useAction(async (fields: RecordChanges<LexiconDraft>) => {
    if (!(await taleweft.lexicon.save(name, fields))) throw new Error(NO_SERIES);
    drafts.end(name);
    onChanged(`Saved “${name}”.`);
  }, 'Save');
  const remove = useAction(async () => {
    if (!(await taleweft.lexicon.remove(name))) throw new Error(NO_SERIES);
    onChanged(`Removed “${name}” from the lexicon. It waits in the Writer’s Room, under Deleted, if you want it back.`);
  }, 'Remove');
  function restored(): void {
    onShowHistory(false);
    onChanged(`Restored “${name}”.`);
  }

  const actions = draft ? (
    <>
      <Button small disabled={save.busy} onClick={() => drafts.end(name)}>
        Cancel
      </Button>
      <Button key="save" small tone="primary" busy={save.busy && 'Saving…'} onClick={() => save.run(draft)}>
        Save
      </Button>
    </>
  ) : (
    <>
      <Button small tone="quiet" onClick={() => drafts.begin(name, {})}>
        Edit
      </Button>
      <Button
        small
        tone="quiet"
        hint="Every save of this term since it was created"
        onClick={() => onShowHistory(!showsHistory)}
      >
        {showsHistory ? 'Hide History' : 'History'}
      </Button>
      <Button small tone="quiet" onClick={() => remove.run()}>
        Remove
      </Button>
    </>
  );

  return (
    <Card title={<TermHead {...term} />} actions={actions}>
      <Failure sentence={draft ? save.failure : remove.failure} />
      {draft ? (
        <TermForm
          draft={laidOver(storedFields, draft)}
          onChange={(changes) => drafts.change({ ...draft, ...changesFrom(storedFields, changes) })}
        />
      ) : (
        <TermDetails {...storedFields} />
      )}
      {!draft && showsHistory && (
        <div className="border-t border-border pt-4">
          <HistoryPanel kind="lexicon" subjectRef={name} onRestored={restored} />
        </div>
      )}
    </Card>
  );
}

const TermHead = ({ name, termType, partOfSpeech, factCount }: LexiconTermView) => (
  <>
    <div className="flex flex-wrap items-baseline gap-x-3">
      <h2 className="font-serif text-lg">{name}</h2>
      {termType && <Badge>{termType}</Badge>}
      {partOfSpeech && <i className="text-sm font-normal text-muted">{partOfSpeech}</i>}
    </div>
    <p className="text-sm font-normal text-muted">{evidenceLine(factCount)}</p>
  </>
);

const TermDetails = (term: LexiconDraft) => (
  <DetailList
    details={[
      ...TEXT_FIELDS.map(({ field, label }) => ({ label, value: term[field] })),
      ...LIST_FIELDS.map(({ field, label }) => ({ label, value: term[field].join(', ') })),
    ]}
  />
);
