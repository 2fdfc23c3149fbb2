/*
 * Checks the rule that picks a section's prose: its own text if it has any, otherwise the span of
 * its document, otherwise nothing. The inputs are plain objects derived from a few constants, so
 * no database is opened. The same inputs pass through the resolver, the editor seed and the drift
 * test, which have to agree on what counts as authored text. Offsets are counted in code points,
 * and one check uses a text where that differs from string indexes.
 */
import { sliceByCodepoint } from '../../../shared/common/codePoints';
import {
  hasAuthoredBody,
  hasDriftedFromSource,
  type SectionBodyInput,
  sectionBody,
  sectionEditorSeed,
} from '../../../shared/sections/sectionBody';
import { SECTION_ORIGIN_LABEL } from '../../../shared/types/sections/section';
import { CLOSINGS } from '../kit/closings';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../kit/selfCheck';
import { MANUSCRIPT } from './manuscriptFixture';

/**
 * Eighteen signs long, which is the distance between the offsets 13 and 31 used below.
 */
const SPAN = 'The fog had lifted';
/** Its first sign is one code point and two places of the string. */
const ASTRAL = `🜁 ${MANUSCRIPT}`;

/**
 * The base case: a complete span and no text of its own. Other cases are spread from it and change
 * one or more fields, so a failure points to the field that was changed.
 */
const detected: SectionBodyInput = { bodyText: '', documentContent: MANUSCRIPT, charStart: 13, charEnd: 31 };
/**
 * Keeps its document and offsets beside the new text, so that the two sources compete and the
 * resolver has to choose.
 */
const edited = { ...detected, bodyText: 'The fog had NOT lifted, and Varrick knew it.' };
const blank: SectionBodyInput = { bodyText: '', documentContent: null, charStart: null, charEnd: null };
const authored = { ...blank, bodyText: 'She had never seen the river frozen before.' };

const shown = JSON.stringify;

function checkSources({ ok }: Recorder): void {
  const found = sectionBody(detected);
  ok(
    '1. an unedited detected section resolves to its document span',
    found === SPAN,
    `got ${shown(found)} want ${shown(SPAN)}`,
  );
  const own = sectionBody(edited);
  ok(
    '2. an edited detected section resolves to its authored text, not the span',
    own === edited.bodyText,
    `got ${shown(own)}`,
  );
  // Exchanging the document under unchanged offsets would bring up foreign prose if the resolver
  // still looked at the span.
  const moved = sectionBody({ ...edited, documentContent: 'ENTIRELY DIFFERENT PROSE THAT MUST NEVER SURFACE.' });
  ok(
    '3. an edited section ignores its document entirely',
    moved === edited.bodyText && !moved.includes('NEVER SURFACE'),
    `got ${shown(moved)}`,
  );
  const written = sectionBody(authored);
  ok(
    '4. an authored-from-scratch section resolves to its own text with no span',
    written === authored.bodyText,
    `got ${shown(written)}`,
  );
  // Whitespace counts as authored text. If the resolver trimmed before testing, an author who had
  // cleared a section would see the old prose return.
  const blanks = '   \n  ';
  const cleared = sectionBody({ ...detected, bodyText: blanks });
  ok(
    '5. a deliberately cleared section stays cleared and does not fall back to the span',
    hasAuthoredBody('   ') && cleared === blanks,
    `got ${shown(cleared)}`,
  );
}

function checkOffsets({ ok }: Recorder): void {
  // The prefix adds two code points, so the span moves from 13 and 31 to 15 and 33.
  const resolved = sectionBody({ ...detected, documentContent: ASTRAL, charStart: 15, charEnd: 33 });
  ok(
    '6. a resolved span downstream of an astral character is codepoint-correct',
    resolved === SPAN,
    `got ${shown(resolved)} want ${shown(SPAN)}`,
  );
  const slice = sliceByCodepoint(ASTRAL, 15, 33);
  // The prefix takes three places of the string but only two code points, so this slice starts one
  // sign too early and ends at "lifte". The comparison proves that the sample can tell the two
  // ways of counting apart.
  const naive = ASTRAL.slice(15, 33);
  ok(
    '6b. sliceByCodepoint indexes codepoints, and the naive UTF-16 slice demonstrably differs',
    slice === SPAN && naive !== slice,
    `codepoint=${shown(slice)} naive=${shown(naive)}`,
  );
}

