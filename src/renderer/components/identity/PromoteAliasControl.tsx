import { useState } from 'react';
import { SUBJECT_NOUN } from '../../../shared/identity/identityWords';
import type { TriageKind } from '../../../shared/types/identity/nameTriage';
import { useAction } from '../../hooks/useAction';
import { useMayCloseEditor } from '../../hooks/useUnsavedParts';
import { Button } from '../shared/buttons/Button';
import { Failure } from '../shared/status/Failure';
import { Note } from '../shared/status/Note';

/** Makes one of a record's other names its main name. It needs no confirmation: the same press takes it back. */
export function PromoteAliasControl({
  kind,
  currentName,
  aliases,
  onPromote,
}: {
  kind: TriageKind;
  currentName: string;
  aliases: readonly string[];
  onPromote(alias: string): Promise<unknown>;
}) {
  const [pressed, setPressed] = useState('');
  const mayClose = useMayCloseEditor(currentName);
  const promote = useAction(async (alias: string) => {
    setPressed(alias);
    return (await mayClose()) && onPromote(alias);
  });
  if (aliases.length === 0) return null;
  return (
    <div className="w-full space-y-2 pt-2">
      <Note>
        {`This ${SUBJECT_NOUN[kind]} is also known as the names below. Any of them can become the main name — “${currentName}” is then kept as one of the other names, so you can change your mind again later.`}
      </Note>
      <ul className="divide-y divide-border">
        {[...new Set(aliases)].map((alias) => (
          <li key={alias} className="flex items-center justify-between gap-3 py-1.5">
            <span className="min-w-0 font-serif wrap-anywhere text-text-strong">{`“${alias}”`}</span>
            <Button
              small
              tone="quiet"
              disabled={promote.busy && alias !== pressed}
              busy={promote.busy && alias === pressed && 'Renaming…'}
              onClick={() => void promote.run(alias)}
            >
              Make this the main name
            </Button>
          </li>
        ))}
      </ul>
      <Failure sentence={promote.failure} />
    </div>
  );
}
