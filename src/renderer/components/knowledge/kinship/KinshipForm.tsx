/*
 * Lets the user put together a kinship query: a starting filter, then an ordered list of ties to
 * follow. KinshipForm alone holds the drafts; the parts below it show what they are given and
 * report changes upwards, where these are merged into a new draft. Nothing is turned into a query
 * until the button or Enter calls run. Start and Step share the same fields for a person and for a
 * tie.
 */
import { useRef, useState } from 'react';
import {
  BLANK_START,
  blankDraft,
  type StartDraft,
  type StepDraft,
  type TieDraft,
  toQuery,
} from '../../../../shared/knowledge/kinshipForm';
import type { KinshipQuerySpec } from '../../../../shared/types/knowledge/kinshipQuery';
import type { Gender, RelationshipType } from '../../../../shared/types/records/vocabulary';
import { Button } from '../../shared/buttons/Button';
import { Choice } from '../../shared/fields/Choice';
import { Field } from '../../shared/fields/Field';
import { Tick } from '../../shared/fields/Tick';
import { Card } from '../../shared/layout/Card';
import { Toolbar } from '../../shared/layout/Toolbar';
import { Note } from '../../shared/status/Note';

/**
 * What the choices offer. The type or gender itself goes into the draft, while the label is only
 * shown.
 */
export interface Vocabulary {
  types: readonly RelationshipType[];
  genders: readonly Gender[];
}

/** A part of the form, and what it changes. */
interface Editing<Draft> {
  vocabulary: Vocabulary;
  draft: Draft;
  /**
   * Takes just the fields that changed. The owner spreads them over the draft it has, so reporting
   * a new name leaves the gender and the occupation as they were.
   */
  onChange(changes: Partial<Draft>): void;
  /** Enter in a text box runs the query. */
  onEnter(): void;
}

const ROW = 'flex flex-wrap items-center gap-x-3 gap-y-2 text-sm';

/** Who to start from, and which ties to follow from there. */
export function KinshipForm({
  vocabulary,
  busy,
  onRun,
}: {
  vocabulary: Vocabulary;
  busy: boolean;
  /**
   * Gets a finished query, also when there are no steps; that one just filters characters.
   */
  onRun(query: KinshipQuerySpec): void;
}) {
  const [start, setStart] = useState(BLANK_START);
  // The order of the array is the order in which the ties are followed. The id is there for
  // React's key, and the number on the screen comes from the position instead.
  const [steps, setSteps] = useState<(StepDraft & { id: number })[]>([]);
  // A ref, because a change of it needs no redraw. Ids are never used again: after steps 1 and 2,
  // with 2 removed, the next one is 3, so React can't take the new step for the old one and carry
  // over the state of its fields.
  const lastId = useRef(0);
  // Reads the drafts of the latest render, so an edit reported through onChange is in the query
  // once the form has been drawn again.
  const run = (): void => onRun(toQuery(start, steps));

  // Each step gets a draft of its own from blankDraft. The counter goes up first, so the first id
  // is 1.
  function addStep(): void {
    lastId.current += 1;
    setSteps([...steps, { ...blankDraft(), id: lastId.current }]);
  }

  // Every edit replaces objects and never changes them in place, which also keeps the shared
  // BLANK_START blank. A step is removed by identity: without the second of three, the third is
  // numbered 2 but keeps its id, and with it its fields.
  return (
    <div className="space-y-8">
      <Start
        vocabulary={vocabulary}
        draft={start}
        onChange={(changes) => setStart({ ...start, ...changes })}
        onEnter={run}
      />
      <Card bare title="Then follow…">
        {steps.length === 0 && (
          <Note>No steps yet — the query will just filter characters. Add a step to cross a relationship.</Note>
        )}
        {steps.length > 0 && (
          <Note>
            The type says what the person before the step is: from somebody to the children, choose “Parent”; to the
            parents, “Child”.
          </Note>
        )}
        {steps.map((step, at) => (
          <Step
            key={step.id}
            number={at + 1}
            vocabulary={vocabulary}
            draft={step}
            onChange={(changes) => setSteps(steps.with(at, { ...step, ...changes }))}
            onEnter={run}
            onRemove={() => setSteps(steps.filter((other) => other !== step))}
          />
        ))}
        <Toolbar
          end={
            <Button tone="primary" busy={busy && 'Running…'} onClick={run}>
              Run query
            </Button>
          }
        >
          <Button onClick={addStep}>+ Add step</Button>
        </Toolbar>
      </Card>
    </div>
  );
}

