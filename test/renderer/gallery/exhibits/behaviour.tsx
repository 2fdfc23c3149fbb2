import { useState } from 'react';
import { ArmedButton } from '../../../../src/renderer/components/shared/buttons/ArmedButton';
import { Button } from '../../../../src/renderer/components/shared/buttons/Button';
import { Modal } from '../../../../src/renderer/components/shared/dialogs/Modal';
import { CommitField, Field } from '../../../../src/renderer/components/shared/fields/Field';
import { Page } from '../../../../src/renderer/components/shared/layout/Page';
import { SplitPane } from '../../../../src/renderer/components/shared/layout/SplitPane';
import { TabBar } from '../../../../src/renderer/components/shared/layout/TabBar';
import { Toolbar } from '../../../../src/renderer/components/shared/layout/Toolbar';
import { Failure } from '../../../../src/renderer/components/shared/status/Failure';
import { Loaded } from '../../../../src/renderer/components/shared/status/Loaded';
import { useRowAction } from '../../../../src/renderer/hooks/useAction';
import { useRequest } from '../../../../src/renderer/hooks/useRequest';

/** Everything that was asked for, in order. It stays under way until the test ends it. */
const calls: { what: string; end(failure?: string): void }[] = [];
Object.assign(window, { calls });

const call = (what: string): Promise<string> =>
  new Promise((resolve, reject) => {
    calls.push({ what, end: (failure) => (failure ? reject(new Error(failure)) : resolve(`Done: ${what}`)) });
  });

function Search() {
  const [query, setQuery] = useState('');
  const request = useRequest(async () => (query ? call(query) : null), [], [query]);
  return (
    <>
      <Field label="Query" value={query} onChange={setQuery} />
      <Loaded request={request} empty="Nothing found.">
        {(answer) => <p>{answer}</p>}
      </Loaded>
    </>
  );
}

function Rows() {
  const readingOf = useRowAction(call, 'Reading');
  return ['Mara', 'Varrick'].map((name) => {
    const { run, busy, failure, refused } = readingOf(name);
    return (
      <section key={name} aria-label={name}>
        <Button busy={busy && 'Reading…'} onClick={() => run(name)}>
          {refused ? 'Choose an AI' : 'Read'}
        </Button>
        <Failure sentence={failure} />
      </section>
    );
  });
}

function Draft() {
  const [text, setText] = useState('');
  return <Field label="Draft" value={text} onChange={setText} />;
}

function Editor({ onClose }: { onClose(): void }) {
  const [tab, setTab] = useState('draft');
  const remove = <ArmedButton onConfirm={() => call('remove')}>Remove</ArmedButton>;
  const tabs = [
    { id: 'draft', label: 'Text', content: <Draft /> },
    { id: 'more', label: 'More', content: remove },
  ];
  return (
    <Modal open width="editor" title="Editor" onClose={onClose}>
      <TabBar label="Editor" chosen={tab} onChoose={setTab} tabs={tabs} />
    </Modal>
  );
}

export function Exhibit() {
  const [editing, setEditing] = useState(false);
  const [stored, setStored] = useState('pilot');
  return (
    <Page fill title="Behaviour">
      <SplitPane label="Search" side={<Search />}>
        <form onSubmit={() => call('submit')}>
          <Toolbar>
            <Rows />
            <CommitField label="Trade" value={stored} onCommit={call} />
            <Button onClick={() => setStored('smuggler')}>Change from outside</Button>
            <Button type="submit" busy="Sending…">
              Send
            </Button>
            <Button onClick={() => setEditing(true)}>Edit</Button>
          </Toolbar>
        </form>
      </SplitPane>
      {editing && <Editor onClose={() => setEditing(false)} />}
    </Page>
  );
}
