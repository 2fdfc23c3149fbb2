import { countEach } from '../../../../../shared/common/countEach';
import { totalsBy } from '../../../../../shared/common/totalsBy';
import { getRawDatabase } from '../../../../db/database';
import { columnsOf } from '../../../../db/upgrade/probes';
import { assembleRatificationQueue } from '../../../../services/facts/bibleFacts';
import { countIn, selectRows, type Transcript } from '../../../kit/realSeries';
import { listOrphanedFacts, ORPHAN_KINDS, orphansAmong } from '../orphans';

/** What the copy holds before and after the writes. */

type Say = Transcript['say'];

export const TIE_DETAILS = ['relation', 'since', 'history', 'dynamic', 'speaks_to_them', 'reason'];

const countHolders = (axis: string): number =>
  countIn(
    '(SELECT ref_a FROM entity_variants WHERE kind = ? UNION SELECT ref_b FROM entity_variants WHERE kind = ?)',
    axis,
    axis,
  );

export function reportCounts(say: Say) {
  const counts = {
    links: selectRows('SELECT kind, count(*) AS n FROM entity_variants GROUP BY kind'),
    holders: Object.fromEntries(['character', 'location', 'prop', 'persona'].map((axis) => [axis, countHolders(axis)])),
    rulings: selectRows('SELECT kind, ruling, count(*) AS n FROM entity_variant_rulings GROUP BY kind, ruling'),
    ties: countIn('character_relationships'),
    tiesWithDetail: countIn(`character_relationships WHERE ${TIE_DETAILS.map((name) => `${name} <> ''`).join(' OR ')}`),
    relFacts: selectRows(
      "SELECT origin, ratified, count(*) AS n FROM bible_facts WHERE subject_kind = 'relationship' GROUP BY origin, ratified",
    ),
    ratifiedBy: [...columnsOf(getRawDatabase(), 'bible_facts')].filter((name) => name.includes('ratif')),
  };
  say('\n── counts');
  say(`   links by axis: ${JSON.stringify(counts.links)}`);
  say(`   records holding a link: ${JSON.stringify(counts.holders)}`);
  say(`   rulings: ${JSON.stringify(counts.rulings)}`);
  say(`   ties ${counts.ties}, with any detail ${counts.tiesWithDetail}`);
  say(`   relationship facts by origin × ratified: ${JSON.stringify(counts.relFacts)}`);
  say(`   bible_facts columns about ratify: ${JSON.stringify(counts.ratifiedBy)}`);
  say(
    `   characters ${countIn('character_profiles')} · lexicon terms ${countIn('lexicon_terms')} · facts ${countIn('bible_facts')} · History rows ${countIn('record_saves')}`,
  );
  return counts;
}

export function reportOrphans(say: Say, heading: string): Record<string, number> {
  const kinds = listOrphanedFacts().map(({ subjectKind }) => subjectKind);
  const counts = countEach(ORPHAN_KINDS, kinds);
  say(`\n── ${heading}: ${JSON.stringify(counts)}`);
  return counts;
}

export function reportListedOrphans(say: Say) {
  const { totalMatching, rows } = assembleRatificationQueue({ ratifiedState: 'all' }, { displayCap: 1_000_000 });
  const orphans = orphansAmong(rows).filter(({ subjectKind }) => subjectKind !== 'skill');
  const byKind = totalsBy(orphans, ({ subjectKind }) => subjectKind);
  say(
    `   the Ratification page (all, uncapped) lists ${totalMatching} facts; ${orphans.length} of them have no subject: ${JSON.stringify(byKind)}`,
  );
  const [first] = orphans;
  if (first) say(`   e.g. ${first.subjectKind} "${first.subjectRef}" · ${first.field}`);
  return { total: totalMatching, orphans: orphans.length, byKind };
}
