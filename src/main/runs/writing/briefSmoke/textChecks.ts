/*
 * Checks the brief's wording and bookkeeping against a seeded corpus, one group for its sections,
 * one for its events and one for the assembler itself. Most assertions compare exact printed
 * phrases, so a change of wording in the brief fails here even when the data is right. `whole` and
 * `pure` are built by the caller, while variants are assembled on the spot with `briefOf`.
 * `checkEvents` also places two events of its own in ch-1, and its first count has to be taken
 * before they exist.
 */
import {
  type AssembledBrief,
  BRIEF_NO_TARGET,
  BRIEF_SECTION_LABEL,
  type BriefInput,
} from '../../../../shared/types/writing/brief';
import { listEventsWithChapter } from '../../../db/queries/timeline/storyEvents';
import { assembleBrief } from '../../../services/writing/brief/briefText';
import type { Recorder } from '../../kit/selfCheck';
import { DRAFT, GUESS, INTENT, placeIn } from './corpus';
import { briefOf, measureOf, omits, opts, refsOf, says, under } from './reading';

export function checkSections({ ok }: Recorder, whole: AssembledBrief): void {
  // The space after the two signs keeps `###` and `####` headings out of the list, so just the
  // top-level sections are compared.
  const headings = Array.from(whole.text.matchAll(/^## (.*)$/gm), ([, heading]) => heading);
  // The expected order is the key order of the label table, with `chosen` taken out because
  // `whole` is expected to print no such section. Reordering the table changes what this check
  // demands.
  const { chosen, ...always } = BRIEF_SECTION_LABEL;
  ok(
    '1. the sections stand in their order, and the account of the brief comes last',
    headings.join() === [...Object.values(always), 'How this brief was built'].join(),
    headings,
  );
  // The exact count of seven catches an extra or lost name that the two forbidden phrases alone
  // would miss.
  ok(
    '2. the cast is whom the chapters before cite: not the back matter, and no fact outside the canon',
    refsOf(whole).length === 7 && omits(whole, 'The Printer', 'struck from the canon'),
    refsOf(whole),
  );
  const withoutGuesses = briefOf('ch-3', { castDepth: 'book', includeInferred: false });
  // The expected text runs across two lines and into the start of a third, so it pins the order of
  // the facts as well as the mark on the guess. The second brief must lose the guess yet keep the
  // occupation, which shows that the filter takes out the single fact and not the whole entry.
  ok(
    '3. a guess is marked, and one that is left out does not come back from the record',
    says(
      whole,
      `- **currentStatus**: ${GUESS} _(inferred — the tool guessed this)_\n- **occupation**: banker\n_Some`,
    ) &&
      omits(withoutGuesses, GUESS) &&
      says(withoutGuesses, '- **occupation**: banker'),
  );
  const withoutDraft = briefOf('ch-4', { includeDraft: false });
  // The fence has four backticks because in Markdown a run of three inside the draft cannot close
  // it. Withholding has to show twice: the draft's word is gone from the text, and the report's
  // notice is set.
  ok(
    '4. the draft is sent whole, in a fence that it cannot close, or is said to be withheld',
    says(briefOf('ch-4'), `\`\`\`\`text\n${DRAFT}\n\`\`\`\`\n`, 'you are revising, not starting') &&
      omits(withoutDraft, 'telegram') &&
      withoutDraft.report.notices.draftWithheld,
  );
  ok(
    '5. two names with one family name are reported, and nothing is merged',
    says(whole, '1 group of names below may be the same person or place: Alexander Holder / Mr. Holder.'),
    whole.report.notices.suspectedDuplicates,
  );
  // The marker goes in where a chapter id would, so the assembler takes its path for work that has
  // no chapter yet.
  const newWork = briefOf(BRIEF_NO_TARGET);
  ok(
    '6. a piece without a chapter has no position, and says that there is nothing to continue',
    says(newWork, '# Brief — New work', 'No section has been created for this yet') && omits(newWork, '· position'),
  );
}

export function checkEvents({ ok }: Recorder): void {
  const chapterOf = new Map(listEventsWithChapter().map(({ id, chapterId }) => [id, chapterId]));
  // Strict comparison with null matters here: an event that has no chapter is kept with a null
  // value, whereas an id missing from the map would give undefined.
  const chapterless = [...chapterOf.keys()].filter((id) => chapterOf.get(id) === null);
  ok(
    '14i. ★★★ the read RETURNS the chapterless remainder — it is excluded from the brief, never from the row set',
    chapterOf.size === 4 && chapterless.join() === 'ev-orphan' && chapterOf.get('derived:ev-t1') === 'ch-3',
    { total: chapterOf.size, chapterless },
  );

  const [confirmed, provisional] = ['authored:placed-confirmed', 'authored:placed-provisional'];
  // The last argument marks an event as provisional: false for the first, true for the second.
  // Both go to ch-1, and the briefs below must be assembled after these calls to see them.
  placeIn(confirmed, 130, 'Mary slips out to the lane', false);
  placeIn(provisional, 140, 'Mary meets Sir George', true);
  const authors = briefOf('ch-1');
  // The two events differ in print: the author's one carries the label and its place after 'at',
  // while the derived one keeps its summary and has no label. Since both stand in one chapter, the
  // header has to explain both classes, and the old wording must be gone.
  ok(
    "14j. ★★★ 66-02 — an author's event is labelled and names its place after 'at'; the header names both classes",
    says(
      authors,
      "\n- [the author's] **Mary slips out to the lane** — Mary Ingles; at The Stable Lane\n",
      "Events marked [the author's] are the author's direction: follow them where they fit the request under WHAT TO WRITE, which comes first.",
      '\n- **The banker arrives**: Holder brings the coronet. — Alexander Holder\n',
    ) && omits(authors, 'include them', 'not authored instructions'),
    under(authors, '## What happens in this chapter'),
  );

  // The provisional event is the sole selection here, so withholding it leaves the events section
  // with zero rows.
  const ticked = briefOf('ch-1', { explicitOnly: true, selection: [{ kind: 'event', ref: provisional }] });
  // These lists come from `authors`, the brief without ticks, and not from `ticked`. They show
  // that the event is withheld by its own state and not by the selection.
  const events = authors.collected.find(({ kind }) => kind === 'event');
  // Gives undefined when no event collection is found. The comparisons of `withheld` and `derived`
  // with fixed strings then fail, so two undefined lists cannot pass as equal at the end.
  const listed = (list: 'withheld' | 'derived' | 'final') => events?.[list].map(({ ref }) => ref).join();
  ok(
    '14k. ★★★ 66-02 Q7-C — a provisional event is never carried, even ticked, and is listed as withheld',
    [authors, ticked].every((brief) => omits(brief, 'Mary meets Sir George')) &&
      measureOf(ticked, 'events')?.rows === 0 &&
      listed('withheld') === provisional &&
      listed('derived') === `derived:ev-banker,${confirmed}` &&
      listed('final') === listed('derived'),
    events,
  );
  // The events added above went to ch-1, so ch-3 still holds derived ones alone and must print the
  // header without the author's label.
  const manuscripts = briefOf('ch-3');
  ok(
    "14l. ★★ 66-02 — a chapter with no author's event keeps the old header and no label",
    says(
      manuscripts,
      'These are derived from the manuscript, not authored instructions — treat them as the shape of the chapter, not as orders.',
    ) && omits(manuscripts, "[the author's]"),
  );
}

export function checkAssembler({ ok }: Recorder, pure: BriefInput, whole: AssembledBrief): void {
  // The time of assembly is part of the input, which is why two calls on the same `pure` can match
  // byte for byte. A clock read inside the assembler could make the two texts differ.
  const [first, second] = [assembleBrief(pure, opts()), assembleBrief(pure, opts())];
  ok(
    '13. the assembler is deterministic — no clock inside it, so two identical calls are byte-identical',
    first.text === second.text && says(first, `assembled ${pure.assembledAt}`),
  );
  // A single `#` anywhere fails the plain format, so the corpus text that reaches this brief must
  // not contain one. `INTENT` is looked for in both formats to show that the change of format
  // leaves the author's words as they were.
  const plain = briefOf('ch-3', { castDepth: 'book', format: 'text' });
  ok(
    '13b. plain text adds no markdown, while every synopsis, fact and intent stays byte-identical',
    omits(plain, '#', '```', '**', '_(inferred') &&
      says(plain, '(inferred — the tool guessed this)', INTENT, 'Holder brings the coronet and his fear.') &&
      says(whole, INTENT),
    JSON.stringify(plain.text.slice(0, 50)),
  );
}
