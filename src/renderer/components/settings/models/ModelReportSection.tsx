/*
 * Shows the report of known models, grouped by provider, with one search and one sort order shared
 * by the groups. Loading goes through useModelReport, which remembers the first answer of the
 * visit. The check button asks the providers for their lists one after another, gathers a line of
 * text from each, and then reloads the report so that the groups show what the checks found.
 */
import { useRef, useState } from 'react';
import { AI_PROVIDER_LABELS, AI_PROVIDERS, type AiProvider } from '../../../../shared/ai/constants';
import { unwrapIpcMessage } from '../../../../shared/ai/runOutcome';
import type { ModelReport } from '../../../../shared/types/ai/modelReport';
import { useAction } from '../../../hooks/useAction';
import { type Request, useRequest } from '../../../hooks/useRequest';
import { Button } from '../../shared/buttons/Button';
import { Choice, optionsOf } from '../../shared/fields/Choice';
import { Section } from '../../shared/layout/Section';
import { Stack } from '../../shared/layout/Stack';
import { Toolbar } from '../../shared/layout/Toolbar';
import { ListSearch } from '../../shared/lists/ListSearch';
import { Failure } from '../../shared/status/Failure';
import { Note } from '../../shared/status/Note';
import { ModelGroup } from './ModelGroup';
import { type ModelSort, SORT_WORDS } from './modelRows';

/** The first answer marks the report seen. Later ones keep its `since`, so that what was new stays new for the visit. */
function useModelReport(): Request<ModelReport> {
  // A ref rather than state: it must outlast renders, but setting it need not cause one.
  const first = useRef<ModelReport>(undefined);
  return useRequest(async () => {
    // On a reload, the first report's since is passed back. If the first answer compared against
    // Monday, a reload still compares against Monday, although the visit has since been marked as
    // seen.
    if (first.current) return taleweft.models.report(first.current.since);
    const report = await taleweft.models.report();
    // Stored before the mark is sent, so a reload from here on takes the branch above. A failed
    // first request stores nothing, and the next try starts afresh.
    first.current = report;
    // Without the mark, the next visit only measures against an older time.
    taleweft.models.reportSeen(report.builtAt).catch(() => undefined);
    // The mark is not awaited, so the report appears without waiting for it.
    return report;
  }, []);
}

/**
 * Settles into a sentence even when the call rejects: the rejection is turned into the same shape
 * as a refused check. One unreachable provider therefore does not stop the loop that calls this.
 */
async function checkProvider(provider: AiProvider): Promise<string> {
  const { ok, detail } = await taleweft.models
    .list(provider)
    .catch((failure) => ({ ok: false, detail: unwrapIpcMessage(failure) }));
  return `${AI_PROVIDER_LABELS[provider]}: ${ok ? 'checked.' : `not checked. ${detail}`}`;
}

export function ModelReportSection() {
  const { data: report, failure, reload } = useModelReport();
  // Kept as typed; it is trimmed and lower-cased on its way to the groups, because matchingRows
  // compares it as given.
  const [search, setSearch] = useState('');
  const [sort, setSort] = useState<ModelSort>('newest');
  const [checkNotes, setCheckNotes] = useState<string[]>([]);
  // Notes are collected in a local array and shown together once the last provider has answered.
  // Until then the notes of the previous check stay on screen.
  const check = useAction(async () => {
    const notes: string[] = [];
    for (const provider of AI_PROVIDERS) notes.push(await checkProvider(provider));
    setCheckNotes(notes);
    // Must come after the loop, or the report could be built before the new lists are in.
    reload();
  });

  // While no report has arrived, the optional chaining leaves out the groups and the first-look
  // note. That note tests for null exactly, so a missing report is not taken for a first visit.
  return (
    <Section
      title="Models"
      note="Every model Taleweft has seen on a provider’s list, which of your books each one read, and whether a newer model in the same family is listed now. A newer model can be a reason to read a book again; nothing here starts a read or changes the models you chose."
    >
      <Stack>
        <Toolbar>
          <Button busy={check.busy && 'Checking…'} onClick={() => check.run()}>
            Check for new models
          </Button>
          <ListSearch
            label="Search models or books"
            placeholder="Search models or books"
            value={search}
            onChange={setSearch}
          />
          <Choice<ModelSort> label="Sort" value={sort} options={optionsOf(SORT_WORDS)} onChange={setSort} />
        </Toolbar>
        <Note>Checking asks each provider for its list of models, free; no text is sent and nothing is spent.</Note>
        {checkNotes.length > 0 && (
          <Note tone="plain" role="status">
            {checkNotes.join('\n')}
          </Note>
        )}
        <Failure sentence={failure} />
        {report?.since === null && (
          <Note>
            This is your first look, so nothing is marked new. From now on, a model that appears after this visit is.
          </Note>
        )}
        {report?.unread.map(({ series, reason }) => (
          <Note key={series + reason} tone="warning">{`${series}: its reads could not be looked at (${reason}).`}</Note>
        ))}
      </Stack>
      <Stack>
        {report?.groups.map((group) => (
          <ModelGroup key={group.provider} group={group} query={search.trim().toLowerCase()} sort={sort} />
        ))}
      </Stack>
      <Note>Reads made with your own AI app are not listed here: that app, not Taleweft, chose the model.</Note>
    </Section>
  );
}
