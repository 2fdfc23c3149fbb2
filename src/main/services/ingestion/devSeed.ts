import { codePointCount } from '../../../shared/common/codePoints';
import type { CandidateInput } from '../../../shared/types/ingestion/candidate';
import { inTransaction } from '../../db/database';
import { insertDocumentIfNew } from '../../db/queries/facts/documents';
import { deleteCandidatesByDocument, insertCandidate } from '../../db/queries/ingestion/candidates';
import { getInstallation } from '../app/installation';

/** Candidates of each kind and status, for work on the review page without a manuscript or a model. */

const SEED_DOC_CONTENT = 'DEV SEED — synthetic source for 03-10 Ingestion Review UAT.';
/** In place of a real hash, so that the document is found again whatever it says. */
const SEED_DOC_HASH = 'dev-seed-content-hash-v1';

const SAMPLES: CandidateInput[] = [
  {
    candidateType: 'character',
    title: 'Mara Vance',
    payload: {
      name: 'Mara Vance',
      role: 'protagonist',
      description: 'A disgraced cartographer who reads ruins like maps.',
    },
    qualityGrade: 'high',
    relevanceGrade: 'high',
    status: 'pending',
    rationale: 'Named, recurring agent with goals — strong character signal.',
  },
  {
    candidateType: 'location',
    title: 'The Hollow',
    payload: { name: 'The Hollow', description: 'A sunken market district below the old seawall.' },
    qualityGrade: 'medium',
    relevanceGrade: 'high',
    status: 'pending',
    rationale: 'Recurring place with descriptive detail.',
  },
  {
    candidateType: 'draft_prose',
    title: 'Chapter 1 — Arrival',
    payload: {
      title: 'Chapter 1 — Arrival',
      content: 'The bell tolled twice before Mara reached the gate, and the Hollow exhaled its low tide breath.',
    },
    qualityGrade: 'high',
    relevanceGrade: 'high',
    status: 'approved',
    rationale: 'Clean book-prose passage — promotable to a draft.',
  },
  {
    candidateType: 'commentary',
    title: "Mara's arc — trust",
    payload: {
      title: "Mara's arc — trust",
      content: 'Mara must learn to trust the guild she betrayed; pay this off by the midpoint.',
      kind: 'reference',
    },
    qualityGrade: 'medium',
    relevanceGrade: 'medium',
    status: 'approved',
    rationale: 'Authorial insight — promotable to a reference note.',
  },
  {
    candidateType: 'character',
    title: 'Background extra',
    payload: { name: 'Background extra' },
    qualityGrade: 'low',
    relevanceGrade: 'low',
    status: 'rejected',
    rationale: 'Thin, unnamed walk-on — rejected.',
  },
  {
    candidateType: 'prop',
    title: 'Grocery list',
    payload: { name: 'Grocery list' },
    qualityGrade: 'unrelated',
    relevanceGrade: 'unrelated',
    status: 'likely-unrelated',
    rationale: 'Real-life noise from the notes blob.',
  },
  {
    candidateType: 'reference',
    title: 'Unrelated musing',
    payload: { title: 'Unrelated musing', content: 'todo: renew domain, buy milk, call the dentist.' },
    qualityGrade: 'low',
    relevanceGrade: 'unrelated',
    status: 'likely-unrelated',
    rationale: 'Off-topic personal musing.',
  },
];

/** Stores the samples in the place of those of an earlier time, and answers how many there are. */
export function seedDevCandidates(): number {
  if (getInstallation().isPackaged) throw new Error('Sample candidates are only offered in development.');
  return inTransaction(() => {
    const { id: documentId } = insertDocumentIfNew({
      title: 'DEV SEED (03-10 UAT)',
      kind: 'dev-seed',
      content: SEED_DOC_CONTENT,
      contentHash: SEED_DOC_HASH,
      byteSize: Buffer.byteLength(SEED_DOC_CONTENT),
      codepointLength: codePointCount(SEED_DOC_CONTENT),
    });
    deleteCandidatesByDocument(documentId);
    for (const sample of SAMPLES) insertCandidate({ ...sample, documentId });
    return SAMPLES.length;
  });
}