function checkSeeds({ ok }: Recorder): void {
  // The seed has to match what the reader sees. An empty editor over existing prose would invite
  // the author to save over it.
  const seed = sectionEditorSeed(detected);
  ok(
    '7. the editor seed for a never-edited detected section is its existing prose, not empty',
    seed === SPAN,
    `got ${shown(seed)}`,
  );
  const seeds = [edited, authored].map(sectionEditorSeed);
  ok(
    '7b. the editor seed for an already-edited section is its authored text',
    seeds[0] === edited.bodyText && seeds[1] === authored.bodyText,
    `edited=${shown(seeds[0])} authored=${shown(seeds[1])}`,
  );
  ok(
    '8. a freshly created section with no text and no span resolves to empty',
    sectionBody(blank) === '' && sectionEditorSeed(blank) === '' && !hasAuthoredBody(''),
    `got ${shown(sectionBody(blank))}`,
  );
}

function checkSpans({ ok }: Recorder): void {
  // Each gap removes one part of an otherwise complete span, which shows that all three parts are
  // needed.
  const [noContent, noStart, noEnd] = [{ documentContent: null }, { charStart: null }, { charEnd: null }].map((gap) =>
    sectionBody({ ...detected, ...gap }),
  );
  ok(
    '9. offsets without content, or content without both offsets, resolve to empty',
    noContent === '' && noStart === '' && noEnd === '',
    `noContent=${shown(noContent)} noStart=${shown(noStart)} noEnd=${shown(noEnd)}`,
  );
  // The end is far beyond the text, so the result runs from 13 to the last sign.
  const overrun = sectionBody({ ...detected, charEnd: 9999 });
  // Swapping the bounds, as substring does, would return the phrase here; the rule wants an empty
  // result instead.
  const inverted = sectionBody({ ...detected, charStart: 31, charEnd: 13 });
  ok(
    '10. an overrunning span clamps to the document end and an inverted span yields empty',
    overrun === 'The fog had lifted. Varrick said nothing.' && inverted === '',
    `overrun=${shown(overrun)} inverted=${shown(inverted)}`,
  );
  // Drift needs both an own text and a span to compare it with. The second case lacks the text,
  // the third lacks the span, and the last has both but they are equal, so only the first is true.
  const drift = [edited, detected, authored, { ...detected, bodyText: SPAN }].map(hasDriftedFromSource);
  ok(
    '11. drift is true only for an edited section whose text differs from its span',
    `${drift}` === 'true,false,false,false',
    `edited=${drift[0]} detected=${drift[1]} authored=${drift[2]} identical=${drift[3]}`,
  );
}

function checkOrigins({ ok }: Recorder): void {
  // Tested from both sides: each name needs a label that is not empty, and the equal count rules
  // out a label for a name outside this list.
  const origins = ['detected', 'imported', 'authored', 'promoted'];
  ok(
    '12. all three origins carry a non-empty author-facing label',
    origins.every((origin) => SECTION_ORIGIN_LABEL[origin]) &&
      Object.keys(SECTION_ORIGIN_LABEL).length === origins.length,
    `labels=${shown(SECTION_ORIGIN_LABEL)}`,
  );
}

const RUN: SelfCheckOptions = {
  name: 'SECTION_BODY',
  banner: 'SECTION_BODY smoke — one resolver over two prose sources (26-01)',
  closing: CLOSINGS.failureList,
};

/** A section's prose is its own text or a span of a document, and one rule decides which. */
export const runSectionBodySmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, (recorder) => {
    for (const check of [checkSources, checkOffsets, checkSeeds, checkSpans, checkOrigins]) check(recorder);
  });
