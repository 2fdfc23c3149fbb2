/*
 * Feeds literal names and sentences to the shared name classifier and grouper and to the
 * identity-claim detector, and compares each answer with a fixed expectation. The first check
 * function covers pairs, chained groups, the token diff and the two reaches. The second covers
 * relationship texts that do or do not claim two names are one person. Both report to the recorder
 * handed out by `selfCheck`, which yields the 0 or 1 result, and neither depends on what the other
 * did.
 */
import { AUTO_SAFE_CLASSES } from '../../../../shared/identity/mergeRefusals';
import { classifyPair, groupNames } from '../../../../shared/identity/nameGroups';
import {
  PHONETIC_STANDARD,
  PHONETIC_WIDE,
  phoneticDiff,
  phoneticSettings,
} from '../../../../shared/identity/phonetics';
import type { FoundClass } from '../../../../shared/types/identity/identity';
import { identityClaimPhrase } from '../../../services/ingestion/promotion';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';

const RESPELLINGS = [
  ['Mariline', 'Maryline'],
  ['Mariline', 'Marilyn'],
  ['Maryland', 'Maryline'],
  ['The Neighbor', 'The Neighbour'],
  ['Sublimated Ascendant', 'Sublimated Ascendants'],
  ['Marilyn Marie Creu', 'Marilyn Marie Crew'],
] as const;
const CLEAN_CAST = ['Aldric Varnes', 'Dr. John H. Watson', 'Maren Tolvey', 'Mycroft Varnes'];
const PHONETIC = 'phonetic-variant';

/**
 * Returns the members of the first phonetic group and ignores groups of other classes. With no
 * such group the result is undefined, which check 9 wants and check 2 turns into a readable
 * message.
 */
const phoneticGroup = (names: string[]): string[] | undefined =>
  groupNames(names, PHONETIC_STANDARD).find(({ identityClass }) => identityClass === PHONETIC)?.members;

function check({ ok }: Recorder): void {
  // Compares with `===`, so an expected null is met by null alone and not by undefined. The reach
  // is standard unless a caller passes another, as check 10 does.
  function pair(label: string, a: string, b: string, expected: FoundClass | null, settings = PHONETIC_STANDARD): void {
    const found = classifyPair(a, b, settings);
    ok(label, found === expected, found);
  }

  pair('1. "Gram" ≟ "Grama" is phonetic-variant (invisible to all three shipped classes)', 'Gram', 'Grama', PHONETIC);
  // "Gram" to "Grama" is one edit and "Grama" to "Grandma" is two, so the three names can form one
  // group through the middle spelling although the two ends do not match directly.
  const chain = phoneticGroup(['Gram', 'Grama', 'Grandma']);
  ok(
    '2. ★ "Gram" ≟ "Grama" ≟ "Grandma" is ONE group of three (the chain through the middle spelling)',
    chain?.length === 3,
    chain?.join(' ≟ ') ?? 'no phonetic group',
  );
  // Going from "Gram" to "Grandma" takes three insertions. If this pair matched by itself, check 2
  // would pass even with chaining broken.
  pair(
    '2b. …and the end pair alone would NOT have paired (distance 3) — the chain is load-bearing',
    'Gram',
    'Grandma',
    null,
  );
  // "Father" and "Mother" differ by two letters, the same distance as "Grama" and "Grandma", so
  // edit distance cannot tell the cases apart. The refusal has to come from the differing first
  // letters.
  pair(
    `3. ★ "Marilyn's Father" ≟ "Marilyn's Mother" is NOT grouped (the shared-prefix floor)`,
    "Marilyn's Father",
    "Marilyn's Mother",
    null,
  );
  pair(
    `3b. …nor "Maryline's Father" ≟ "Maryline's Mother", the second live instance`,
    "Maryline's Father",
    "Maryline's Mother",
    null,
  );
  // Guards the refusals above: a classifier that matched nothing would satisfy checks 3 and 3b but
  // fail here.
  pair(
    '4. ★★ NON-VACUITY: "Miss Stoner" ≟ "Miss Stoper" DOES fire (two different women — a question, never a verdict)',
    'Miss Stoner',
    'Miss Stoper',
    PHONETIC,
  );
  // Comparing the whole joined list means that adding any other class to the constant fails this
  // check, not just adding the phonetic one.
  const safe = AUTO_SAFE_CLASSES.join(',');
  ok(
    '5. ★ phonetic-variant is NOT in AUTO_SAFE_CLASSES (which still holds case-variant alone)',
    safe === 'case-variant',
    safe,
  );
  pair(
    '6. ★ "Wynn" ≟ "Wynn Shepard" is STILL near-name (the subset rule is untouched)',
    'Wynn',
    'Wynn Shepard',
    'near-name',
  );
  // Both names have two tokens, so neither is a subset of the other and the near-name rule of
  // check 6 does not compete.
  pair(
    '6b. …while "Wyenn Shepard" ≟ "Wynn Shepard" is phonetic — equal token counts, so never both',
    'Wyenn Shepard',
    'Wynn Shepard',
    PHONETIC,
  );
  for (const [a, b] of RESPELLINGS) pair(`7. "${a}" ≟ "${b}"`, a, b, PHONETIC);
  // The expected tokens are lower case although the input is capitalised, so the diff is made on
  // normalised names.
  const diff = phoneticDiff('Mariline', 'Maryline');
  ok(
    '8. the differing tokens are reported for the card ("mariline" / "maryline")',
    diff?.from === 'mariline' && diff.to === 'maryline',
    diff,
  );
  ok(
    '9. ★ a clean fixture yields ZERO phonetic groups and the gate still PASSES (no yield is asserted)',
    !phoneticGroup(CLEAN_CAST),
  );
  pair(
    `10. reach "wide" finds "Marilyn's Father" ≟ "Marilyn's Mother" that standard refuses`,
    "Marilyn's Father",
    "Marilyn's Mother",
    PHONETIC,
    PHONETIC_WIDE,
  );
  // Compares by object identity: an equal copy of the standard settings would fail, as would an
  // error on an unknown reach.
  ok(
    '10b. ★ an unknown / absent reach falls back to STANDARD — the wide net must be asked for by name',
    [undefined, 'standard', 'bogus'].every((reach) => phoneticSettings(reach) === PHONETIC_STANDARD),
  );
  ok(
    '10c. ★ reach cannot touch the auto-safe class: "varnes" ≟ "Varnes" is case-variant at BOTH reaches',
    [PHONETIC_WIDE, PHONETIC_STANDARD].every((reach) => classifyPair('varnes', 'Varnes', reach) === 'case-variant'),
  );
}

