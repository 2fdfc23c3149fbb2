/** The subjects a fact can be about. Databases take their rule from this list, so a new kind needs only a line here. */
export const BIBLE_SUBJECT_KINDS = [
  'character',
  'location',
  'story_arc',
  'setup_payoff',
  'chapter_state',
  'series_bible',
  'role',
  'reference',
  'draft',
  'prop',
  'secret',
  'scene',
  'containment',
  'relationship',
  'skill',
  'lexicon',
] as const;
export type BibleSubjectKind = (typeof BIBLE_SUBJECT_KINDS)[number];

/** Who makes a write, as the stores are told. */
export const BIBLE_ACTORS = ['human', 'tool'] as const;
export type BibleActor = (typeof BIBLE_ACTORS)[number];

/** Who made a write and how, as every history keeps it. */
export interface Provenance {
  who: 'author' | 'tool' | 'unknown' | 'person' | 'llm';
  /** The person's or the model's name; only for `person` and `llm`. */
  whoName: string | null;
  method: string;
}

export const FACT_ORIGINS = ['authored', 'imported', 'revealed', 'inferred'] as const;
export type FactOrigin = (typeof FACT_ORIGINS)[number];

export const FACT_CONFIDENCES = ['high', 'medium', 'low'] as const;
export type FactConfidence = (typeof FACT_CONFIDENCES)[number];

/** How precisely a citation's span is known, from the very words to a passage that waits for a person's eye. */
export const EVIDENCE_LOCATORS = ['exact', 'chunk', 'context', 'recovered', 'human_review'] as const;
export type EvidenceLocator = (typeof EVIDENCE_LOCATORS)[number];

/** The sources of a fact that no passage states: links over what the series holds, and knowledge of the real world. */
export const UNWRITTEN_SOURCES = ['corpus_link', 'world_knowledge'] as const;

/** The series bible has no name of its own: facts and History refer to it by this. */
export const SINGLETON = 'singleton';
