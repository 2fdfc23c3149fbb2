import { Ellipsis, Pencil, Plus, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { ArmedButton } from '../../../../src/renderer/components/shared/buttons/ArmedButton';
import { Button, IconButton } from '../../../../src/renderer/components/shared/buttons/Button';
import { CopyButton } from '../../../../src/renderer/components/shared/buttons/CopyButton';
import { Menu } from '../../../../src/renderer/components/shared/buttons/Menu';
import { OutsideLink } from '../../../../src/renderer/components/shared/buttons/OutsideLink';
import { TextQuestionDialog } from '../../../../src/renderer/components/shared/dialogs/TextQuestionDialog';
import { Choice, optionsOf } from '../../../../src/renderer/components/shared/fields/Choice';
import { CommitField, Field, NumberField } from '../../../../src/renderer/components/shared/fields/Field';
import { Radios } from '../../../../src/renderer/components/shared/fields/Radios';
import { Segments, Toggles } from '../../../../src/renderer/components/shared/fields/Segments';
import { Card } from '../../../../src/renderer/components/shared/layout/Card';
import { Contents } from '../../../../src/renderer/components/shared/layout/Contents';
import { Fold } from '../../../../src/renderer/components/shared/layout/Fold';
import { Page } from '../../../../src/renderer/components/shared/layout/Page';
import { Section } from '../../../../src/renderer/components/shared/layout/Section';
import { Stack } from '../../../../src/renderer/components/shared/layout/Stack';
import { TabBar } from '../../../../src/renderer/components/shared/layout/TabBar';
import { Toolbar } from '../../../../src/renderer/components/shared/layout/Toolbar';
import { PassageInContext } from '../../../../src/renderer/components/shared/prose/PassageInContext';
import { Callout } from '../../../../src/renderer/components/shared/status/Callout';
import { Badge, Chip } from '../../../../src/renderer/components/shared/status/Chip';
import { CountLine } from '../../../../src/renderer/components/shared/status/CountLine';
import { DetailList } from '../../../../src/renderer/components/shared/status/DetailList';
import { ExpandableValue } from '../../../../src/renderer/components/shared/status/ExpandableValue';
import { Failure } from '../../../../src/renderer/components/shared/status/Failure';
import { Empty } from '../../../../src/renderer/components/shared/status/Loaded';
import { Code, Note } from '../../../../src/renderer/components/shared/status/Note';
import { ProgressBar } from '../../../../src/renderer/components/shared/status/ProgressBar';
import { ResultLine } from '../../../../src/renderer/components/shared/status/ResultLine';
import { TONE_TEXT, type Tone } from '../../../../src/renderer/components/shared/tones';

const TONES = Object.keys(TONE_TEXT) as Tone[];
const KINDS = [
  { value: 'people', label: 'People', count: 2140 },
  { value: 'places', label: 'Places', count: 310 },
  { value: 'props', label: 'Props', count: 0 },
];
const NAMES = [
  { value: '12', label: 'Mara', group: 'People' },
  { value: '3', label: 'Varrick', group: 'People' },
  { value: '7', label: 'The Weighhouse', group: 'Places' },
];
const nothing = (): void => undefined;

function Buttons() {
  const [asking, setAsking] = useState(false);
  return (
    <Section title="Buttons">
      <Toolbar>
        {(['primary', 'plain', 'accent', 'warning', 'danger', 'quiet', 'quietDanger'] as const).map((tone) => (
          <Button key={tone} tone={tone}>
            {tone}
          </Button>
        ))}
        <Button disabled hint="Nothing has changed">
          Save
        </Button>
      </Toolbar>
      <Toolbar>
        <Button small icon={Plus}>
          Add
        </Button>
        <CopyButton small text="The Salt Road" />
        <ArmedButton small onConfirm={nothing}>
          Remove
        </ArmedButton>
        <Menu
          items={[
            { label: 'Rename…', icon: Pencil, onChoose: () => setAsking(true) },
            { label: 'Delete', icon: Trash2, danger: true, onChoose: nothing },
          ]}
        >
          <IconButton small icon={Ellipsis} label="More" />
        </Menu>
        <Button tone="link">Open Settings</Button>
      </Toolbar>
      {asking && (
        <TextQuestionDialog
          title="Rename"
          label="Name"
          initial="Mara"
          onAnswer={async () => undefined}
          onClose={() => setAsking(false)}
        />
      )}
    </Section>
  );
}

function Fields() {
  const [text, setText] = useState('Mara');
  const [age, setAge] = useState<number | null>(31);
  const [name, setName] = useState('12');
  const [kind, setKind] = useState('people');
  const [kinds, setKinds] = useState(['people']);
  const [reader, setReader] = useState('local');
  return (
    <Section title="Fields" note="Each has its name above it.">
      <Card>
        <Field
          label="Name"
          value={text}
          suggestions={['Mara Voss']}
          onChange={setText}
          error="Another character has this name."
        />
        <Field label="Notes" lines={2} value={text} onChange={setText} note="It grows with its text." />
        <Toolbar end={<Button tone="primary">Apply</Button>}>
          <Field label="Key" secret value={text} onChange={setText} />
          <CommitField label="Fixed" disabled value={text} onCommit={setText} />
          <NumberField label="Age" min={0} value={age} onChange={setAge} />
          <Choice label="Of" value={name} options={NAMES} onChange={setName} />
        </Toolbar>
        <Toolbar>
          <Segments label="Kind" value={kind} options={KINDS} onChange={setKind} />
          <Toggles label="Shown" values={kinds} options={KINDS} onChange={setKinds} />
        </Toolbar>
        <Radios
          label="Who reads"
          value={reader}
          options={optionsOf({ local: 'This computer', nobody: 'Nobody' }).map((option) => ({
            ...option,
            note: 'Costs nothing.',
          }))}
          onChange={setReader}
        />
      </Card>
    </Section>
  );
}

function Tellings() {
  return (
    <Section title="Telling">
      <Toolbar>
        {TONES.map((tone) => (
          <Badge key={tone} tone={tone} hint="What it means">
            {tone}
          </Badge>
        ))}
        <Badge dashed>a note</Badge>
        <ExpandableValue
          name="Book"
          capRem={16}
          value="The Salt Road, or What the Pilot Kept from the Harbour Master"
        />
        <Chip onRemove={nothing}>the pilot</Chip>
        <Chip tone="nonCanon" onOpen={nothing}>
          Mara (she stays)
        </Chip>
      </Toolbar>
      <Callout tone="nonCanon" title="A variant">
        Nothing here is canon.
      </Callout>
      <Failure sentence="The disk is full." onRetry={nothing} />
      <Failure sentence="Taleweft has not been told which AI may read your notes." />
      <Card tone="warning" title="Mara is in two places" actions={<Button small>Dismiss</Button>}>
        <DetailList
          details={[
            { label: 'Chapter', value: 'Harbour' },
            { label: 'Days between', value: 0 },
            { label: 'Note', value: '' },
          ]}
        />
        <CountLine
          counts={[
            { count: 1, words: ['finding', 'findings'], tone: 'warning' },
            { count: 0, words: 'new' },
            { count: 1200, words: 'dismissed', hint: 'By you' },
          ]}
        />
        <ProgressBar label="Reading" done={2} total={5} />
        <Stack>
          <ResultLine ok>The key works.</ResultLine>
          <Note>
            <Code>qwen2.5:7b</Code> is in <OutsideLink href="https://example.com">the library</OutsideLink>.
          </Note>
        </Stack>
      </Card>
      <Fold title="Dismissed" count={0} defaultOpen>
        <Empty>Nothing was dismissed.</Empty>
      </Fold>
    </Section>
  );
}

export function Exhibit() {
  const [tab, setTab] = useState('Overview');
  const tabs = ['Overview', 'Relationships', 'Knowledge', 'Personas', 'Pictures', 'Provenance'];
  return (
    <Page title="The kit" purpose="What pages are made of." actions={<Button tone="primary">Create</Button>}>
      <Contents>
        <Buttons />
        <Fields />
        <Tellings />
      </Contents>
      <PassageInContext
        heading="What the book says there"
        contextText="Fog lay on the quay. Mara took the helm unasked. Nobody spoke."
        spanStart={21}
        spanEnd={48}
        strong={[{ start: 26, end: 39 }]}
      />
      <TabBar
        label="Mara"
        chosen={tab}
        onChoose={setTab}
        tabs={tabs.map((label, count) => ({ id: label, label, count, content: label }))}
      />
    </Page>
  );
}
