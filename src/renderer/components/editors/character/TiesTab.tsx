import { useState } from 'react';
import {
  otherEnd,
  removedTies,
  shownTies,
  TIE_DETAILS,
  tieEdits,
  tieKey,
  tieWord,
} from '../../../../shared/records/characterLists';
import { readsFromBothEnds, type TieEnd, tieInWords, typeInWords } from '../../../../shared/records/kinship';
import type { CharacterTie, TieDetails } from '../../../../shared/types/records/character';
import type { Request } from '../../../hooks/useRequest';
import { Button } from '../../shared/buttons/Button';
import { Field } from '../../shared/fields/Field';
import { Stack } from '../../shared/layout/Stack';
import { RemovedRow, StagedRow, UnsavedTag } from '../../shared/lists/StagedRows';
import { Loaded } from '../../shared/status/Loaded';
import { Note } from '../../shared/status/Note';
import { NewTie } from './NewTie';
import type { StagedList } from './useStagedLists';
import type { Vocabularies } from './useVocabularies';

interface TiesProps {
  /** The stored name, and the gender as it stands in the form. */
  self: TieEnd;
  ties: StagedList<CharacterTie>;
}

export function TiesTab({ self, ties, vocabularies }: TiesProps & { vocabularies: Request<Vocabularies> }) {
  return (
    <Loaded request={ties.request}>
      {() => (
        <Loaded request={vocabularies}>
          {(words) => (
            <>
              <NewTie {...{ self, ties, words }} onTypeAdded={vocabularies.reload} />
              <TieRows {...{ self, ties, words }} />
            </>
          )}
        </Loaded>
      )}
    </Loaded>
  );
}

function TieRows({
  self,
  ties: { saved, staged, stage },
  words: { types, terms },
}: TiesProps & { words: Vocabularies }) {
  const [openKey, setOpenKey] = useState<string | null>(null);
  const unsaved = new Set(tieEdits(saved, staged).addTies.map(tieKey));
  function wordsOf(tie: CharacterTie): { text: string; asWhat: string } {
    const [type, arrow] = [types.get(tie.type), tie.from === self.name ? '→' : '←'];
    // Of a godchild nothing has a word for what she is: so the whole tie is told, from the godparent's end.
    if (arrow === '←' && !(type && readsFromBothEnds(type))) {
      return { text: `← ${tieInWords(tie.from, type?.label ?? typeInWords(tie.type), self.name)}`, asWhat: '' };
    }
    return { text: `${arrow} ${otherEnd(tie, self.name)}`, asWhat: `(${tieWord(tie, self, types, terms)})` };
  }

  function row(tie: CharacterTie) {
    const key = tieKey(tie);
    const { text, asWhat } = wordsOf(tie);
    const isOpen = key === openKey;
    const setDetails = (details: Partial<TieDetails>): void =>
      stage((last) => last.map((other) => (tieKey(other) === key ? { ...other, ...details } : other)));
    return (
      <div key={key}>
        <StagedRow
          name={`${text.slice(2)} ${asWhat}`.trim()}
          onRemove={() => stage((last) => last.filter((other) => tieKey(other) !== key))}
        >
          <div className="flex items-center justify-between gap-2">
            <span className="min-w-0">
              {text} <span className="text-muted">{asWhat}</span> {unsaved.has(key) && <UnsavedTag />}
            </span>
            <Button
              small
              tone="quiet"
              className="font-sans"
              aria-expanded={isOpen}
              onClick={() => setOpenKey(isOpen ? null : key)}
            >
              {isOpen ? 'Hide details' : 'Details'}
            </Button>
          </div>
        </StagedRow>
        {isOpen && <TieDetailFields tie={tie} onChange={setDetails} />}
      </div>
    );
  }

  return (
    <div className="border-t border-border pt-5">
      <Stack>
        {staged.length > 0 && <Note>The word in parentheses is what {self.name} is to them.</Note>}
        {shownTies(staged, self.name, types).map(row)}
        {removedTies(saved, staged).map((tie) => (
          <RemovedRow
            key={tieKey(tie)}
            text={Object.values(wordsOf(tie)).join(' ')}
            onRestore={() => stage((last) => [...last, tie])}
          />
        ))}
        {staged.length + saved.length === 0 && <Note>No ties to other characters yet.</Note>}
      </Stack>
    </div>
  );
}

const TieDetailFields = ({ tie, onChange }: { tie: CharacterTie; onChange(details: Partial<TieDetails>): void }) => (
  <div className="mb-3 ml-3 grid grid-cols-2 gap-3 border-l border-border pt-3 pl-4">
    {TIE_DETAILS.map(({ detail, label }) => (
      <div key={detail} className={detail === 'history' || detail === 'reason' ? 'col-span-2' : ''}>
        <Field
          label={label}
          lines={detail === 'history' ? 2 : 1}
          value={tie[detail] ?? ''}
          onChange={(text) => onChange({ [detail]: text })}
        />
      </div>
    ))}
  </div>
);
