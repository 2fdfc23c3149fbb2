import { codePointCount } from '../../../../../shared/common/codePoints';
import { getDatabase, schema } from '../../../../db/database';
import { listDisclosuresForFact } from '../../../../db/queries/disclosure/factDisclosures';
import { upsertSecretProfile } from '../../../../db/queries/records/secretProfiles';
import { anchorProseDisclosures, type ProseAnchorOptions } from '../../../../services/disclosure/proseAnchors';
import { type AnchorAsk, StubAnchorResolver } from '../../../../services/lanes/anchorResolver';
import { plantBook, plantFacts } from '../plant';

/** Two chapters. Secret N quotes the book in both its sentences; the first hint of Secret P needs a model. */

export const LAMP = 'The lamp was still burning';
export const HINT_RUN = 'he slid the jewel case under the loose board';
export const REVEAL_RUN = 'It was Rozaine who took the necklace';
export const TWICE = 'Nobody on deck spoke';
export const MIRROR = 'He glanced at the mirror and knew the whole of it';
export const HINT_OF_P = 'when Devanne first mentions the old wall to his guests';

/** The wave takes two places in the string, so an offset that isn't counted in code points is seen. */
const PROSE = [
  `Chapter One\n\n🌊 ${LAMP} when ${HINT_RUN}. The bell rang twice.\n\n`,
  `Chapter Two. ${TWICE}. The bell rang twice. ${REVEAL_RUN}, and he had taken it the night before the ship ever sailed. ${TWICE}.`,
].join('');

export const offsetOf = (words: string): number => codePointCount(PROSE.slice(0, PROSE.indexOf(words)));
export const chapterTwoAt = offsetOf('Chapter Two.');
export const citationAt = offsetOf('and he had taken it');

export function plantProse(): void {
  const codepointLength = codePointCount(PROSE);
  getDatabase()
    .insert(schema.documents)
    .values({ id: 'doc-2', title: 'The Necklace', content: PROSE, contentHash: 'doc-2', byteSize: 1, codepointLength })
    .run();
  plantBook('book-2', 2, 'The Necklace', [
    ['ch-A', 'One', 'doc-2', 0, chapterTwoAt],
    ['ch-B', 'Two', 'doc-2', chapterTwoAt, codepointLength],
  ]);
  upsertSecretProfile({
    name: 'Secret N',
    firstHinted: `when "${HINT_RUN}"`,
    revelation: `The purser: “${REVEAL_RUN}”.`,
  });
  upsertSecretProfile({ name: 'Secret P', firstHinted: ` ${HINT_OF_P} ` });
  upsertSecretProfile({ name: 'No fact', revelation: 'in the last chapter' });
  upsertSecretProfile({ name: 'No document', revelation: 'in the last chapter' });
  upsertSecretProfile({ name: 'Said twice', revelation: `"${TWICE}", after "${LAMP.slice(0, 12)}"` });
  plantFacts('secret', [
    ['a-keeper-of-N', 'Secret N', 'keeper'],
    ['fN', 'Secret N', 'content', 'doc-2', citationAt],
    ['fP', 'Secret P', 'stakes', 'doc-2', citationAt],
    ['z-keeper-of-P', 'Secret P', 'keeper'],
    ['uncited', 'No document', 'content'],
    ['twice', 'Said twice', 'content', 'doc-2', citationAt],
  ]);
}

export const emptyDisclosures = (): void => void getDatabase().delete(schema.factDisclosures).run();

/** The rows of a fact, each as its source, rung, ref and offset. */
export const placesOf = (factId: string, eventKind: string) =>
  listDisclosuresForFact(factId)
    .filter((row) => row.eventKind === eventKind)
    .map(({ source, position }) => [source, position.rung, position.ref, position.offset]);

/** The words with which a model answers an ask; none is "not here". */
export type Script = string | ((ask: AnchorAsk) => string);

export const byChapter =
  (inTwo: string, inOne: string): Script =>
  ({ passage }) =>
    passage.includes('Chapter Two.') ? inTwo : inOne;

/** One pass of the tool from an empty table, with what its model was asked and where the hint of Secret P came to stand. */
export async function passWith(script?: Script, options?: ProseAnchorOptions) {
  emptyDisclosures();
  const resolver = new StubAnchorResolver((ask) => {
    const quote = (typeof script === 'function' ? script(ask) : script) ?? '';
    return { found: quote !== '', quote };
  });
  const report = await anchorProseDisclosures('tool', script === undefined ? undefined : resolver, options);
  return { ...report, asks: resolver.asks, places: placesOf('fP', 'exposed') };
}

export type ScriptedPass = Awaited<ReturnType<typeof passWith>>;

export const classesOf = (pass: ScriptedPass) => [pass.absentInvented, pass.absentTypography, pass.absentOutsideWindow];

export const classesAddUp = (pass: ScriptedPass): boolean =>
  classesOf(pass).reduce((sum, count) => sum + count) === pass.skippedQuoteAbsent &&
  pass.refusals.length === pass.skippedQuoteAbsent;
