/*
 * Checks that a brief takes its history and cast from the reading order it is given, and what it
 * falls back on when there is none. checkReadingOrders compares the default order with the
 * reversed one and holds the report and the preview against the full text. checkFallbacks briefs a
 * book without an arrangement and shows by row counts that this stored nothing. The same two names
 * recur throughout: Holder is cited in the first chapter's prose and Stoner in the second's.
 */
import { eq } from 'drizzle-orm';
import {
  DEFAULT_ARRANGEMENT_NAME,
  NO_ARRANGEMENT_NAME,
  SPINE_ORDER_NAME,
} from '../../../../shared/types/sections/arrangement';
import { type AssembledBrief, BRIEF_EXCERPT_LIMIT } from '../../../../shared/types/writing/brief';
import { schema } from '../../../db/database';
import { countRows } from '../../../db/queries/common/countRows';
import { previewBrief } from '../../../services/writing/brief';
import type { Recorder } from '../../kit/selfCheck';
import { NOARR, T1, T2 } from './corpus';
import { briefOf, castHolds, omits, opts, refsOf, says } from './reading';

const [HOLDER, STONER] = ['Alexander Holder', 'Helen Stoner'];
/**
 * A preview and a brief are assembled at different moments, so their timestamps can differ.
 * Replacing a stamp such as 2026-07-31T00:00:00.000Z on both sides leaves only real differences.
 */
const undate = (text: string): string => text.replace(/\d{4}-\d\d-\d\dT[\d:.]+Z/g, '<when>');

export async function checkReadingOrders(
  { ok }: Recorder,
  whole: AssembledBrief,
  last: AssembledBrief,
  alt: string,
): Promise<void> {
  // No depth is given, as with the brief called last, so the reading order is the one thing that
  // differs between the two. Reversed puts ch-1 directly before ch-3, where the default puts ch-2.
  const altLast = briefOf('ch-3', {}, alt);
  ok(
    '14. the same chapter briefed under a second reading order gets a different history and a different cast',
    altLast.report.arrangementName === 'Reversed' &&
      castHolds(altLast, HOLDER, STONER) &&
      castHolds(last, STONER, HOLDER) &&
      says(altLast, 'Holder brings the coronet and his fear.') &&
      omits(altLast, 'Helen Stoner arrives before dawn'),
    [refsOf(altLast), refsOf(last)],
  );
  const altWhole = briefOf('ch-3', { castDepth: 'book' }, alt);
  // The includes test is needed because indexOf gives -1 for a missing title, which would count as
  // coming before anything. A missing second title fails by itself, as no position is below -1.
  const follows = ({ text }: AssembledBrief, first: string, second: string) =>
    text.includes(first) && text.indexOf(first) < text.indexOf(second);
  ok(
    "14b. the prior chapters are listed in THIS arrangement's order",
    follows(altWhole, T2, T1) && follows(whole, T1, T2),
    [altWhole.text.indexOf(T2), altWhole.text.indexOf(T1)],
  );

  const { castCount, factCount, orderSource, arrangementName, priorChapterCount } = whole.report;
  // Counts the printed facts by their bullets, which open with a lower-case field name such as
  // "build"; bullets that open with a capital are left out. With no match at all the length is
  // undefined, and the comparison fails.
  const bullets = whole.text.match(/^- \*\*[a-z]/gm)?.length;
  ok(
    '15. the report’s counts equal what was emitted — one cast heading per member, facts summing to the whole',
    castCount === refsOf(whole).length && factCount > 0 && factCount === bullets,
    { castCount, printed: refsOf(whole).length, factCount, bullets },
  );
  // ch-4 is included for its draft, whose repeated telegram alone is 4,200 characters (300 times
  // 14). The last condition in 16 needs at least one preview to be cut, or the truncated flag
  // would be tested on its false side only.
  const previews = await Promise.all(
    ['ch-3', 'ch-4'].map(async (chapterId) => ({
      preview: await previewBrief(chapterId, null, opts({ castDepth: 'book' })),
      brief: briefOf(chapterId, { castDepth: 'book' }),
    })),
  );
  ok(
    '16. the preview carries the report and a bounded excerpt, flagged when it is one',
    previews.every(
      ({ preview: { report, excerpt, truncated }, brief }) =>
        report.castCount === brief.report.castCount &&
        excerpt.length <= BRIEF_EXCERPT_LIMIT &&
        truncated === brief.text.length > BRIEF_EXCERPT_LIMIT &&
        undate(brief.text).startsWith(undate(excerpt)),
    ) && previews.some(({ preview }) => preview.truncated),
    previews.map(({ preview, brief }) => [preview.excerpt.length, preview.truncated, brief.text.length]),
  );
  // Of the book's four chapters, ch-1 and ch-2 come before ch-3 and ch-4 after it, hence 2.
  ok(
    '21. a book that HAS a working arrangement is unchanged, and reports `arrangement`',
    orderSource === 'arrangement' && arrangementName === DEFAULT_ARRANGEMENT_NAME && priorChapterCount === 2,
    { orderSource, arrangementName },
  );
  ok(
    '22. a NAMED non-working arrangement still resolves from its stored slots',
    altWhole.report.orderSource === 'arrangement' && altWhole.report.arrangementName === 'Reversed',
    [altWhole.report.orderSource, altWhole.report.arrangementName],
  );
}

