/*
 * Checks what a pass reports while it runs, and that following a refused value further back
 * changes nothing that the pass commits. The first half collects refusals and progress in one
 * list, so their order relative to each other is visible. The second half compares a pass that
 * stops at its refusal with passes that go on to the remaining window, which may answer badly,
 * answer well or throw.
 */
import type {
  AnchorProgress,
  AnchorRefusal,
  CounterfactualRecord,
} from '../../../../../shared/types/disclosure/anchoring';
import { countDisclosures } from '../../../../db/queries/disclosure/factDisclosures';
import { updateSecretProfile } from '../../../../db/queries/records/secretProfiles';
import type { Expectations } from '../../../kit/expectations';
import { byChapter, classesAddUp, HINT_RUN, LAMP, MIRROR, passWith, type Script, type ScriptedPass } from './fixture';

const NOWHERE = 'a quote that is nowhere in this book at all';

export async function checkSinks({ equal }: Expectations): Promise<void> {
  // Both sinks write here, so the refusal must come before the progress of the value that it
  // belongs to.
  const heard: (AnchorRefusal | AnchorProgress)[] = [];
  const hear = (news: AnchorRefusal | AnchorProgress): void => void heard.push(news);
  // With one asked value a count that climbs can't be told from one that stands still.
  updateSecretProfile('Secret P', { revelation: 'when the wall is opened' });
  // The exposed value is refused at its first window. The recognized one gets no answer in chapter
  // Two and the lamp in chapter One, so it takes two windows and still yields one progress
  // payload.
  const script: Script = (ask) => (ask.eventKind === 'exposed' ? NOWHERE : ask.passage.includes(LAMP) ? LAMP : '');
  const pass = await passWith(script, { onRefusal: hear, onAsk: hear });
  // A pass without a model must add nothing to the list; A26 would see a third payload.
  await passWith(undefined, { onAsk: hear });
  // Put back so that the later checks again have one value to ask about, which their counts of
  // asks rely on.
  updateSecretProfile('Secret P', { revelation: '' });

  equal(
    'A25. ★★ 39-07 — every refusal is handed to the sink AS IT HAPPENS, in the order the report carries',
    [heard.slice(0, 1), classesAddUp(pass)],
    [pass.refusals, true],
  );
  // Fields that are the same in both payloads. By the first one Secret N's two quotations are
  // already placed, hence 2 anchored with 1 of them recognized.
  const alike = {
    anchoredExposed: pass.anchoredExposed,
    skippedQuoteAbsent: 1,
    secretName: 'Secret P',
    absentInvented: 1,
    absentTypography: 0,
    absentOutsideWindow: 0,
  };
  equal('A26. ★★ the progress sink fires once per ASK and its last payload agrees with the report', heard.slice(1), [
    { ...alike, asked: 1, anchored: 2, anchoredRecognized: 1 },
    { ...alike, asked: pass.askedResolver, anchored: pass.anchored, anchoredRecognized: pass.anchoredRecognized },
  ]);
}

/**
 * The sink is passed even when the flag is off, so an empty list shows that the flag itself keeps
 * it silent.
 */
async function walkOn(script: Script, counterfactual = true) {
  const records: CounterfactualRecord[] = [];
  const pass = await passWith(script, { counterfactual, onCounterfactual: (record) => records.push(record) });
  return { pass, records };
}

/**
 * Drops the asks, which do grow when the walk goes on, and keeps the rest of the report for
 * comparison.
 */
const committedBy = ({ asks, ...committed }: ScriptedPass) => committed;

export async function checkCounterfactual({ equal }: Expectations): Promise<void> {
  const off = await walkOn(MIRROR, false);
  const on = await walkOn(MIRROR);
  equal(
    'A27. ★★★ 39-08 — OFF IS OFF: no flag ⇒ not one extra ask, and the counterfactual sink never fires',
    [off, on].map(({ pass, records }) => [
      pass.asks.length,
      records.map((each) => [each.outcome, each.furtherClasses]),
    ]),
    [
      [1, []],
      [2, [['fabricated', ['invented']]]],
    ],
  );
  equal(
    'A28. ★★★ ON CHANGES NOTHING COMMITTED — every field the metric reads is equal, field by field',
    [committedBy(on.pass), on.pass.skippedQuoteAbsent],
    [committedBy(off.pass), 1],
  );

  // Invented words are refused in chapter Two, then real words are found in chapter One at walk
  // index 1.
  const rescue = await walkOn(byChapter(MIRROR, HINT_RUN));
  const located: CounterfactualRecord = {
    secretName: 'Secret P',
    eventKind: 'exposed',
    documentId: 'doc-2',
    committedWalkIndex: 0,
    windowsRemaining: 1,
    committedClass: 'invented',
    windowsAsked: 1,
    outcome: 'located',
    locatedAtWalkIndex: 1,
    locatedVia: 'strict',
    furtherClasses: [],
    error: null,
  };
  // The table is counted as well as the report, so a located quote that was written as a row would
  // show. No other pass may run between the rescue and this count.
  equal(
    'A29. ★★★ THE RESCUE IS MEASURED AND NOT COMMITTED — the record says `located`, the metric says refused',
    [rescue.records, committedBy(rescue.pass), countDisclosures()],
    [[located], committedBy(off.pass), off.pass.anchored],
  );

  const tooSmall = 'context window too small for this passage';
  // Throws for chapter One alone, so the refusal in chapter Two already stands when the error
  // comes.
  const thrown = await walkOn(({ passage }) => {
    if (passage.includes('Chapter Two.')) return MIRROR;
    throw new Error(tooSmall);
  });
  equal(
    'A30. ★★★ A THROW IN THE CONTINUATION CANNOT KILL THE RUN — the committed refusal stands, the record says so',
    [thrown.records.map(({ outcome, error }) => [outcome, error]), committedBy(thrown.pass)],
    [[['error', tooSmall]], committedBy(off.pass)],
  );
}
