/*
 * Lists the appearances of characters and items that the globe can't draw, says why for each, and
 * offers the step that helps. `UnplacedTray` narrows the rows by search and draws a `TrayRow` for
 * each; the row's reason then picks its label, explanation and action from three tables. Which row
 * is armed is not kept here: a click goes out through `onSelect`, a drag through `onArm`, and the
 * choice comes back as `selectedKey`, which marks the row and shows its `ArmedLine`.
 */
import { GripVertical } from 'lucide-react';
import { type DragEvent, useState } from 'react';
import type { ListNoun } from '../../../../shared/common/listSearch';
import type { UnplacedMover } from '../../../../shared/types/map/movement';
import { Button } from '../../shared/buttons/Button';
import { Stack } from '../../shared/layout/Stack';
import { ListSearch } from '../../shared/lists/ListSearch';
import { useListSearch } from '../../shared/lists/useListSearch';
import { Note } from '../../shared/status/Note';
import { ArmedLine } from './ArmedLine';
import { PanelList } from './PanelList';

/**
 * The three tables below are records over this type, so a new reason will not compile until it has
 * an entry in each.
 */
type UnplacedReason = UnplacedMover['reason'];

/** Never plain text, which anything else would take for a link. The page knows the armed row, and reads no payload. */
const DRAG_TYPE = 'application/x-taleweft-unplaced';

const APPEARANCE_NOUN: ListNoun = { one: 'appearance', many: 'appearances' };
const BOTH_ROUTES =
  'Drag a name onto a place on the globe, or click the name, then click the place. Only a place’s dot takes it, and you see what that would do before anything is saved.';
const MISSED_DROP = 'That missed every place. Aim for one of the dots on the globe.';

/**
 * Shown beside the name and searched as well: typing "no position" can find the rows of that
 * reason.
 */
const REASON_LABEL: Record<UnplacedReason, string> = {
  'no-location': 'scene has no setting',
  'no-place-row': 'setting is not on the globe',
  'row-unpositioned': 'place has no position',
};

/**
 * Stands as a note in a row without an action, and is the hint of the button otherwise.
 */
const REASON_TEXT: Record<UnplacedReason, string> = {
  'no-location': 'This scene does not say where it happens. Put the name on a place to give it one.',
  'no-place-row':
    'No place on the globe goes by these words yet. Connect them to one, or position the one they are connected to.',
  'row-unpositioned': 'The map knows this place, but not where on the globe it lies.',
};

/**
 * Null means there is no button, because putting the name on a place is itself the remedy. The
 * other two differ in what they pass on: connecting needs the whole row, while placing needs only
 * `settingRef`, which serves as the place's name there.
 */
const REASON_ACTION: Record<UnplacedReason, { label: string; run(row: UnplacedMover, on: RowActions): void } | null> = {
  'no-location': null,
  'no-place-row': { label: 'Connect these words…', run: (row, on) => on.onConnectWords(row) },
  'row-unpositioned': { label: 'Place it on the globe', run: (row, on) => on.onPlaceOnGlobe(row.settingRef) },
};

/**
 * The scene is part of the key because one character can be stranded in several. An item "lantern"
 * in event e7 gives `e7|item:lantern`. `selectedKey` has to be built with this function too, or no
 * row would show as armed.
 */
export const trayRowKey = ({ eventId, entityKind, entityRef }: UnplacedMover): string =>
  `${eventId}|${entityKind}:${entityRef}`;

interface RowActions {
  /** Arms the row, or disarms the armed one. */
  onSelect(row: UnplacedMover): void;
  /** Only ever arms it. */
  onArm(row: UnplacedMover): void;
  onDisarm(): void;
  /**
   * True when a drag starts and false when it ends, whether or not it was dropped on a place.
   */
  onDragStateChange(dragging: boolean): void;
  onPlaceOnGlobe(placeName: string): void;
  onConnectWords(row: UnplacedMover): void;
}

interface TrayProps extends RowActions {
  unplaced: readonly UnplacedMover[];
  scenesWithMovers: number;
  /**
   * Must not exceed `scenesWithMovers`, since the difference is shown as the scenes that cannot: 5
   * of 8 reads "3 cannot".
   */
  scenesPlaced: number;
  /** How many are present at this point of the story. */
  moversAtScene: number;
  /** The `trayRowKey` of the armed row. */
  selectedKey: string | null;
  /**
   * One flag for the whole tray. It is passed to all rows, but only the armed one shows it.
   */
  dropMissed: boolean;
}

/**
 * Used only when nothing is unplaced. An empty point in the story is tested first, so the claim
 * that every character is on the map is not made where none is present.
 */