/**
 * Only the name is handled here. The whole draft and its onChange go on to PersonFields and
 * TieChoices, which each read and report their own part of it.
 */
function Start(editing: Editing<StartDraft>) {
  const { draft, onChange, onEnter } = editing;
  return (
    <Card bare title="Start from characters who…">
      <div className={ROW}>
        <PersonFields {...editing} />
        <div className="grow basis-40">
          <Field
            hideLabel
            label="Name"
            placeholder="name contains…"
            value={draft.name}
            onChange={(name) => onChange({ name })}
            onEnter={onEnter}
          />
        </div>
      </div>
      <div className={ROW}>
        …and who have a tie of type
        <TieChoices {...editing} anyType="any" />
      </div>
      <Note>
        A qualifying tie describes the person you are asking about; the steps below then start from<em> them</em>, not
        from whoever the tie points at.
      </Note>
    </Card>
  );
}

/**
 * Number and onRemove are taken off first, so that what remains is just what the shared fields
 * expect. The number is for display and for the labels; removal doesn't depend on it, since the
 * parent's onRemove already knows its step.
 */
function Step({ number, onRemove, ...editing }: Editing<StepDraft> & { number: number; onRemove(): void }) {
  return (
    <fieldset aria-label={`Step ${number}`} className="flex min-w-0 items-start gap-3 border-b border-border pb-4">
      <span className="pt-2 text-sm text-muted tabular-nums">{`${number}.`}</span>
      <div className="min-w-0 grow space-y-2">
        <div className={ROW}>
          <TieChoices {...editing} anyType="any tie" />
          <Tick
            label="include implied"
            checked={editing.draft.followImplied}
            onChange={(followImplied) => editing.onChange({ followImplied })}
          />
        </div>
        <div className={ROW}>
          to someone
          <PersonFields {...editing} />
        </div>
      </div>
      <Button tone="quiet" hint={`Remove step ${number}`} onClick={onRemove}>
        Remove
      </Button>
    </fieldset>
  );
}

/**
 * Type and category are set independently: choosing one neither narrows the list of the other nor
 * clears it. The first option of each lifts the restriction, and anyType words it to suit the
 * sentence around it.
 */
function TieChoices({ vocabulary: { types }, draft, onChange, anyType }: Editing<TieDraft> & { anyType: string }) {
  // There is no separate list of categories, so they are gathered from the types: family, work,
  // family gives family and work. Types without a category add nothing. The sort works on a fresh
  // array and leaves the vocabulary's order alone.
  const categories = [...new Set(types.map(({ category }) => category))].filter(Boolean).sort();
  return (
    <>
      <Choice
        hideLabel
        label="Type of tie"
        value={draft.type}
        options={[{ value: '', label: anyType }, ...types.map(({ type, label }) => ({ value: type, label }))]}
        onChange={(type) => onChange({ type })}
      />
      <Choice
        hideLabel
        label="Category of tie"
        value={draft.category}
        options={[{ value: '', label: 'any category' }, ...categories.map((value) => ({ value, label: value }))]}
        onChange={(category) => onChange({ category })}
      />
    </>
  );
}

/**
 * Asks of the draft only a gender and an occupation, which is why the start and the steps can both
 * use it. Enter counts in the text box alone; the choice of gender just reports its change.
 */
function PersonFields({ vocabulary, draft, onChange, onEnter }: Editing<{ gender: string; occupation: string }>) {
  const genders = vocabulary.genders.map(({ gender, label }) => ({ value: gender, label }));
  return (
    <>
      <Choice
        hideLabel
        label="Gender"
        value={draft.gender}
        options={[{ value: '', label: 'any gender' }, ...genders]}
        onChange={(gender) => onChange({ gender })}
      />
      <div className="grow basis-40">
        <Field
          hideLabel
          label="Occupation"
          placeholder="occupation contains…"
          value={draft.occupation}
          onChange={(occupation) => onChange({ occupation })}
          onEnter={onEnter}
        />
      </div>
    </>
  );
}