/** Answers its part of the run's last line. */
export function checkFallbacks({ ok }: Recorder, whole: AssembledBrief, roster: AssembledBrief): string {
  const arrCount = () => countRows(schema.arrangements, eq(schema.arrangements.bookId, NOARR));
  // Arrangements are counted for this one book but slots for the whole series, so a slot written
  // under any book would show as well.
  const stored = () => `${arrCount()} arrangements, ${countRows(schema.arrangementSlots)} slots`;
  // Has to be read before the three briefs below, since they are the calls that must leave the
  // counts unchanged.
  const before = stored();
  const last = briefOf('na-3');
  const book = briefOf('na-3', { castDepth: 'book' });
  // The recent3 depth is only printed in 19, but it has to run so that "at any depth" in 20 covers
  // it too.
  const recent = briefOf('na-3', { castDepth: 'recent3' });
  const { orderSource, priorChapterCount, castCount, notices } = book.report;
  ok(
    '18. a book with NO arrangement row briefs from its own spine, with real prior chapters',
    orderSource === 'spine' && priorChapterCount === 2 && !notices.castFromRoster,
    { orderSource, priorChapterCount },
  );
  // The chapter before na-3 is na-2, which has Stoner's passage. The whole book adds na-1 and with
  // it Holder, so the wider cast must be strictly larger.
  ok(
    '19. and the cast-depth control is LIVE on it — last ⊂ book, and they differ',
    last.report.castCount < castCount && castHolds(last, STONER, HOLDER) && refsOf(book).includes(HOLDER),
    [last, recent, book].map(({ report }) => report.castCount),
  );
  // The zero shows that no arrangement exists for this book; the comparison with the earlier text
  // adds the slots, which the zero says nothing about.
  ok(
    '20. 🔴 and it WROTE NOTHING — no arrangement row minted, no slot inserted, at any depth',
    arrCount() === 0 && stored() === before,
    [stored(), before],
  );
  ok(
    '23. a book whose chapters carry no prose STILL falls back to the roster, and says so',
    roster.report.notices.castFromRoster && roster.report.castCount > 0,
    [roster.report.notices.castFromRoster, roster.report.castCount],
  );
  const unknown = briefOf('no-such-chapter');
  ok(
    '24. an unknown book and an unknown chapter still assemble rather than throwing',
    says(unknown, 'Unknown chapter', 'Untitled book') && unknown.report.orderSource === 'none',
  );
  // The last condition turns to a book that does have an arrangement, so the sentence cannot
  // simply be printed in every brief.
  ok(
    '25. the spine-ordered brief SAYS so in the text, and never reads "No arrangement"',
    says(book, 'No arrangement has been made', `reading order "${SPINE_ORDER_NAME}"`) &&
      omits(book, `reading order "${NO_ARRANGEMENT_NAME}"`) &&
      omits(whole, 'No arrangement has been made'),
  );
  return `order=${orderSource} prior=${priorChapterCount} cast last=${last.report.castCount}/book=${castCount}, arrangements still ${arrCount()}`;
}
