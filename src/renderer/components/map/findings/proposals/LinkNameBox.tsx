/*
 * Lets the author pick an existing character for a name found in the scenes, and hands that pick
 * to the caller through onLink; nothing is written here. The character names are requested when
 * the box appears, and the picker is mounted once at least one has arrived. While they load, when
 * the request fails or when there are none, a note or a retry stands in its place.
 */
import { useState } from 'react';
import { inNameOrder } from '../../../../../shared/common/collator';
import { useRequest } from '../../../../hooks/useRequest';
import { Button } from '../../../shared/buttons/Button';
import { ListSearch } from '../../../shared/lists/ListSearch';
import { useListSearch } from '../../../shared/lists/useListSearch';
import { VirtualList } from '../../../shared/lists/VirtualList';
import { Failure } from '../../../shared/status/Failure';
import { Note } from '../../../shared/status/Note';

interface LinkProps {
  name: string;
  busy: boolean;
  onLink(character: string): void;
}

/**
 * map makes a new array, so the in-place sort doesn't touch the answer itself.
 */
const readCharacterNames = async (): Promise<string[]> =>
  (await taleweft.writing.getCharacters()).map(({ name }) => name).sort(inNameOrder);

/** Asks which character a name in the scenes is another name for. */
export function LinkNameBox(props: LinkProps) {
  const { name } = props;
  const { data: characters, failure, reload } = useRequest(readCharacterNames, []);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: a click in it doesn't tick its row
    <div
      onClick={(event) => event.stopPropagation()}
      className="space-y-2 rounded-md border border-border bg-surface-raised p-2"
    >
      <Note tone="plain">
        {`Which character is “${name}” another name for? It is added to that character’s Other names. The map keeps drawing “${name}” as its own mover.`}
      </Note>
      <Failure sentence={failure} onRetry={reload} />
      {!characters && !failure && <Note>Reading the characters…</Note>}
      {characters?.length === 0 && (
        <Note>No character has a profile yet. Create one first (tick a name, then Create profiles).</Note>
      )}
      {characters && characters.length > 0 && <CharacterPicker {...props} characters={characters} />}
    </div>
  );
}

function CharacterPicker({ name, busy, onLink, characters }: LinkProps & { characters: readonly string[] }) {
  // The pick is held apart from the search, so it outlives a query that hides its row; the
  // button's words still name it. null means no pick yet and keeps the button disabled.
  const [picked, setPicked] = useState<string | null>(null);
  // The query is also the key of the list below, so a change of it mounts a new list, with no
  // scroll position carried over from the old rows.
  const search = useListSearch(characters, (character) => [character], { one: 'character', many: 'characters' });
  return (
    <>
      <ListSearch
        {...search.box}
        label="Search the characters to link to"
        placeholder={`Search ${characters.length} characters…`}
        summary={search.rows.length === 0 ? 'None match the search.' : null}
      />
      <VirtualList
        key={search.query}
        look="plain"
        height="short"
        label="Characters"
        rows={search.rows}
        rowKey={(character) => character}
        chosen={picked}
        onOpen={(character) => setPicked(character)}
        renderRow={(character) => <span className="font-serif wrap-anywhere text-text-strong">{character}</span>}
      />
      <Button small tone="accent" disabled={picked === null || busy} onClick={() => picked !== null && onLink(picked)}>
        {picked === null ? 'Pick a character' : `Link “${name}” to ${picked}`}
      </Button>
    </>
  );
}
