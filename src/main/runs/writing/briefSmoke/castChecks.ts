/*
 * Checks how a brief bounds its cast and how it treats the names and kinds an author has ticked.
 * checkCastBound reads briefs the caller has assembled, while checkTicks compares such a brief
 * with new ones that withTick assembles for chapter bd-2, so its base has to be a brief of that
 * same chapter. checkChosenRows instead gives a hand-made input to assembleBrief. Several expected
 * figures are literals that follow from the CROWD seeds, so changing those rows means changing the
 * figures here.
 */
import {
  type AssembledBrief,
  BRIEF_CAST_FULL_CAP,
  BRIEF_CHOSEN_ROW_LABEL,
  BRIEF_KIND_HEADING,
  BRIEF_SECTION_LABEL,
  type BriefInput,
} from '../../../../shared/types/writing/brief';
import { assembleBrief } from '../../../services/writing/brief/briefText';
import { narrowRefsOfKind } from '../../../services/writing/brief/ticks';
import type { Recorder } from '../../kit/selfCheck';
import { CROWD, CROWD_FULL_EXPECTED } from './corpus';
import { briefOf, measureOf, omits, opts, refsOf, refsOfKind, says } from './reading';

const GHOST = 'No Such Person At All';

/**
 * Worked out as the total less the summarised: 16 members with 6 summarised would leave 10 in
 * full.
 */
export const inFull = ({ report }: AssembledBrief): number => report.castCount - report.notices.castSummarised;

export function checkCastBound({ ok }: Recorder, crowd: AssembledBrief, roster: AssembledBrief, whole: AssembledBrief) {
  const { castCount, notices } = crowd.report;
  const summarised = CROWD.length - BRIEF_CAST_FULL_CAP;
  // A full entry is recognised by a fact bullet directly under its heading. With every expected
  // name found that way and exactly the remainder summarised, no other member can have been given
  // in full.
  ok(
    `27. ★★ AC-1 the cast is tiered BY PRESENCE — ${BRIEF_CAST_FULL_CAP} in full, and they are the right ${BRIEF_CAST_FULL_CAP}`,
    castCount === CROWD.length &&
      notices.castSummarised === summarised &&
      says(crowd, ...CROWD_FULL_EXPECTED.map((name) => `#### ${name}\n- **`)),
    { castCount, full: inFull(crowd), summarised: notices.castSummarised, expected: CROWD_FULL_EXPECTED },
  );
  // Crowd Anna has 40 passages but only 2 facts, while Crowd Fen has 6 facts and a single passage.
  // Ranking by facts would swap them, so the pair shows which measure decides.
  const isThin = says(crowd, '#### Crowd Anna') && omits(crowd, '…and 2 more recorded about Crowd Anna');
  const isDemoted = says(crowd, '…and 8 more recorded about Crowd Fen');
  ok(
    '28. ★★ AC-1 presence, not fact count — the most present member is thin and the fattest is demoted',
    isThin && isDemoted,
    { isThin, isDemoted },
  );
  // CROWD is listed in the order the brief prints, so one comparison covers both a lost name and a
  // moved one. Ranking decides only how much is said of a member, not where it stands.
  ok(
    '29. ★★ AC-2 NOBODY IS DROPPED, and the order did not move',
    refsOf(crowd).join() === CROWD.map(([, name]) => name).join(),
    refsOf(crowd),
  );
  // Crowd Kiln has a profile description to serve as its one line. Crowd Hal has no profile, so
  // its heading runs straight into the held-back count, which equals its 3 seeded facts.
  ok(
    '30. ★★ AC-3 a summarised member still says who it is — name, headline, and what was held back',
    says(
      crowd,
      '#### Crowd Kiln\nsomewhere on the platform\n_…and 6 more recorded about Crowd Kiln, not included here._',
      '#### Crowd Hal\n_…and 3 more recorded about Crowd Hal',
    ),
    crowd.text.split('#### Crowd Kiln')[1]?.slice(0, 120) ?? 'ABSENT',
  );
  ok(
    '31. ★★ AC-3 the brief STATES the bound at the top of the cast, and it is not the roster sentence',
    says(
      crowd,
      `The ${BRIEF_CAST_FULL_CAP} the recent prose has most to say about are given in full`,
      `The other ${summarised} carry their name and one line`,
    ) &&
      omits(crowd, 'chosen alphabetically') &&
      !notices.castRankArbitrary,
    notices.castRankArbitrary,
  );
  // The roster brief is for a book whose only chapter has no prose, so there is no presence to
  // rank by and the alphabetical order has to be admitted in the text.
  ok(
    '32. ★★ AC-4 the roster is bounded too, and says its ranking was ALPHABETICAL, not a judgement',
    inFull(roster) === BRIEF_CAST_FULL_CAP &&
      roster.report.notices.castRankArbitrary &&
      says(
        roster,
        'chosen alphabetically, not by importance',
        'nothing has been written yet for anyone to appear in',
      ) &&
      refsOf(roster).length === roster.report.castCount,
    [roster.report.castCount, inFull(roster), roster.report.notices.castRankArbitrary],
  );
  ok(
    '33. AC-2 a cast SMALLER than the cap is untouched — no bound line, nothing summarised',
    inFull(whole) === whole.report.castCount &&
      whole.report.castCount < BRIEF_CAST_FULL_CAP &&
      !whole.report.notices.castRankArbitrary &&
      omits(whole, 'carry their name and one line'),
    [whole.report.castCount, inFull(whole)],
  );
}

const charactersOf = (brief: AssembledBrief) => refsOfKind(brief, BRIEF_KIND_HEADING.character);

