/*
 * Opens one of four reading dialogs at a time and prints what it answered. Each button draws its
 * dialog into state, and the dialog's callbacks lead to a single close function that clears it and
 * records the arguments.
 */
import { type ReactNode, useState } from 'react';
import { IngestPreflightDialog } from '../../../../src/renderer/components/ingestion/dialogs/IngestPreflightDialog';
import { IngestSourceDialog } from '../../../../src/renderer/components/ingestion/dialogs/IngestSourceDialog';
import { ReadAgainDialog } from '../../../../src/renderer/components/ingestion/dialogs/ReadAgainDialog';
import { ReadWithYourAiDialog } from '../../../../src/renderer/components/ingestion/dialogs/ReadWithYourAiDialog';
import { Button } from '../../../../src/renderer/components/shared/buttons/Button';
import { Page } from '../../../../src/renderer/components/shared/layout/Page';
import { Toolbar } from '../../../../src/renderer/components/shared/layout/Toolbar';
import type { SourceAnswers } from '../../../../src/shared/ingestion/sourceAnswers';

const FILE = new URLSearchParams(location.search).get('file') ?? 'salt-road.md';
const SOURCE: SourceAnswers = {
  hand: 'author',
  materialKind: 'prose',
  canonDefaultOff: false,
  who: { who: 'author', whoName: null },
};

/** The dialogs on the way to a reading, and what the last one handed back. */
export function Exhibit() {
  // The drawn element itself is kept, so its props are those from the moment the button was
  // pressed.
  const [dialog, setDialog] = useState<ReactNode>(null);
  const [handedBack, setHandedBack] = useState<unknown[]>([]);
  // Takes any number of arguments so that it fits every callback. Choosing a free text prints
  // ["free", and its title], while cancelling passes nothing and prints [].
  function close(...answer: unknown[]): void {
    setDialog(null);
    setHandedBack(answer);
  }
  // The keys become the button labels. The values are functions, so a dialog is not built until
  // its button is pressed, and awaiting the result suits the plain and the async ones alike.
  const dialogs = {
    source: () => (
      <IngestSourceDialog
        fileName={FILE}
        isOriginalAuthor
        prior={null}
        scannedName="Ada Vane"
        onConfirm={close}
        onCancel={() => close()}
        onChangeAuthorship={close}
      />
    ),
    price: () => (
      <IngestPreflightDialog
        load={(force, run) => taleweft.ingestion.preflight(FILE, force, run)}
        onConfirm={close}
        onCancel={() => close()}
      />
    ),
    packets: () => <ReadWithYourAiDialog filePath={FILE} source={SOURCE} onClose={close} />,
    // The texts are fetched before the dialog is drawn, so it opens with its list complete. If the
    // fetch fails, setDialog is not reached and the page stays as it was.
    again: async () => (
      <ReadAgainDialog
        texts={await taleweft.ingestion.storedTexts()}
        onFree={({ title }) => close('free', title)}
        onPaid={({ title }) => close('paid', title)}
        onCancel={() => close()}
      />
    ),
  };
  return (
    <Page title="Reading">
      <Toolbar>
        {Object.entries(dialogs).map(([name, draw]) => (
          <Button key={name} onClick={async () => setDialog(await draw())}>
            {name}
          </Button>
        ))}
      </Toolbar>
      <output>{JSON.stringify(handedBack)}</output>
      {dialog}
    </Page>
  );
}
