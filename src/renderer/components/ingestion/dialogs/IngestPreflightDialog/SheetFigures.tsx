import { counted } from '../../../../../shared/common/counted';
import {
  chapterDoubt,
  measuredRunSentence,
  readingRemarks,
  type SheetRemark,
  secondReviewNote,
  sortingRemarks,
} from '../../../../../shared/ingestion/preflightWords';
import type { IngestPreflight } from '../../../../../shared/types/ingestion/preflight';
import { DataUseLine } from '../../../ai/DataUseLine';
import { ChooseProviderAction } from '../../../shared/ChooseProviderAction';
import { Stack } from '../../../shared/layout/Stack';
import { Callout } from '../../../shared/status/Callout';
import { Code, Note } from '../../../shared/status/Note';
import { ReadHistoryBlock } from '../ReadHistoryBlock';
import { Bullets, Titled } from '../Sentences';

/** The parts of the price sheet that are only read. */

interface SheetProps {
  sheet: IngestPreflight;
}

export const Warnings = ({ sheet }: SheetProps) => {
  const { providerOverride, readHistory, book } = sheet;
  const doubt = chapterDoubt(sheet);
  return (
    <>
      {providerOverride && (
        <Callout tone="warning" actions={<ChooseProviderAction message={providerOverride} />}>
          {providerOverride}
        </Callout>
      )}
      <ReadHistoryBlock history={readHistory} />
      {book.concern !== null && book.note && <Callout tone="warning">{book.note}</Callout>}
      {doubt && <Callout tone="warning">{doubt}</Callout>}
    </>
  );
};

export const Reader = ({ sheet }: SheetProps) => (
  <Stack>
    {sheet.providerLabel === null ? (
      <p className="font-semibold text-warning-text">No AI chosen yet — nothing here will run</p>
    ) : (
      <p className="font-semibold text-text-strong">Read by {sheet.providerLabel}</p>
    )}
    {sheet.provider && <DataUseLine provider={sheet.provider} models={sheet.readerModels} />}
  </Stack>
);

const Remarks = ({ remarks }: { remarks: SheetRemark[] }) =>
  remarks.map(({ text, good }) => (
    <Note key={text} tone={good ? 'success' : 'muted'}>
      {text}
    </Note>
  ));

export function Requests({ sheet }: SheetProps) {
  const { triageRequests, extractRequests, worthyChunks, escalationSkipped } = sheet;
  const hasReader = sheet.providerLabel !== null;
  return (
    <Stack>
      <Note>Graded against “{sheet.book.title}”</Note>
      <p className="font-semibold text-text-strong">
        {counted(sheet.chunks, 'chunk')}
        {sheet.known ? ' (this exact source is already in your corpus)' : ' (a new source)'}
      </p>
      {sheet.chapters?.isSure && <Note>It has {counted(sheet.chapters.found, 'chapter')}.</Note>}
      <ul className="list-disc space-y-2 pl-5 text-sm">
        <li className="space-y-1">
          <p>
            <strong>{triageRequests.toLocaleString()}</strong>
            {hasReader ? (
              <>
                {' '}
                will be sent to <Code>{sheet.triageModel}</Code> to be sorted.
              </>
            ) : (
              ' would be sorted first, by whichever AI you choose.'
            )}
          </p>
          <Remarks remarks={sortingRemarks(sheet)} />
        </li>
        {extractRequests === null ? (
          <li>How many chunks are worth reading in depth is not known yet — this source has never been sorted.</li>
        ) : (
          <li className="space-y-1">
            <p>
              <strong>{extractRequests.toLocaleString()}</strong> of {counted(worthyChunks ?? 0, 'worthy chunk')} will
              be read in depth
              {hasReader ? (
                <>
                  {' '}
                  by <Code>{sheet.extractionModel}</Code>.
                </>
              ) : (
                ' once you have chosen who reads them.'
              )}
            </p>
            <Remarks remarks={readingRemarks(sheet)} />
          </li>
        )}
        {escalationSkipped && <li className="text-success-text">{escalationSkipped}</li>}
      </ul>
    </Stack>
  );
}

export function Expectations({ sheet }: SheetProps) {
  const { steers, lastMeasuredRun, timeExpectation, unknowable } = sheet;
  const review = secondReviewNote(sheet);
  return (
    <>
      <Titled title="What the model will be told">
        <Bullets lines={steers} />
      </Titled>
      {review && <Note tone="plain">{review}</Note>}
      <Titled title="What a run like this really used">
        <Note tone="plain">{measuredRunSentence(lastMeasuredRun)}</Note>
      </Titled>
      {timeExpectation.basis === 'measured' && (
        <Titled title="How long a run like this has taken">
          <Note tone="plain">{timeExpectation.note}</Note>
          {timeExpectation.overrunLikely && (
            <Note>
              One earlier run on this series ran far past the others and ended up cancelled. Batch turnaround varies; a
              run can take much longer than the last one without anything being wrong.
            </Note>
          )}
        </Titled>
      )}
      <Callout tone="warning" title="What cannot be known before the run">
        <Bullets lines={unknowable} />
      </Callout>
    </>
  );
}
