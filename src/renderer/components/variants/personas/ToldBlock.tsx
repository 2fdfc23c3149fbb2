import { useState } from 'react';
import { AUDIENCE, isAudienceExposure } from '../../../../shared/disclosure/assembly';
import { orderedPair } from '../../../../shared/records/variantGroups';
import type { DisclosurePosition } from '../../../../shared/types/disclosure/disclosure';
import { useActionsInTurn } from '../../../hooks/useAction';
import { useRequest } from '../../../hooks/useRequest';
import { useUnsavedPart } from '../../../hooks/useUnsavedParts';
import { labelInSeries, type SeriesCutoff } from '../../disclosure/useSeriesCutoffs';
import { Button } from '../../shared/buttons/Button';
import { Choice } from '../../shared/fields/Choice';
import { Field } from '../../shared/fields/Field';
import { Stack } from '../../shared/layout/Stack';
import { Toolbar } from '../../shared/layout/Toolbar';
import { Failure } from '../../shared/status/Failure';
import { Note } from '../../shared/status/Note';

const QUESTION = 'When is the reader told these two are one person?';

function momentInWords({ rung, ref }: DisclosurePosition, cutoff: SeriesCutoff | undefined): string {
  if (rung === 'chapter') return cutoff ? labelInSeries(cutoff) : `Chapter ${ref}`;
  return rung === 'authored' ? `“${ref}”` : `Document ${ref}`;
}

/** The moment at which the reader learns that two faces are one person. The exposure audit measures against it. */
export function ToldBlock({ name, face, cutoffs }: { name: string; face: string; cutoffs: readonly SeriesCutoff[] }) {
  const [refA, refB] = orderedPair(name, face);
  const link = { kind: 'persona', refA, refB, knower: AUDIENCE, eventKind: 'exposed' } as const;
  const rows = useRequest(() => taleweft.disclosure.linkDisclosures(link.kind, refA, refB), [refA, refB]);
  // In turn, and not disabled meanwhile: the arrow keys go through the chapters, and would lose the focus at the first.
  const telling = useActionsInTurn(async (position: DisclosurePosition | null) => {
    if (position) await taleweft.disclosure.setLinkDisclosure({ ...link, position });
    else await taleweft.disclosure.clearLinkDisclosure(link);
    rows.reload();
  });

  const [typed, setTyped] = useState('');
  const [recordedWords, setRecordedWords] = useState('');
  const words = typed.trim();
  useUnsavedPart(words !== '' && words !== recordedWords, { storedApart: 'a told moment on the Personas tab' });
  async function record(): Promise<void> {
    if (words && (await telling.run({ rung: 'authored', ref: words, offset: null }))) setRecordedWords(words);
  }

  const cutoffOf = (id: string | undefined) => cutoffs.find(({ chapterId }) => chapterId === id);
  function pick(chapterId: string): void {
    const picked = cutoffOf(chapterId);
    if (picked) tell(picked.position);
  }

  if (!rows.data) return <Failure sentence={rows.failure} onRetry={rows.reload} />;
  const moment = rows.data.find(isAudienceExposure)?.position;
  const cutoff = moment?.rung === 'chapter' ? cutoffOf(moment.ref) : undefined;
  /** Her own words go back into their box, from where they can be recorded again. */
  function tell(position: DisclosurePosition | null): void {
    if (moment?.rung === 'authored' && words === recordedWords) {
      setTyped(moment.ref);
      setRecordedWords(moment.ref);
    }
    void telling.run(position);
  }
  const chapters = cutoffs.map(({ chapterId, label, bookTitle }) => ({ value: chapterId, label, group: bookTitle }));
  return (
    <Stack role="group" aria-label={QUESTION}>
      <p className="pt-2 text-sm font-medium">{QUESTION}</p>
      {moment ? (
        <p className="flex items-center gap-2">
          <span className="font-serif wrap-anywhere text-text-strong">{momentInWords(moment, cutoff)}</span>
          <Button small tone="quiet" busy={telling.busy && 'Clear'} onClick={() => tell(null)}>
            Clear
          </Button>
        </p>
      ) : (
        <Note>
          Not recorded. Until it is, a page that draws these two as one person cannot know whether it is ahead of your
          reader.
        </Note>
      )}
      <Toolbar>
        {chapters.length > 0 && (
          <div className="max-w-64">
            <Choice
              hideLabel
              label="The chapter that tells it"
              value={cutoff?.chapterId ?? ''}
              options={[{ value: '', label: 'Pick a chapter…' }, ...chapters]}
              onChange={pick}
            />
          </div>
        )}
        <div className="grow basis-48">
          <Field
            hideLabel
            label="The moment in your own words"
            placeholder="…or say it in your own words"
            value={typed}
            onChange={setTyped}
            onEnter={() => void record()}
          />
        </div>
        <Button disabled={words === ''} busy={telling.busy && 'Record'} onClick={() => void record()}>
          Record
        </Button>
      </Toolbar>
      <Failure sentence={telling.failure ?? rows.failure} />
    </Stack>
  );
}
