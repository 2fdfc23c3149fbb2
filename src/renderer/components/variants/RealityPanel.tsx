import { rollUpLine } from '../../../shared/knowledge/rollUpLine';
import { isNarrowed } from '../../../shared/records/variantGroups';
import type { VariantGroup, VariantRollUp } from '../../../shared/types/records/variants';
import { useRealityStore } from '../../stores/realityStore';
import { Button, type ButtonProps } from '../shared/buttons/Button';
import { Caption } from '../shared/layout/Caption';
import { FloatingPanel } from '../shared/layout/FloatingPanel';
import { Note } from '../shared/status/Note';

export interface RealitySection {
  label: string;
  groups: readonly VariantGroup[];
  emptyHint: string;
}

/** Narrows the graph and the timeline to one version of a figure, place or scene. It floats over the drawing. */
export function RealityPanel({
  rollUp,
  sections,
  onClose,
}: {
  rollUp: VariantRollUp | null;
  sections: readonly RealitySection[];
  onClose?(): void;
}) {
  const { selection, clearAll } = useRealityStore();
  const groups = sections.flatMap((section) => section.groups);
  const chosen = groups.filter((group) => isNarrowed(group, selection)).length;
  return (
    <FloatingPanel
      title="Realities"
      corner="top-right"
      onClose={onClose}
      note={
        <>
          <Note>{rollUp ? rollUpLine(rollUp) : 'Counting…'}</Note>
          {chosen > 0 && <Note tone="nonCanon">{`Filtered to one reality in ${chosen} of ${groups.length}.`}</Note>}
        </>
      }
      footer={
        <Button small hint="Show every variant of everything, on both surfaces" onClick={clearAll}>
          All realities
        </Button>
      }
    >
      {sections.map(({ label, groups, emptyHint }) => (
        <div key={label} className="space-y-2">
          <Caption>{label}</Caption>
          {groups.length === 0 && <Note>{emptyHint}</Note>}
          {groups.map((group) => (
            <GroupChoice key={group.key} group={group} />
          ))}
        </div>
      ))}
    </FloatingPanel>
  );
}

function GroupChoice({ group }: { group: VariantGroup }) {
  const { key, title, members } = group;
  const { selection, choose, clearGroup } = useRealityStore();
  return (
    <fieldset aria-label={title} className="min-w-0 space-y-2 rounded-sm border border-border p-2.5">
      <p className="flex items-baseline justify-between gap-3">
        <span className="font-serif wrap-anywhere text-text-strong">{title}</span>
        <span className="shrink-0 text-xs text-muted">{`${members.length} variants`}</span>
      </p>
      <div className="flex flex-wrap gap-1.5">
        <MemberButton aria-pressed={!isNarrowed(group, selection)} onClick={() => clearGroup(key)}>
          All
        </MemberButton>
        {members.map(({ ref, label, display, missing }) => (
          <MemberButton
            key={ref}
            aria-pressed={selection[key] === ref}
            disabled={missing}
            hint={missing ? 'This variant no longer exists' : display}
            onClick={() => choose(key, ref)}
          >
            <span className={`font-serif wrap-anywhere ${missing ? 'line-through' : ''}`}>{label || display}</span>
          </MemberButton>
        ))}
      </div>
    </fieldset>
  );
}

const MemberButton = (props: ButtonProps) => (
  <Button
    small
    tone="quiet"
    className="border-border! aria-pressed:border-special-text! aria-pressed:bg-special-text/10 aria-pressed:text-special-text"
    {...props}
  />
);
