import { useRef, useState } from 'react';
import { capNote } from '../../../../shared/common/listSearch';
import { EMPTY_CHARACTER } from '../../../../shared/records/blankRecords';
import { bareTie, tieKey } from '../../../../shared/records/characterLists';
import { type TieEnd, tieSentences } from '../../../../shared/records/kinship';
import type { CharacterTie } from '../../../../shared/types/records/character';
import { useAction } from '../../../hooks/useAction';
import { useRequest } from '../../../hooks/useRequest';
import { useUnsavedPart } from '../../../hooks/useUnsavedParts';
import { useWritingStore } from '../../../stores/writingStore';
import { Button } from '../../shared/buttons/Button';
import { Choice } from '../../shared/fields/Choice';
import { Field } from '../../shared/fields/Field';
import { Stack } from '../../shared/layout/Stack';
import { Toolbar } from '../../shared/layout/Toolbar';
import { Chip } from '../../shared/status/Chip';
import { Failure } from '../../shared/status/Failure';
import { Note } from '../../shared/status/Note';
import { say } from '../../shared/status/say';
import { NewTieType } from './NewTieType';
import type { StagedList } from './useStagedLists';
import type { Vocabularies } from './useVocabularies';

const FIRST_SENTENCE = 'KNOWS|f';
const MATCHES_SHOWN = 12;

/** Who the typed text means. The matches of the letter before stay in view, but nobody is selected by them. */
function useCounterparty(text: string, selfName: string) {
  const name = text.trim();
  const request = useRequest(async () => (name ? taleweft.writing.resolveCharacterRef(name) : null), [!name], [name]);
  const answer = request.data?.typed === name ? request.data : null;
  const counterparty = answer?.autoSelectable ?? answer?.candidates.find((match) => match.name === name)?.name;
  return {
    selected: counterparty === selfName ? undefined : counterparty,
    matches: (request.data?.candidates ?? []).map((match) => match.name).filter((match) => match !== selfName),
    /** No character has the name, in any spelling. */
    isUnknown: answer?.matchClass === 'none' || answer?.matchClass === 'partial',
    failure: request.failure,
  };
}

/** Stages a tie that the author chooses by reading it as a sentence, so that its direction can't be got wrong. */
export function NewTie({
  self,
  ties,
  words,
  onTypeAdded,
}: {
  self: TieEnd;
  ties: StagedList<CharacterTie>;
  words: Vocabularies;
  onTypeAdded(): void;
}) {
  const createCharacter = useWritingStore((state) => state.createCharacter);
  const box = useRef<HTMLInputElement & HTMLTextAreaElement>(null);
  const [typed, setTyped] = useState('');
  const [sentenceKey, setSentenceKey] = useState(FIRST_SENTENCE);
  const { selected, matches, isUnknown, failure } = useCounterparty(typed, self.name);
  const otherName = selected ?? typed.trim();
  useUnsavedPart(otherName !== '', { storedApart: 'a tie that was not added' });
  const sentences = tieSentences(self, { name: otherName || '…', gender: '' }, [...words.types.values()], words.terms);
  const sentence = sentences.find(({ key }) => key === sentenceKey);

  const add = useAction(async () => {
    if (!sentence) throw new Error('That relationship type is no longer in the vocabulary.');
    if (!selected) await createCharacter({ ...EMPTY_CHARACTER, name: otherName });
    setTyped('');
    setSentenceKey(FIRST_SENTENCE);
    box.current?.focus();
    const isSame = (tie: CharacterTie): boolean => tieKey(tie) === tieKey(sentence);
    if (ties.staged.some(isSame)) throw new Error('That relationship is already listed.');
    ties.stage((last) => [...last, ties.saved.find(isSame) ?? bareTie(sentence)]);
    say('Added, and not saved yet.');
  });

  function type(text: string): void {
    setTyped(text);
    add.setFailure(null);
    box.current?.focus();
  }

  const offered = matches.filter((name) => name !== selected);
  const withheld = capNote(MATCHES_SHOWN, offered.length, { one: 'character', many: 'characters' });
  return (
    <Stack>
      <div className="grid grid-cols-2 gap-3">
        <Field
          ref={box}
          label="A tie with"
          placeholder="Type a character’s name"
          value={typed}
          onChange={type}
          onEnter={() => void (selected && add.run())}
        />
        <Choice
          wide
          label="How they are tied"
          options={sentences.map(({ key, label }) => ({ value: key, label }))}
          value={sentence?.key ?? ''}
          onChange={setSentenceKey}
        />
      </div>
      <div className="flex flex-wrap gap-1.5 empty:hidden">
        {offered.slice(0, MATCHES_SHOWN).map((name) => (
          <Chip key={name} onOpen={() => type(name)}>
            {name}
          </Chip>
        ))}
      </div>
      {withheld && <Note>{withheld}</Note>}
      <Toolbar>
        <Button
          disabled={!sentence || !(selected || isUnknown)}
          busy={add.busy && !selected && 'Creating…'}
          hint={isUnknown ? 'The new character is made at once, and stays even if you cancel.' : undefined}
          onClick={() => void add.run()}
        >
          {isUnknown ? `Create “${otherName}” and add the tie` : 'Add tie'}
        </Button>
        <NewTieType
          onAdded={(token, collision) => {
            onTypeAdded();
            setSentenceKey(`${token}|f`);
            add.setFailure(collision);
          }}
        />
      </Toolbar>
      <Failure sentence={add.failure ?? failure} />
    </Stack>
  );
}