function whyEmpty({ moversAtScene, scenesWithMovers }: TrayProps): string {
  if (moversAtScene === 0) {
    return 'No character or item is present at this point in the story, so there is nothing to place here.';
  }
  return scenesWithMovers === 0
    ? 'Nothing to place yet. Characters reach the map through story scenes — once a scene names a character, it will appear here if the map cannot draw them.'
    : 'Every character the story places is on the map. Nothing is waiting.';
}

/** The characters and items that the story has in a scene and the globe can't draw there. */
export function UnplacedTray(props: TrayProps) {
  const { unplaced, scenesWithMovers, scenesPlaced, selectedKey, dropMissed } = props;
  // A row is found by its name, by the words of its setting or by the label of its reason.
  const search = useListSearch(
    unplaced,
    ({ entityRef, settingRef, reason }) => [entityRef, settingRef, REASON_LABEL[reason]],
    APPEARANCE_NOUN,
  );
  // The list is keyed by the query, so each new query builds it anew, and rows that were expanded
  // are folded again.
  return (
    <div className="space-y-3">
      <p className="text-text-strong">
        {scenesWithMovers === 0
          ? 'No scene in this series carries a character or an item yet.'
          : `${scenesPlaced} of ${scenesWithMovers} scenes with characters can place them on the map. ${scenesWithMovers - scenesPlaced} cannot.`}
      </p>
      <Note>{unplaced.length > 0 ? BOTH_ROUTES : whyEmpty(props)}</Note>
      {unplaced.length > 0 && (
        <ListSearch
          label="Search the characters the map cannot draw"
          placeholder="Search names, or the wording they are stranded on…"
          {...search.box}
        />
      )}
      <PanelList
        key={search.query}
        label="Characters the map cannot draw"
        rowRem={7}
        rows={search.rows}
        rowKey={trayRowKey}
        chosen={selectedKey}
        renderRow={(row) => (
          <TrayRow row={row} selected={trayRowKey(row) === selectedKey} missed={dropMissed} on={props} />
        )}
      />
    </div>
  );
}

function TrayRow({
  row,
  selected,
  missed,
  on,
}: {
  row: UnplacedMover;
  selected: boolean;
  missed: boolean;
  on: RowActions;
}) {
  const { entityKind, entityRef, settingRef, reason } = row;
  // Whether the setting's words are shown in full or cut to one line. It lives in the row, so it
  // is lost when the row is unmounted.
  const [expanded, setExpanded] = useState(false);
  const action = REASON_ACTION[reason];

  // The payload and the drag state are set at once, as the browser lets `dataTransfer` be written
  // only while `dragstart` is being handled; just the arming waits. It goes through `onArm` and
  // not `onSelect`, which would disarm a row that is already armed when the author drags it.
  function startDrag({ dataTransfer }: DragEvent): void {
    dataTransfer.setData(DRAG_TYPE, entityRef);
    dataTransfer.effectAllowed = 'move';
    on.onDragStateChange(true);
    // Arming shifts the rows, and the browser gives up a drag whose source moves away while it is starting.
    setTimeout(() => on.onArm(row));
  }

  // The wording of the setting is left out when it is blank, as it would be a pair of empty
  // quotation marks. `ArmedLine` is drawn in the armed row alone, and after a miss it swaps its
  // prompt for advice on where to aim; the row stays armed until the parent changes `selectedKey`.
  return (
    <Stack>
      <div>
        <div className="flex flex-wrap items-baseline justify-between gap-x-3">
          <button
            type="button"
            draggable
            aria-pressed={selected}
            onClick={() => on.onSelect(row)}
            onDragStart={startDrag}
            onDragEnd={() => on.onDragStateChange(false)}
            className="min-w-0 grow cursor-grab rounded-sm text-left font-serif wrap-anywhere text-text-strong aria-pressed:text-accent"
          >
            <GripVertical className="mr-1 -ml-1 inline text-sm text-muted" />
            {entityRef}
            {entityKind === 'item' && <span className="font-sans text-sm text-muted"> (item)</span>}
          </button>
          <span className="text-xs text-muted">{REASON_LABEL[reason]}</span>
        </div>
        {settingRef.trim() !== '' && (
          <button
            type="button"
            title={settingRef}
            aria-expanded={expanded}
            onClick={() => setExpanded(!expanded)}
            className={`block max-w-full text-left font-serif text-sm italic ${expanded ? 'wrap-anywhere' : 'truncate'}`}
          >
            {`“${settingRef}”`}
          </button>
        )}
      </div>
      {action === null ? (
        <Note>{REASON_TEXT[reason]}</Note>
      ) : (
        <Button small hint={REASON_TEXT[reason]} onClick={() => action.run(row, on)}>
          {action.label}
        </Button>
      )}
      {selected && (
        <ArmedLine missed={missed} onCancel={on.onDisarm}>
          {missed ? MISSED_DROP : `Armed — now click a place on the map to put ${entityRef} there.`}
        </ArmedLine>
      )}
    </Stack>
  );
}
