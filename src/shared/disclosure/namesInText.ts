import { codePointAt, indexCodePoints } from '../common/codePoints';
import type { Steps } from '../common/steps';
import { spellingForm } from '../identity/names';

/** A letter without a case is a word: scripts that have such letters may put no blank between two words. */
const WORD = /\p{Lo}|[\p{Lu}\p{Ll}\p{Lt}\p{Lm}\p{M}\p{N}]+/gu;

/** The names that go on alike after their first words. */
export interface Branch {
  next: Map<string, Branch>;
  ending: { name: string; form: string }[];
}

const newBranch = (): Branch => ({ next: new Map(), ending: [] });

/** Names in the form in which a text is searched for them. Make it once for many texts. */
export function branchesOf(names: Iterable<string>): Branch {
  const root = newBranch();
  for (const name of names) {
    const words = [...name.matchAll(WORD)];
    const [firstWord, lastWord] = [words[0], words.at(-1)];
    if (!firstWord || !lastWord) continue;
    const form = spellingForm(name.slice(firstWord.index, lastWord.index + lastWord[0].length));
    // "The Hound" begins a sentence in which the hound comes.
    const spellings = new Set([firstWord[0], firstWord[0].charAt(0).toUpperCase() + firstWord[0].slice(1)]);
    for (const spelling of spellings) {
      let branch = root;
      for (const word of [spelling, ...words.slice(1).map(([word]) => word)]) {
        const nextBranch = branch.next.get(word) ?? newBranch();
        branch.next.set(word, nextBranch);
        branch = nextBranch;
      }
      branch.ending.push({ name, form });
    }
  }
  return root;
}

const WORDS_A_STEP = 5_000;

/** Where a text first has each name as whole words, in code points. It reads the text once for all of them. */
export function* findNames(text: string, root: Branch): Steps<Map<string, number>> {
  const indexed = indexCodePoints(text);
  const offsets = new Map<string, number>();
  let begun: { start: number; branch: Branch }[] = [];
  let wordCount = 0;
  for (const { 0: word, index } of text.matchAll(WORD)) {
    wordCount += 1;
    if (wordCount % WORDS_A_STEP === 0) yield;
    if (begun.length === 0 && !root.next.has(word)) continue;
    begun = [...begun, { start: index, branch: root }].flatMap(({ start, branch }) => {
      const nextBranch = branch.next.get(word);
      return nextBranch ? { start, branch: nextBranch } : [];
    });
    for (const { start, branch } of begun) {
      for (const { name, form } of branch.ending) {
        // Other signs may part the same words: "with Mary, Anne and Tom" has no Mary Anne.
        if (offsets.has(name) || spellingForm(text.slice(start, index + word.length)) !== form) continue;
        offsets.set(name, codePointAt(indexed, start));
      }
    }
  }
  return offsets;
}
