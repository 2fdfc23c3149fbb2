/*
 * Draws the choices for joining two records: which name survives, and which value stands for each
 * contested column. The components keep no state of their own. They read `choice` and `preview`
 * from their props and hand changes back through `onChange`, so the caller must store them for a
 * radio to move. `CitedNames` takes no input and only shows where each of the two names is used.
 */
import { counted } from '../../../shared/common/counted';
import {
  type AbsorbChoice,
  aliasesAfterLine,
  citedLine,
  contestCountLine,
  fieldLabel,
  noOfferReason,
  shortContestedValue,
} from '../../../shared/identity/identityWords';
import type { AbsorbPreview, ContestedColumn } from '../../../shared/types/identity/identityActs';
import { Radios } from '../shared/fields/Radios';
import { Stack } from '../shared/layout/Stack';
import { Badge } from '../shared/status/Chip';
import { Note } from '../shared/status/Note';

interface ChoosingProps {
  preview: AbsorbPreview;
  choice: AbsorbChoice;
  /**
   * Gets only the part that changed. `AbsorbForm` lays it over the values already chosen, so
   * whatever is left out stays as it was.
   */
  onChange(part: Partial<AbsorbChoice>): void;
  disabled: boolean;
}

/**
 * These strings index `choice`, `citedAt`, `stamps` and `labels`, so they must match those keys.
 * Their order is also the order on screen.
 */
const SIDES = ['keep', 'absorb'] as const;

export function SurvivorChoice({ preview, choice, onChange, disabled }: ChoosingProps) {
  // `name` is empty until a survivor is picked, which keeps the line about aliases hidden until
  // then.
  const { keep, absorb, name } = choice;
  const renames = <span className="text-warning-text">— renames this record everywhere it appears</span>;
  return (
    <Stack>
      <Radios
        label="Which name survives?"
        options={[
          { value: keep, label: `“${keep}”` },
          { value: absorb, label: `“${absorb}”`, note: renames },
        ]}
        value={name}
        onChange={(survivor) => onChange({ name: survivor })}
        disabled={disabled}
      />
      {name && <Note>{aliasesAfterLine(choice, preview)}</Note>}
      {preview.aliasesNow.length > 0 && <Note>{`Already recorded here: ${preview.aliasesNow.join(', ')}.`}</Note>}
    </Stack>
  );
}

export function CitedNames({ preview: { citedAt, stamps }, choice }: Pick<ChoosingProps, 'preview' | 'choice'>) {
  return (
    <fieldset className="min-w-0 space-y-1">
      <legend className="text-sm font-medium">Where the manuscript speaks each name</legend>
      {SIDES.map((side) => (
        <Note key={side}>
          {`“${choice[side]}” — ${citedLine(citedAt[side])} Named in ${counted(stamps[side], 'scene')}.`}
        </Note>
      ))}
    </fieldset>
  );
}

/** A suggestion is only marked: every field begins on the kept record's value. */
export function ContestedFields(props: ChoosingProps) {
  const { contested } = props.preview;
  // Fields with a suggestion get 0 and the others 1, and the stable sort keeps the order within
  // each group: none, keep, none, absorb gives keys 1, 0, 1, 0 and so the second, fourth, first
  // and third field. `toSorted` returns a copy, so the preview's own array is left alone.
  const suggestedFirst = contested.toSorted((one, other) => Number(!one.suggested) - Number(!other.suggested));
  return (
    <div className="space-y-4 border-t border-border pt-5">
      <Stack>
        <Note tone="plain">
          These fields hold different values on the two records. Choose which value the combined record keeps. The whole
          act can be undone from the Identity screen.
        </Note>
        <Note>{contestCountLine(contested)}</Note>
      </Stack>
      {suggestedFirst.map((field) => (
        <ContestedField key={field.column} field={field} {...props} />
      ))}
    </div>
  );
}

function ContestedField({ field, choice, onChange, disabled }: ChoosingProps & { field: ContestedColumn }) {
  const { column, keepValue, absorbValue, suggested, klass, why } = field;
  const labels = {
    keep: `“${shortContestedValue(keepValue)}” — from “${choice.keep}”, this record`,
    absorb: `“${shortContestedValue(absorbValue)}” — from “${choice.absorb}”`,
  };
  // `prefer` lists the columns where the absorbed record's value wins; a column not in it stays
  // with the kept record. Taking the column out before adding it again prevents duplicates: with
  // `age, role` and the column `age`, picking keep gives `role`, and picking absorb gives `role,
  // age`.
  const otherColumns = choice.prefer.filter((preferred) => preferred !== column);
  return (
    <Radios
      label={
        <>
          <span className="font-semibold text-text-strong">{fieldLabel(column)}</span>
          {!suggested && <span className="font-normal text-muted">{` — ${noOfferReason(klass)}`}</span>}
        </>
      }
      options={SIDES.map((side) => ({
        value: side,
        label: labels[side],
        note: side === suggested && <SuggestedTag why={why} />,
      }))}
      value={choice.prefer.includes(column) ? 'absorb' : 'keep'}
      onChange={(side) => onChange({ prefer: side === 'absorb' ? [...otherColumns, column] : otherColumns })}
      disabled={disabled}
    />
  );
}

const SuggestedTag = ({ why }: { why: string }) => (
  <>
    <Badge tone="accent">suggested</Badge> {why}
  </>
);
