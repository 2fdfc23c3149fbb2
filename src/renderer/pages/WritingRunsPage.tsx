import { useState } from 'react';
import type { ReadableRun, RunRootSource, WritingRunListing } from '../../shared/types/writing/writingRun';
import { Page, PageColumn } from '../components/shared/layout/Page';
import { SplitPane } from '../components/shared/layout/SplitPane';
import { Stack } from '../components/shared/layout/Stack';
import { Empty, Loaded } from '../components/shared/status/Loaded';
import { Code, Note } from '../components/shared/status/Note';
import { GenerationView } from '../components/writing/runs/GenerationView';
import { GenerationList, RunList } from '../components/writing/runs/RunList';
import { useGenerationActions } from '../components/writing/runs/useGenerationActions';
import { useRequest } from '../hooks/useRequest';

const PURPOSE = (
  <>
    Prose written by the AI you chose, with the measurements the run recorded. Everything here is a{' '}
    <span className="text-text-strong">proposal</span> — reading one into your bible records what it says without
    blessing any of it, and nothing is part of your book until you accept it.
  </>
);

export function WritingRunsPage() {
  const request = useRequest(() => taleweft.writingRuns.list(), []);
  const listing = request.data?.runs.length ? request.data : null;
  return (
    <Page fill={listing !== null} title="Writing Runs" purpose={PURPOSE}>
      {listing ? (
        <Runs listing={listing} />
      ) : (
        <Loaded request={request} loadingWords="Reading the runs on this machine…">
          {(empty) => <NoRuns {...empty} />}
        </Loaded>
      )}
    </Page>
  );
}

function NoRuns({ root, exists, source }: WritingRunListing & { source: RunRootSource }) {
  return (
    <Empty>
      <Stack>
        <p className="font-semibold text-text-strong">No writing runs found.</p>
        <Note>
          Looked in <Code>{root}</Code>
          {source === 'env' ? (
            <>
              {' '}
              — the path set in <Code>KELMO_WRITING_RUN_OUT</Code>.
            </>
          ) : (
            ' — the default location, inside this app’s data folder.'
          )}
        </Note>
        <Note>
          {exists
            ? 'The folder exists but holds no runs yet.'
            : 'That folder does not exist yet, which is what a machine looks like before its first run.'}
        </Note>
      </Stack>
    </Empty>
  );
}

/** A run opens on its first generation that has prose. */
const openingOf = (run?: ReadableRun) =>
  run && { run, callIndex: run.generations.find(({ refused }) => !refused)?.callIndex ?? 0 };

function Runs({ listing }: { listing: WritingRunListing }) {
  const [opening, setOpening] = useState(() => openingOf(listing.runs.find((run) => run.readable)));
  const actions = useGenerationActions();
  const side = (
    <>
      <RunList
        listing={listing}
        chosenId={opening?.run.runId}
        onChoose={(run) => run !== opening?.run && setOpening(openingOf(run))}
      />
      {opening && <GenerationList {...opening} onChoose={(callIndex) => setOpening({ ...opening, callIndex })} />}
    </>
  );
  return (
    <SplitPane label="Runs and their generations" side={side}>
      {opening && (
        <PageColumn key={`${opening.run.runId}#${opening.callIndex}`}>
          <GenerationView {...opening} actions={actions} />
        </PageColumn>
      )}
    </SplitPane>
  );
}
