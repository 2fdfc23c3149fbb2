import { type ComponentProps, useMemo } from 'react';
import type { MergeSubjectKind } from '../../../../shared/types/identity/identity';
import { useWritingStore } from '../../../stores/writingStore';
import { AbsorbControl } from '../../identity/AbsorbControl';
import { DisownControl } from '../../identity/DisownControl';
import { MergeIntoControl } from '../../identity/MergeIntoControl';
import { PromoteAliasControl } from '../../identity/PromoteAliasControl';

const LISTS = { character: 'characters', location: 'locations', prop: 'props' } as const;

/**
 * What can be ruled about who or what a stored record is; a prop can only be merged. Each act takes effect at once and
 * may leave no record of this name, so `onDone` closes the editor.
 */
export function IdentityControls({
  kind,
  name,
  onDone,
  onDeclarePersona,
}: Pick<ComponentProps<typeof AbsorbControl>, 'onDeclarePersona'> & {
  kind: MergeSubjectKind;
  name: string;
  onDone(): void;
}) {
  const store = useWritingStore.getState();
  const records: readonly { name: string; aliases: string[] }[] = useWritingStore((state) => state[LISTS[kind]]);
  const candidates = useMemo(() => records.map((record) => record.name), [records]);
  const subject = { currentName: name, candidates };
  return (
    <section aria-label="Identity" className="flex flex-wrap gap-3 border-t border-border pt-4">
      <MergeIntoControl
        kind={kind}
        {...subject}
        onMerge={(from, into) => store.mergeSubject(kind, from, into).then(onDone)}
      />
      {kind !== 'prop' && (
        <>
          <AbsorbControl
            kind={kind}
            {...subject}
            onAbsorb={(request) => store.absorbSubject(kind, request).then(onDone)}
            onDeclarePersona={onDeclarePersona}
          />
          <DisownControl
            kind={kind}
            {...subject}
            onDisown={(request) => store.disownSubject(kind, request).then(onDone)}
          />
          <PromoteAliasControl
            kind={kind}
            currentName={name}
            aliases={records.find((record) => record.name === name)?.aliases ?? []}
            onPromote={(alias) => store.promoteAlias(kind, { name, alias }).then(onDone)}
          />
        </>
      )}
    </section>
  );
}
