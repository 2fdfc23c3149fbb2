import { useState } from 'react';
import { Button } from '../../../../src/renderer/components/shared/buttons/Button';
import { Page } from '../../../../src/renderer/components/shared/layout/Page';
import { Section } from '../../../../src/renderer/components/shared/layout/Section';
import { ListSearch } from '../../../../src/renderer/components/shared/lists/ListSearch';
import { RowText } from '../../../../src/renderer/components/shared/lists/RowText';
import { TickBar } from '../../../../src/renderer/components/shared/lists/TickBar';
import { useListSearch } from '../../../../src/renderer/components/shared/lists/useListSearch';
import { useTicks } from '../../../../src/renderer/components/shared/lists/useTicks';
import { VirtualList } from '../../../../src/renderer/components/shared/lists/VirtualList';

interface Fact {
  name: string;
  quote: string;
}

const asked = new URLSearchParams(location.search);
const QUOTE = 'She took the helm before anyone had thought of asking her, and did not give it back. ';
const FACTS: Fact[] = Array.from({ length: Number(asked.get('rows') ?? 12) }, (_, index) => ({
  name: `Fact ${index + 1}`,
  quote: QUOTE.repeat(index % 3),
}));
const rowKey = ({ name }: Fact): string => name;

/** A queue to work off. `rows` in the address sets its length, and `box` gives it a box of its own to scroll in. */
export function Exhibit() {
  const [facts, setFacts] = useState(FACTS);
  const search = useListSearch(facts, ({ name, quote }) => [name, quote], { one: 'fact', many: 'facts' });
  const ticks = useTicks({ rows: search.rows, allRows: facts, rowKey });
  function accept(accepted: Fact[]): void {
    const names = new Set(accepted.map(rowKey));
    setFacts(facts.filter(({ name }) => !names.has(name)));
  }
  const findMore = (): void =>
    setFacts([
      ...FACTS.slice(0, 50).map(({ name, quote }) => ({ name: `New ${name}`, quote })),
      ...structuredClone(facts),
    ]);

  return (
    <Page title="Lists" actions={<Button onClick={findMore}>Find more</Button>}>
      <Section title="Waiting">
        <ListSearch {...search.box} label="Search facts" placeholder="Search…" />
        <TickBar ticks={ticks}>
          <Button small disabled={ticks.rows.length === 0} onClick={() => accept(ticks.rows)}>
            Accept selected
          </Button>
        </TickBar>
        <VirtualList
          key={search.query}
          label="Facts"
          height={asked.has('box') ? 'tall' : 'rows'}
          rows={search.rows}
          rowKey={rowKey}
          ticks={{ of: ticks, labelOf: rowKey }}
          renderRow={({ name, quote }) => <RowText title={name} detail={quote} />}
          actions={(fact) => (
            <Button small onClick={() => accept([fact])}>
              Accept
            </Button>
          )}
        />
        <Button>After the list</Button>
      </Section>
    </Page>
  );
}
