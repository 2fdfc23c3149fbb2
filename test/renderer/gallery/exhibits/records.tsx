/*
 * Puts foldable lists beside a working column and opens a tall dialog with tabs from the list's
 * add button. The side pane owns what is shown and unfolded, while the record's text, tab and
 * rival belong to the page component. Because the dialog only borrows that state, closing it does
 * not reset the text or the chosen tab.
 */
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { Button, IconButton } from '../../../../src/renderer/components/shared/buttons/Button';
import { Modal } from '../../../../src/renderer/components/shared/dialogs/Modal';
import { Field } from '../../../../src/renderer/components/shared/fields/Field';
import { SearchChoice } from '../../../../src/renderer/components/shared/fields/SearchChoice';
import { Toggles } from '../../../../src/renderer/components/shared/fields/Segments';
import { Fold } from '../../../../src/renderer/components/shared/layout/Fold';
import { Page, PageColumn } from '../../../../src/renderer/components/shared/layout/Page';
import { SplitPane } from '../../../../src/renderer/components/shared/layout/SplitPane';
import { TabBar } from '../../../../src/renderer/components/shared/layout/TabBar';
import { RowText } from '../../../../src/renderer/components/shared/lists/RowText';
import { VirtualList } from '../../../../src/renderer/components/shared/lists/VirtualList';
import { Note } from '../../../../src/renderer/components/shared/status/Note';

/**
 * Each name serves as row key, option value and label, so a duplicate would clash in both the list
 * and the search field.
 */
const NAMES = ['Mara', 'Varrick', 'The Heron'];

function Lists({ onAdd }: { onAdd(): void }) {
  // One array drives two controls. The toggle writes it directly, and the fold reads it as open
  // when it holds anything, so closing the fold empties it and the toggle goes off with it.
  const [shown, setShown] = useState(['people']);
  // At most one row is unfolded. Opening another moves the details there, and opening the same one
  // again sets null and folds it: with Mara open, pressing Mara leaves none.
  const [unfolded, setUnfolded] = useState<string | null>('Mara');
  return (
    <>
      <Toggles
        small
        label="Lists shown"
        values={shown}
        options={[{ value: 'people', label: 'People', count: NAMES.length }]}
        onChange={setShown}
      />
      <Fold
        flush
        title="People"
        heldBy={[shown.length > 0, (open) => setShown(open ? ['people'] : [])]}
        actions={<IconButton small icon={Plus} label="Add new" onClick={onAdd} />}
      >
        <VirtualList
          label="People"
          look="plain"
          rows={NAMES}
          rowKey={(name) => name}
          onOpen={(name) => setUnfolded(name === unfolded ? null : name)}
          renderRow={(name) => <RowText title={name} />}
          details={(name) => name === unfolded && <Note>Came with the salt barges.</Note>}
        />
      </Fold>
    </>
  );
}

/** Lists beside the work, and a dialog of tabs that keeps its height. */
export function Exhibit() {
  const [isEditing, setEditing] = useState(false);
  const [tab, setTab] = useState('story');
  const [text, setText] = useState('She took the helm before anyone had thought of asking her.');
  const [rival, setRival] = useState('');
  // The field is built here and handed to the tab as content, so its text lives outside the tab
  // bar and survives a change of tab. It is 20 lines tall against the single word of the other
  // tab, which gives the dialog two very different heights to even out.
  const story = <Field prose label="Story" lines={20} value={text} onChange={setText} />;
  const close = (): void => setEditing(false);
  return (
    <Page fill title="Records">
      <SplitPane wide label="Lists" side={<Lists onAdd={() => setEditing(true)} />}>
        <PageColumn>
          <SearchChoice
            wide
            label="Rival"
            noun={{ one: 'name', many: 'names' }}
            options={NAMES.map((name) => ({ value: name, label: name }))}
            value={rival}
            onChange={setRival}
          />
        </PageColumn>
      </SplitPane>
      <Modal
        tall
        width="editor"
        open={isEditing}
        onClose={close}
        title="Edit Mara"
        titleAction={<Button small>Preview</Button>}
        actions={<Button onClick={close}>Close</Button>}
      >
        <TabBar
          sticky
          label="Parts of the record"
          chosen={tab}
          onChoose={setTab}
          tabs={[
            { id: 'story', label: 'Story', content: story },
            { id: 'facts', label: 'Facts', count: 2, countHint: '2 facts wait', countTone: 'warning', content: 'Two.' },
          ]}
        />
      </Modal>
    </Page>
  );
}
