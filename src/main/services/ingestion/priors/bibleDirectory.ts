import { inNameOrder } from '../../../../shared/common/collator';
import { groupBy } from '../../../../shared/common/groupBy';
import { inGroupsOf } from '../../../../shared/common/inGroupsOf';
import { decodeList } from '../../../../shared/common/storedValues';
import { asList, asRecord, asText, isEmptyValue, parseJson } from '../../../../shared/common/unknownValues';
import { BIBLE_FIELDS } from '../../../../shared/facts/bibleFields';
import type { BiblePrior, KnownEntity, PriorEntry } from '../../../../shared/types/ingestion/extraction';
import {
  eachProposedEntity,
  listRatifiedFields,
  listSubjectPlaces,
  passageCounts,
  readSubjectRows,
} from '../../../db/queries/ingestion/priorSources';
import { forEachInSlices } from '../../tasks/inSlices';
import { readOrNone } from './readOrNone';

/** What the bible calls things and what it lacks, for the model that reads. Never a value. */

const DEFAULT_PRIOR_CAP = 300;
const DEFAULT_KNOWN_CAP = 200;
const SUBJECTS_AT_ONCE = 500;

const PRIOR_DOMAINS = ['character', 'location', 'prop', 'secret', 'story_arc'] as const;

const namesAmong = (values: unknown[]): string[] => values.map((value) => asText(value).trim()).filter(Boolean);

const fieldKey = (...parts: string[]): string => parts.join('\0');

/** The names in the bible and the fields that each lacks. Of too many, those with the most passages behind them. */
export async function buildBibleDirectory(cap = DEFAULT_PRIOR_CAP): Promise<BiblePrior> {
  const subjects: { kind: (typeof PRIOR_DOMAINS)[number]; title: string; place: number; weight: number }[] = [];
  await forEachInSlices(PRIOR_DOMAINS, (kind) => {
    for (const { name, place } of readOrNone(() => listSubjectPlaces(kind))) {
      const title = name.trim();
      if (title) subjects.push({ kind, title, place, weight: 0 });
    }
  });
  const groups = [...groupBy(subjects, ({ kind }) => kind)].flatMap(([kind, ofKind]) =>
    inGroupsOf(ofKind, SUBJECTS_AT_ONCE).map((group) => ({ kind, group })),
  );
  await forEachInSlices(groups, ({ kind, group }) => {
    const titles = group.map(({ title }) => title);
    const counts = passageCounts(kind, titles);
    for (const subject of group) subject.weight = counts.get(subject.title) ?? 0;
  });
  subjects.sort((one, other) => other.weight - one.weight || inNameOrder(one.title, other.title));
  const topSubjects = subjects.slice(0, cap);

  // A field that the author has ratified is no gap, even when she ratified it empty.
  const ratified = new Set(
    listRatifiedFields(topSubjects.map(({ title }) => title)).map(({ kind, ref, field }) => fieldKey(kind, ref, field)),
  );
  const rows = new Map<string, Record<string, unknown>>();
  for (const [kind, ofKind] of groupBy(topSubjects, (subject) => subject.kind)) {
    const places = ofKind.map(({ place }) => place);
    for (const { place, row } of readOrNone(() => readSubjectRows(kind, places))) rows.set(`${kind} ${place}`, row);
  }
  const entries = topSubjects.flatMap(({ kind, title, place }): PriorEntry[] => {
    const row = rows.get(`${kind} ${place}`);
    if (!row) return [];
    const missingFields = BIBLE_FIELDS[kind].filter(
      (spec) =>
        spec.kind === 'scalar' && isEmptyValue(row[spec.field]) && !ratified.has(fieldKey(kind, title, spec.field)),
    );
    return [{ candidateType: kind, title, aliases: namesAmong(decodeList(row.aliases)), missingFields }];
  });
  return { entries, entitiesOmitted: subjects.length - entries.length };
}

/** While there is no bible: the names that earlier readings proposed, so that this one coins no second for them. */
export function buildKnownDirectoryFromDb(cap = DEFAULT_KNOWN_CAP): KnownEntity[] {
  const entities = new Map<string, KnownEntity>();
  for (const { candidateType, title, payload } of eachProposedEntity()) {
    for (const name of namesAmong([title, ...asList(asRecord(parseJson(payload)).aliases)])) {
      if (entities.size >= cap) return [...entities.values()];
      const key = fieldKey(candidateType, name.toLowerCase());
      if (!entities.has(key)) entities.set(key, { candidateType, title: name });
    }
  }
  return [...entities.values()];
}
