import {
  BRIEF_KIND_HEADING,
  BRIEF_KIND_ORDER,
  BRIEF_SECTION_LABEL,
  type BriefCastKind,
  type NamingRule,
} from '../../../../../shared/types/writing/brief';

/** Rules and cast are read back out of the brief that was sent, so that a model is judged by what it was shown. */

export interface BriefCastEntry {
  kind: BriefCastKind;
  ref: string;
}

const isH2 = (line: string, label: string): boolean => line.trim() === `## ${label}`;

/** Trimmed. A brief in plain text has no such headings, and so no sections. */
function sectionLines(brief: string, label: string): string[] {
  const lines = brief.split('\n');
  const heading = lines.findIndex((line) => isH2(line, label));
  if (heading < 0) return [];
  const below = lines.slice(heading + 1);
  const next = below.findIndex((line) => line.startsWith('## '));
  return (next < 0 ? below : below.slice(0, next)).map((line) => line.trim());
}

const NAMING_RULE = /^- Write \*\*(.+?)\*\* — never (.+?)\.?$/;

export const parseNamingRules = (brief: string): NamingRule[] =>
  sectionLines(brief, BRIEF_SECTION_LABEL.rules).flatMap((line) => {
    const [, canonical = '', wrongNames = ''] = NAMING_RULE.exec(line) ?? [];
    const alsoCalled = wrongNames.split(',').flatMap((name) => name.trim() || []);
    return alsoCalled.length > 0 ? [{ kind: 'character', canonical: canonical.trim(), alsoCalled }] : [];
  });

export function parseCast(brief: string): BriefCastEntry[] {
  const cast: BriefCastEntry[] = [];
  let kind: BriefCastKind | undefined;
  for (const line of sectionLines(brief, BRIEF_SECTION_LABEL.cast)) {
    kind = BRIEF_KIND_ORDER.find((one) => line === `### ${BRIEF_KIND_HEADING[one]}`) ?? kind;
    if (kind && line.startsWith('#### ')) cast.push({ kind, ref: line.slice('#### '.length).trim() });
  }
  return cast;
}
