/*
 * Asks whether the series is the user's own work, records the answer, and where earlier entries
 * are affected offers to flag them anew. The order of recording and offering depends on the
 * answer. Someone else's material is declared at once and the offer follows. A change back to own
 * work that has entries to offer is declared only when the offer is answered or left. `offer`
 * decides which of the two views the dialog shows.
 */
import { useState } from 'react';
import type { AuthorshipSource, AuthorshipState } from '../../../shared/types/facts/authorship';
import { useAction } from '../../hooks/useAction';
import { useRequest } from '../../hooks/useRequest';
import { Button } from '../shared/buttons/Button';
import { Modal } from '../shared/dialogs/Modal';
import { Stack } from '../shared/layout/Stack';
import { Callout } from '../shared/status/Callout';
import { Note } from '../shared/status/Note';
import { ReflagOffer } from './ReflagOffer';

/**
 * Keyed by the full `AuthorshipSource` type, so a new source without a title fails to compile.
 */
const TITLES: Record<AuthorshipSource, string> = {
  'import-ask': 'Whose material is this?',
  'edit-ask': 'Whose material are you editing?',
  settings: 'Authorship',
};

/**
 * Its keys also define the patterns that the `scan` prop accepts, so the two can't drift apart.
 */
const PATTERN_LABEL = {
  gutenberg: 'an "Author:" line',
  frontmatter: 'the document’s frontmatter',
  byline: 'a byline',
};

const CHOICES = [
  {
    isOriginalAuthor: true,
    title: 'This is my own work',
    line: 'Edits are revisions to your own material. Nothing changes — no extra steps.',
  },
  {
    isOriginalAuthor: false,
    title: 'I’m working on someone else’s material',
    line: 'Fan fiction, a commission, or unattributed work. Originals are kept as reference, and what you add is marked as not part of the original canon.',
  },
];

interface AuthorshipDialogProps {
  open: boolean;
  onOpenChange(open: boolean): void;
  context: AuthorshipSource;
  /** The author that an imported file names. */
  scan?: { name: string; pattern: keyof typeof PATTERN_LABEL } | null;
  /**
   * Used only in the description for 'import-ask'; without it the text speaks of "material".
   */
  materialName?: string;
  /**
   * Called after the declaration has been stored, so not on Cancel and not while an offer to bring
   * entries into canon is still open.
   */
  onDeclared?(isOriginalAuthor: boolean): void;
}

/** Asks whose work the series is. Every opening begins with the question. */
export const AuthorshipDialog = (props: AuthorshipDialogProps) => (props.open ? <Question {...props} /> : null);

/**
 * Mounted only while the dialog is open, so `offer` and any failure start afresh each time.
 */
function Question({ onOpenChange, context, scan, materialName, onDeclared }: AuthorshipDialogProps) {
  const { data: state } = useRequest(() => taleweft.authorship.get(), []);
  // Null means the question is showing. `intoCanon` gives the direction of the offer and also
  // tells that the declaration is still owed.
  const [offer, setOffer] = useState<{ ids: string[]; intoCanon: boolean } | null>(null);
  const close = () => onOpenChange(false);

  async function declare(isOriginalAuthor: boolean): Promise<void> {
    // Without a scan the key is left out altogether, not sent as undefined.
    const scanned = scan ? { scannedAuthorName: scan.name } : {};
    await taleweft.authorship.declare({ isOriginalAuthor, declaredBy: 'human', source: context, ...scanned });
    onDeclared?.(isOriginalAuthor);
  }

  // Returns early in one case only: own work, after a recorded answer of someone else's, with
  // entries to offer. Otherwise it declares, then shows an offer or closes.
  const choose = useAction(async (isOriginalAuthor: boolean) => {
    // Asked again at the press, because `state` may not have loaded yet or may be older than the
    // latest declaration.
    const { declaration: withdrawn } = await taleweft.authorship.get();
    // Compares with false strictly: with no earlier declaration the value is undefined, there is
    // nothing to withdraw, and the code goes straight to declaring.
    if (isOriginalAuthor && withdrawn?.isOriginalAuthor === false) {
      const { ids } = await taleweft.authorship.reflagOffer(withdrawn.declaredAt);
      // Declared with her answer to the offer: were the application to end before it, nothing would offer them again.
      if (ids.length > 0) return setOffer({ ids, intoCanon: true });
    }
    await declare(isOriginalAuthor);
    // Own work needs no second offer, so an empty list stands in and the dialog closes.
    const { ids } = isOriginalAuthor ? { ids: [] } : await taleweft.authorship.reflagOffer();
    if (ids.length > 0) setOffer({ ids, intoCanon: false });
    else close();
  });
  // Stores the owed declaration for an offer into canon. For the other direction it does nothing,
  // as that answer was declared before the offer appeared.
  const answerOffer = async () => {
    if (offer?.intoCanon) await declare(true);
  };
  // Closing the dialog during an offer into canon still records the answer; closing it before any
  // choice records nothing. If the declaration fails, `close` is not reached and the dialog stays
  // open with the failure.
  const leave = useAction(async () => {
    await answerOffer();
    close();
  });

  // Cancel and the description vanish once an offer shows, since by then the question has been
  // answered.
  return (
    <Modal
      open
      width="medium"
      onClose={leave.run}
      title={TITLES[context]}
      description={!offer && descriptionOf(context, materialName)}
      failure={choose.failure ?? leave.failure}
      actions={!offer && <Button onClick={close}>Cancel</Button>}
    >
      {offer ? (
        <ReflagOffer {...offer} onRuled={answerOffer} onClose={leave.run} />
      ) : (
        <>
          {scan && (
            <Callout>
              The file names <strong>{scan.name}</strong> as the author (found in {PATTERN_LABEL[scan.pattern]}). That
              might be you — only you can say.
            </Callout>
          )}
          <Stack>
            {CHOICES.map(({ isOriginalAuthor, title, line }) => (
              <button
                key={title}
                type="button"
                aria-disabled={choose.busy}
                onClick={() => choose.run(isOriginalAuthor)}
                className="block w-full rounded-sm border border-edge/60 px-4 py-3 text-left hover:border-edge hover:bg-border/40 aria-disabled:opacity-70"
              >
                <span className="block font-medium text-text-strong">{title}</span>
                <span className="block text-sm text-muted">{line}</span>
              </button>
            ))}
          </Stack>
          <Note>Your answer is about the whole story, and not about one file.</Note>
          {state?.declared && <Note>{recordedLine(state)}</Note>}
        </>
      )}
    </Modal>
  );
}

/**
 * Both 'edit-ask' and 'settings' get the second text.
 */
const descriptionOf = (context: AuthorshipSource, materialName?: string): string =>
  context === 'import-ask'
    ? `You’re importing ${materialName ? `“${materialName}”` : 'material'}. Taleweft keeps original material intact when someone edits it, and it needs to know which kind of work this is.`
    : 'This series holds material that was imported as canon. Taleweft tracks whether edits to it are the original author’s revisions or someone else’s additions.';

function recordedLine({ isOriginalAuthor, declaration }: AuthorshipState): string {
  const whose = isOriginalAuthor ? 'your own work' : 'someone else’s material';
  // Keeps the first ten characters, which in an ISO timestamp are the year, month and day.
  const when = declaration ? ` — set ${declaration.declaredAt.slice(0, 10)}` : '';
  return `Currently recorded: ${whose}${when}. You can change this at any time.`;
}
