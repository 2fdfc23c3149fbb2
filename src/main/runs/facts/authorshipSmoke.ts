import type { BibleFact } from '../../../shared/types/facts/facts';
import {
  declareAuthorship,
  getAuthorshipDeclaration,
  offerReflag,
  resolveAuthorship,
} from '../../db/queries/facts/authorship';
import { listFactsForSubject, setFactsCanonicalByIds, upsertFact } from '../../db/queries/facts/bibleFacts';
import { isDocumentNonCanonical, setDocumentNonCanonical } from '../../db/queries/facts/documents';
import { assembleSupersededFor } from '../../db/queries/facts/supersededQueries';
import { upsertCharacterProfile } from '../../db/queries/records/characters/characterProfiles';
import { recordAuthoredOverrides } from '../../services/facts/authoredWrites';
import { scanAuthorName } from '../../services/ingestion/authorScan';
import { type CitedText, storeText } from '../kit/citedText';
import { CLOSINGS } from '../kit/closings';
import { type Recorder, selfCheck } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';

/** In the author's own work her word is canon; in somebody else's it is a proposal. */

const SUBJ_UNDECLARED = 'Ferrant Undeclared';
const SUBJ_AUTHOR = 'Ferrant Declared Mine';
const SUBJ_NOT_AUTHOR = 'Ferrant Declared Theirs';
const SUBJ_PRISTINE = 'Ferrant Untouched';

const AUTHOR = 'Ottoline Quarrender';
const Q_OCC = 'consulting detective';
const BARISTA = 'barista in modern Seattle';
const PRIVATE = 'private consulting detective';
const DOC = `The brass plate by the door said it plainly: Ferrant, ${Q_OCC}.
He listened with his eyes shut and spoke as if each word had to be paid for.
`;
const PASTICHE = 'Ferrant runs a coffee bar by the sea';

function seedImportedCanon(name: string, text: CitedText): void {
  upsertCharacterProfile({ name, occupation: Q_OCC });
  const claim = { subjectKind: 'character', subjectRef: name, field: 'occupation', assertedValue: Q_OCC } as const;
  upsertFact({ ...claim, origin: 'revealed', confidence: 'high', evidence: [text.cite(Q_OCC)] });
}

const editOccupation = (name: string, occupation: string): number =>
  recordAuthoredOverrides('character', name, { name, occupation }, 'human');

const occupationFact = (name: string): BibleFact | undefined =>
  listFactsForSubject('character', name).find((fact) => fact.field === 'occupation');

/** Edits an occupation, and tells whether the new value stands as it should. */
function checkEdit({ ok }: Recorder, label: string, name: string, value: string, isCanon: boolean): void {
  const n = editOccupation(name, value);
  const fact = occupationFact(name);
  const isRuled = fact?.inCanon === isCanon && fact.ratified === isCanon;
  ok(
    label,
    n === 1 && fact?.assertedValue === value && isRuled,
    `n=${n} inCanon=${fact?.inCanon} ratified=${fact?.ratified}`,
  );
}

