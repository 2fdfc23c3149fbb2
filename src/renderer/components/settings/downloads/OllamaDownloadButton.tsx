import type { PullProgress } from '../../../../shared/types/ai/localModels';
import { useAction } from '../../../hooks/useAction';
import { startDownload, useModelDownloads } from '../../../stores/modelDownloads';
import { Button } from '../../shared/buttons/Button';
import { Stack } from '../../shared/layout/Stack';
import { Note } from '../../shared/status/Note';
import { ProgressBar } from '../../shared/status/ProgressBar';
import { ResultLine } from '../../shared/status/ResultLine';

/** In decimal units, as the library gives them. */
export const downloadSize = (bytes: number): string =>
  bytes < 1e9 ? `${Math.round(bytes / 1e6)} MB` : `${(bytes / 1e9).toFixed(1)} GB`;

function progressWords(progress?: PullProgress): string {
  if (!progress) return '…';
  const { stage, completed, total } = progress;
  if (!total || completed === undefined) return ` — ${stage}`;
  return ` — ${Math.floor((completed * 100) / total)}% of ${downloadSize(total)}`;
}

/** Every control of one model shows the same download. */
export function OllamaDownloadButton({
  model,
  label = 'Download',
  takesOver = false,
}: {
  model: string;
  label?: string;
  /** It stands in for a full-sized button that was just pressed, and takes its size and the focus. */
  takesOver?: boolean;
}) {
  const download = useModelDownloads((all) => all.get(model));
  const cancel = useAction(() => taleweft.ollama.cancelPull(model));
  if (download?.state === 'done') return <ResultLine ok>{`${model} is on this computer.`}</ResultLine>;

  const running = download?.state === 'running' ? download : null;
  const { completed, total = 0 } = running?.progress ?? {};
  const message = download?.state === 'idle' ? download.message : cancel.failure;
  // One button starts and cancels, so the focus stays on it. The second click of a double click is not a cancel.
  return (
    <div className={download ? 'basis-full' : ''}>
      <Stack>
        <div className="flex items-center gap-4">
          {running && (
            <div className="min-w-0 grow space-y-1.5">
              <Note tone="plain">{`Downloading ${model}${progressWords(running.progress)}`}</Note>
              {completed !== undefined && <ProgressBar label={`Downloading ${model}`} done={completed} total={total} />}
            </div>
          )}
          <Button
            small={!takesOver || running !== null}
            autoFocus={takesOver}
            onClick={({ detail: clicks }) => (running ? clicks < 2 && cancel.run() : startDownload(model))}
          >
            {running ? 'Cancel' : label}
          </Button>
        </div>
        {message && (
          <Note tone="danger" role="alert">
            {message}
          </Note>
        )}
      </Stack>
    </div>
  );
}
