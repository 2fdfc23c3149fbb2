/*
 * Lists the places that share one marker and passes the chosen name to its parent, which decides
 * what happens next. The search hook supplies the rows and the props of the search box, also while
 * that box is hidden.
 */
import { Button } from '../../shared/buttons/Button';
import { Stack } from '../../shared/layout/Stack';
import { ListSearch } from '../../shared/lists/ListSearch';
import { RowText } from '../../shared/lists/RowText';
import { useListSearch } from '../../shared/lists/useListSearch';
import { VirtualList } from '../../shared/lists/VirtualList';

/**
 * The box appears from nine places up; eight still go without.
 */
const CHOOSER_SEARCH_OVER = 8;
const PLACE_NOUN = { one: 'place', many: 'places' };

/** Asks which place was meant by a drop on a marker that stands for several. */
export function DropChooser({
  entityRef,
  placeNames,
  onChoose,
  onCancel,
}: {
  entityRef: string;
  placeNames: readonly string[];
  onChoose(placeName: string): void;
  onCancel(): void;
}) {
  // Names double as row keys, so `placeNames` must not hold the same name twice. A changed query
  // remounts the list through its key.
  const { rows, query, box } = useListSearch(placeNames, (name) => [name], PLACE_NOUN);
  return (
    <Stack>
      <p className="text-text-strong">{`That dot stands for ${placeNames.length} places. Where does ${entityRef} go?`}</p>
      {placeNames.length > CHOOSER_SEARCH_OVER && (
        <ListSearch label="Search the places at this dot" placeholder="places at this dot…" {...box} />
      )}
      <VirtualList
        key={query}
        label="Places at this dot"
        look="plain"
        height="short"
        rows={rows}
        rowKey={(name) => name}
        renderRow={(name) => <RowText title={name} />}
        onOpen={onChoose}
      />
      <Button small onClick={onCancel}>
        Cancel
      </Button>
    </Stack>
  );
}
