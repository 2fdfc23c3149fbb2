import { useState } from 'react';
import { counted } from '../../../../shared/common/counted';
import type { StrayFile } from '../../../../shared/types/upkeep/storage';
import { mb } from '../../../../shared/upkeep/sizes';
import { Button } from '../../shared/buttons/Button';
import { ConfirmDialog } from '../../shared/dialogs/ConfirmDialog';
import { Callout } from '../../shared/status/Callout';
import { Code } from '../../shared/status/Note';

export function StrayFiles({ files, disabled, onRemove }: { files: StrayFile[]; disabled: boolean; onRemove(): void }) {
  const [isAsking, setAsking] = useState(false);
  const size = mb(files.reduce((sum, { bytes }) => sum + bytes, 0));
  return (
    <>
      <Callout
        title={`${files.length} file(s) in this series’ folder that Taleweft does not use — ${size}`}
        actions={
          <Button small disabled={disabled} onClick={() => setAsking(true)}>
            Delete these files…
          </Button>
        }
      >
        {files.map(({ path, bytes }) => (
          <p key={path}>
            <Code>{path}</Code> — {mb(bytes)}
          </p>
        ))}
      </Callout>
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setAsking}
        title={`Delete ${counted(files.length, 'file')}?`}
        description={`This deletes ${size} from your disk for good, folders with all that is in them. The series does not need any of it, but a copy that you keep there as a backup goes too.`}
        onConfirm={() => {
          setAsking(false);
          onRemove();
        }}
      />
    </>
  );
}