function checkDeclarations(recorder: Recorder): void {
  const { ok } = recorder;
  const fresh = resolveAuthorship();
  const row = getAuthorshipDeclaration();
  ok(
    '1. AC-1 ★ a new series counts as the own work of its author, and says that nobody declared it',
    fresh.isOriginalAuthor && !fresh.declared && fresh.declaration === null && row === null,
    `isAuthor=${fresh.isOriginalAuthor} declared=${fresh.declared} row=${JSON.stringify(row)}`,
  );
  checkEdit(
    recorder,
    '5. AC-4 ★ an edit made before any declaration is canon and ratified',
    SUBJ_UNDECLARED,
    BARISTA,
    true,
  );

  const asked = {
    isOriginalAuthor: true,
    declaredBy: 'human',
    source: 'import-ask',
    scannedAuthorName: AUTHOR,
  } as const;
  const declared = declareAuthorship(asked);
  const stored = getAuthorshipDeclaration();
  const isWhole = stored?.isOriginalAuthor && stored.scannedAuthorName === AUTHOR && stored.declaredBy === 'human';
  ok(
    '2. AC-2 ★ the author is believed over the name that the text gives, and both are kept',
    declared.isOriginalAuthor && Boolean(isWhole && stored.declaredAt) && resolveAuthorship().declared,
    `isAuthor=${stored?.isOriginalAuthor} scanned=${stored?.scannedAuthorName} by=${stored?.declaredBy}`,
  );
  checkEdit(recorder, '6. AC-4 ★ an edit of declared own work is canon and ratified', SUBJ_AUTHOR, PRIVATE, true);

  declareAuthorship({ isOriginalAuthor: false, declaredBy: 'human', source: 'edit-ask' });
  const changed = resolveAuthorship();
  ok('2b. AC-2 a later declaration replaces the earlier', !changed.isOriginalAuthor && changed.declared);
  checkEdit(recorder, "3. AC-3 ★★ an edit of somebody else's work is a proposal", SUBJ_NOT_AUTHOR, BARISTA, false);
  const origin = occupationFact(SUBJ_NOT_AUTHOR)?.origin;
  ok('3b. AC-3 its origin stays the author', origin === 'authored', `origin=${origin}`);

  const { records } = assembleSupersededFor('character', SUBJ_NOT_AUTHOR);
  const [record] = records;
  const isCited = record?.evidence.length === 1 && record.evidence[0]?.quote === Q_OCC;
  ok(
    '4. AC-3 ★ the value it replaced is archived with its citation',
    records.length === 1 && record?.supersededValue === Q_OCC && record.origin === 'revealed' && isCited,
    `records=${records.length} value=${record?.supersededValue} ev=${record?.evidence.length}`,
  );
}

function checkScan({ ok }: Recorder): void {
  const lines = (...text: string[]): string => text.join('\n');
  const gut = scanAuthorName(
    lines('A free e-book', 'Title: The Tide Gate', `Author: ${AUTHOR}`, '', 'CHAPTER THE FIRST'),
  );
  const fm = scanAuthorName(lines('---', 'title: Notes', 'author: "Bastien Lavoute"', '---', '', '# Chapter One'));
  const by = scanAuthorName(lines('THE TIDE GATE', '', `by ${AUTHOR}`, '', 'The gate had been open since morning.'));
  const found = [gut, fm, by].map((hit) => `${hit?.pattern}:${hit?.name}`);
  ok(
    '7. AC-5 ★ an author is found where the text names one',
    found.join() === `gutenberg:${AUTHOR},frontmatter:Bastien Lavoute,byline:${AUTHOR}`,
    `gut=${JSON.stringify(gut)} fm=${JSON.stringify(fm)} by=${JSON.stringify(by)}`,
  );
  const prose = scanAuthorName(lines('The gate stood open.', '', 'She was seen by the ferryman, who said nothing.'));
  const empty = scanAuthorName(lines('Author:   ', '', 'CHAPTER I'));
  const unnamed = scanAuthorName(lines('---', 'author: ""', '---', ''));
  ok(
    '8. AC-5 ★ and nobody where it names none',
    prose === null && empty === null && unnamed === null,
    `prose=${JSON.stringify(prose)} empty=${JSON.stringify(empty)}`,
  );
}

function checkPastiche({ ok }: Recorder, canon: CitedText): void {
  const storePastiche = (): string => storeText('A pastiche', PASTICHE, 'authorship-smoke-fanfic').id;
  const pastiche = storePastiche();
  const flagged = setDocumentNonCanonical(pastiche, true);
  const [fanfic, clean] = [pastiche, canon.id].map((id) => (isDocumentNonCanonical(id) ? 0 : 1));
  ok(
    '9. AC-6 ★ what a pastiche says is born outside canon, what the work says inside',
    flagged && fanfic === 0 && clean === 1,
    `flagged=${flagged} fanfic=${fanfic} clean=${clean}`,
  );
  ok('10. AC-6 ★ reading it in again leaves the flag', isDocumentNonCanonical(storePastiche()));
}