function checkIdentityClaims({ ok }: Recorder): void {
  // The relation contains "same character" and the dynamic contains "same person". The check
  // demands the exact phrase from the relation, so a hit on some other wording does not pass.
  const drift = identityClaimPhrase({
    relation:
      "Gram and Grandma appear to be the same character referred to by variant names; in this chunk 'Grama' performs the actions attributed elsewhere to Gram.",
    dynamic: 'same person; no relational dynamic',
  });
  ok('11. ★ the live Gram/Grandma identity claim is caught', drift === 'same character', drift);
  const friendship = identityClaimPhrase({
    relation: 'former friend, companion and lodger',
    dynamic: 'Watson thinks warmly of Varnes, though they have grown apart.',
    history: 'They lodged together at Tallow Street until a marriage parted them.',
    speaks_to_them: "Watson calls Varnes 'my former friend and companion'.",
  });
  ok("11b. ★★ NON-VACUITY: clean-aldric's REAL Watson→Varnes FRIEND_OF is NOT caught", friendship === '', friendship);
  // The history holds the words "same person", which would count as a claim in a scanned field.
  // What is tested is therefore the choice of fields, not the list of phrases.
  const mention = { relation: 'brother', history: 'For years the villagers thought they were the same person.' };
  ok(
    '11c. …and a passing mention outside relation/dynamic does not trip it either',
    identityClaimPhrase(mention) === '',
  );
}

const OPTIONS: SelfCheckOptions = {
  name: 'NAME_DRIFT',
  banner: 'NAME_DRIFT gate — the fourth identity class, and the identity-claim refusal',
  closing: { failed: ({ failed, labels }) => `NAME_DRIFT_SMOKE_FAILED ${failed}: ${labels.join(' | ')}` },
};

/** Spellings of one spoken name are found and chained, and never merged without the author. */
export const runNameDriftSmoke = (): Promise<0 | 1> =>
  selfCheck(OPTIONS, (recorder) => {
    check(recorder);
    checkIdentityClaims(recorder);
  });
