import { CITATION_VERDICTS } from '../../../shared/facts/citationReview';
import { NON_CITATION_LOCATORS } from '../../../shared/facts/evidence';
import { BIBLE_SUBJECT_KINDS, EVIDENCE_LOCATORS, UNWRITTEN_SOURCES } from '../../../shared/types/facts/bible';
import { quoted } from './table';

// The upgrade knows by these texts which files lack a word; their separators differ in the files that authors have.
export const BIBLE_SUBJECT_KIND_CHECK = quoted(BIBLE_SUBJECT_KINDS);
export const EVIDENCE_LOCATOR_CHECK = quoted(EVIDENCE_LOCATORS, ',');
export const UNWRITTEN_SOURCE_CHECK = quoted(UNWRITTEN_SOURCES, ',');
export const CITATION_VERDICT_CHECK = quoted(CITATION_VERDICTS, ',');

// A search takes a partial index only when it says the same words, so both have them from here.

/** Snapshots that may name a picture's file. */
export const HOLDS_PICTURES = `instr(snapshot, '"images":[{') > 0`;

/** What a person took out of canon. The author's own words stand: in somebody else's world they were never in it. */
export const REFUSED = `in_canon = 0 AND canon_set_by IS NOT NULL AND origin <> 'authored'`;

/** Evidence that can be found in its text by its words. */
export const QUOTES_WORDS = `quote <> ''`;

/** Evidence whose text only repeats what another had said of the value. */
export const REPEATS = 'is_repeat';

/** Evidence that quotes no passage. */
export const CITES_NOTHING = `locator IN (${quoted(NON_CITATION_LOCATORS)})`;

/** Candidates that wait for their promotion. */
export const PROMOTABLE = `status = 'approved' AND promoted_at IS NULL`;