function checkReflag({ ok }: Recorder): number {
  const [undeclared, mine, theirs] = [SUBJ_UNDECLARED, SUBJ_AUTHOR, SUBJ_NOT_AUTHOR].map(
    (name) => occupationFact(name)?.id,
  );
  const { count, ids } = offerReflag();
  const isExact = [undeclared, mine].every((id) => id !== undefined && ids.includes(id)) && !ids.includes(theirs ?? '');
  ok(
    "11. AC-7 ★ the offer names the author's facts that are canon, and no others",
    count === 2 && isExact,
    `count=${count} ids=${JSON.stringify(ids)}`,
  );

  const inCanon = (name: string): boolean | undefined => occupationFact(name)?.inCanon;
  const { changed } = setFactsCanonicalByIds(ids, false, 'human');
  const areOut = inCanon(SUBJ_UNDECLARED) === false && inCanon(SUBJ_AUTHOR) === false;
  ok('11b. AC-7 taken up, it moves exactly these', changed.length === 2 && areOut, `changed=${changed.length}`);
  const again = setFactsCanonicalByIds(ids, false, 'human').changed.length;
  ok('11c. AC-7 taken up twice, it moves nothing more', again === 0, `changed=${again}`);
  const undone = setFactsCanonicalByIds(changed, true, 'human').changed.length;
  const areBack = inCanon(SUBJ_UNDECLARED) === true && inCanon(SUBJ_AUTHOR) === true;
  ok(
    '11d. AC-7 undone, it puts back exactly what it moved',
    undone === 2 && areBack && inCanon(SUBJ_NOT_AUTHOR) === false,
    `undone=${undone} theirs=${inCanon(SUBJ_NOT_AUTHOR)}`,
  );

  const theirArchive = assembleSupersededFor('character', SUBJ_NOT_AUTHOR);
  const pristine = assembleSupersededFor('character', SUBJ_PRISTINE).records.length;
  const { records, fieldsWithHistory } = theirArchive;
  ok(
    '12. AC-8 the archive of one subject holds its own values only',
    records.length === 1 && fieldsWithHistory === 1 && records[0]?.subjectRef === SUBJ_NOT_AUTHOR && pristine === 0,
    `records=${records.length} fields=${fieldsWithHistory} pristine=${pristine}`,
  );
  const own = assembleSupersededFor('character', SUBJ_AUTHOR).records;
  const isArchived = own.length === 1 && own[0]?.supersededValue === Q_OCC && records.length === 1;
  ok(
    '12b. ★ every edit is archived, whoever the author is; only the standing follows the declaration',
    isArchived && inCanon(SUBJ_AUTHOR) === true && inCanon(SUBJ_NOT_AUTHOR) === false,
    `authorArchived=${own.length} authorCanon=${inCanon(SUBJ_AUTHOR)} theirsArchived=${records.length} theirsCanon=${inCanon(SUBJ_NOT_AUTHOR)}`,
  );
  return count;
}

export const runAuthorshipSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'AUTHORSHIP', closing: CLOSINGS.ownLine }, (recorder) =>
    withEmptySeries(() => {
      const canon = storeText('Imported canon', DOC, 'authorship-smoke-doc');
      for (const name of [SUBJ_UNDECLARED, SUBJ_AUTHOR, SUBJ_NOT_AUTHOR, SUBJ_PRISTINE]) seedImportedCanon(name, canon);
      checkDeclarations(recorder);
      checkScan(recorder);
      checkPastiche(recorder, canon);
      return `AUTHORSHIP ${checkReflag(recorder)} — all assertions PASS`;
    }),
  );