/**
 * Assembles bd-2 again with a single character ticked and puts the character notice beside the
 * brief, so that the checks can read the counts and the text together.
 */
function withTick(ref: string) {
  const brief = briefOf('bd-2', { selection: [{ kind: 'character', ref }] });
  return { ...brief, notice: brief.report.notices.selected.find(({ kind }) => kind === 'character') };
}

export function checkTicks({ ok }: Recorder, base: AssembledBrief, whole: AssembledBrief): void {
  const chosen = measureOf(base, 'chosen');
  // The report still measures the chosen section, at zero characters and zero rows; what must be
  // missing is its label in the text.
  ok(
    '34. ★★★ an EMPTY selection assembles the pre-57-05 brief, and the ninth section is absent from it',
    base.report.notices.selected.length === 0 &&
      chosen?.characters === 0 &&
      chosen.rows === 0 &&
      omits(base, BRIEF_SECTION_LABEL.chosen),
    chosen,
  );
  const derived = charactersOf(base);
  const narrowed = withTick(derived[0] ?? '');
  // Gives one list of names per kind, in the order of BRIEF_KIND_HEADING. The comparison in 35
  // replaces the first list and keeps the rest, so it relies on character being the first key
  // there.
  const castOf = (brief: AssembledBrief) => Object.values(BRIEF_KIND_HEADING).map((kind) => refsOfKind(brief, kind));
  ok(
    '35. ★★★ CP-2 a tick narrows ONLY its own kind — every other kind derives exactly as before',
    derived.length > 1 && castOf(narrowed).join() === [derived[0], ...castOf(base).slice(1)].join(),
    [castOf(base), castOf(narrowed)],
  );
  // The crowd derives 9 characters, so one tick reports 1 chosen, 9 derived and 8 excluded.
  ok(
    '36. ★★★ AC-2 the brief STATES the choice and the exclusion, in the report AND in words',
    narrowed.notice?.chosen === 1 &&
      narrowed.notice.derived === derived.length &&
      narrowed.notice.excluded === derived.length - 1 &&
      says(narrowed, 'chosen by the author', 'left out by that choice'),
    narrowed.notice,
  );
  // The name comes from a brief of another book in the same series: it has a record, but the
  // chapter before bd-2 does not cite it. That separates this case from the ghost below, which has
  // no record at all.
  const outsider = charactersOf(whole).find((name) => !derived.includes(name)) ?? '(none)';
  const beyond = withTick(outsider);
  ok(
    '37. ★★★ CP-2 `literal` — a chosen ref the derivation never surfaced is CARRIED and counted',
    beyond.notice?.beyondDerived === 1 &&
      charactersOf(beyond).includes(outsider) &&
      says(beyond, 'the window would not have surfaced at all'),
    [outsider, beyond.notice?.beyondDerived],
  );
  const ghost = withTick(GHOST);
  ok(
    '38. ★★ an unresolvable tick is NAMED in the brief, not silently discarded',
    ghost.notice?.unresolved.join() === GHOST &&
      says(ghost, GHOST, 'Nothing was silently dropped.') &&
      !charactersOf(ghost).includes(GHOST),
    ghost.notice?.unresolved,
  );

  const ticks = ['b', 'z'].map((ref) => ({ kind: 'character' as const, ref }));
  // From a, b, c with ticks b and z, b is kept, z is added as 1 beyond the derived, and a and c
  // are the 2 dropped out of 3, hence "b,z,3,2,1". No tick is a prop, so that kind comes back as
  // it went in.
  const ofKind = narrowRefsOfKind(['a', 'b', 'c'], ticks, 'character');
  const ofOtherKind = narrowRefsOfKind(['a'], ticks, 'prop');
  ok(
    '40. ★★ `narrowRefsOfKind` is pure, and reports the arithmetic the brief prints',
    ofKind.narrowed &&
      [...ofKind.refs, ofKind.derivedCount, ofKind.droppedFromDerived, ofKind.beyondDerived].join() === 'b,z,3,2,1' &&
      !ofOtherKind.narrowed &&
      ofOtherKind.refs.join() === 'a',
    ofKind,
  );
}

export function checkChosenRows({ ok }: Recorder, pure: BriefInput): void {
  const chosen: BriefInput['chosen'] = [
    { kind: 'arc', name: 'The Coronet Affair', body: 'an arc the author pointed at' },
    { kind: 'reference', name: 'Tallow Street Irregulars', body: 'a reference the author pointed at' },
  ];
  // With derived at 0 there was nothing for the choice to replace, so the "in place of" sentence
  // has to stay out.
  const counts = { chosen: 1, derived: 0, excluded: 0, beyondDerived: 0, unresolved: [] };
  const selectionNotices = chosen.map(({ kind }) => ({ kind, ...counts }));
  const brief = assembleBrief({ ...pure, chosen, selectionNotices }, opts());
  ok(
    '39. ★★★ CP-1 `arm-c` the ninth section RENDERS when one of the four kinds is ticked',
    says(brief, 'Also chosen by the author') &&
      measureOf(brief, 'chosen')?.rows === 2 &&
      omits(brief, 'in place of the 0 this brief would have derived'),
    measureOf(brief, 'chosen'),
  );
  // Arcs and references share one section, so the label on each row is what tells a reader which
  // kind of claim it makes.
  ok(
    '39b. ★★★ CP-1 `arm-c`’s CON, ANSWERED — every row carries its own kind, so four claims stay four',
    says(brief, 'Story arc** — The Coronet Affair', 'Reference** — Tallow Street Irregulars'),
    chosen.map(({ kind }) => says(brief, BRIEF_CHOSEN_ROW_LABEL[kind])),
  );
}
