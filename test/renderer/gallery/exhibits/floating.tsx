import { FloatingPanel } from '../../../../src/renderer/components/shared/layout/FloatingPanel';
import { Page } from '../../../../src/renderer/components/shared/layout/Page';
import { Note } from '../../../../src/renderer/components/shared/status/Note';

export const Exhibit = () => (
  <Page fill title="A drawing">
    <div className="relative h-full min-h-96">
      <FloatingPanel title="2 cannot be placed" note={<Note>Drag it aside by its head.</Note>}>
        <Note>Nothing in the manuscript mentions the Salt Ledger.</Note>
      </FloatingPanel>
    </div>
  </Page>
);
