/*
 * Times two steps of the work on secrets, over a copy of the long series. The secrets are planted
 * first, outside the measured time, and both steps then run in turn on that one database.
 */
import { inTransaction } from '../../src/main/db/database';
import { listDocuments } from '../../src/main/db/queries/facts/documents';
import { listCharacterNames } from '../../src/main/db/queries/records/characters/characterProfiles';
import { upsertSecretProfile } from '../../src/main/db/queries/records/secretProfiles';
import { plantFacts } from '../../src/main/runs/disclosure/disclosureSmoke/plant';
import { withCopyOfSeries } from '../../src/main/runs/kit/realSeries';
import { convertMembershipDisclosures } from '../../src/main/services/disclosure/membership';
import { anchorProseDisclosures } from '../../src/main/services/disclosure/proseAnchors';
import { longSeries } from '../kit/longSeries';
import { showLongWork } from '../kit/timing';

const SECRETS_IN_A_BOOK = 20;
const KNOWERS = 5;

/**
 * Each of the ten books gets 20 secrets with two quotations, which makes the 200 and 400 of the
 * labels below. Change a constant and those labels have to follow.
 */
function plantSecrets(): void {
  const knownBy = listCharacterNames().slice(0, KNOWERS);
  for (const { id, content } of listDocuments()) {
    for (let number = 1; number <= SECRETS_IN_A_BOOK; number += 1) {
      // Dividing by 21 keeps the last secret off the end of the text. In a text of 840,000
      // characters the first lies at 40,000 and its hint is quoted from 35,000; a text too short
      // for that step back would give a negative start.
      const [name, at] = [`${id} ${number}`, Math.floor((content.length * number) / (SECRETS_IN_A_BOOK + 1))];
      const quoteFrom = (start: number): string => `"${content.slice(content.indexOf(' ', start), start + 80)}"`;
      upsertSecretProfile({ name, knownBy, firstHinted: quoteFrom(at - 5000), revelation: quoteFrom(at) });
      plantFacts('secret', [[name, name, 'content', id, at]]);
    }
  }
}

export const measure = (): Promise<void> =>
  withCopyOfSeries(longSeries(), async () => {
    inTransaction(plantSecrets);
    await showLongWork('convert who knows 200 secrets', () => convertMembershipDisclosures('tool'));
    await showLongWork('anchor their 400 quotations', () => anchorProseDisclosures('tool'));
  });
