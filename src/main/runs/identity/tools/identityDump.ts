/*
 * Turns the identity probe of a series into a text report and prints it. The probe runs on a copy
 * opened through the stores; each name domain then becomes a summary line followed by its first
 * groups.
 */
import { groupBy } from '../../../../shared/common/groupBy';
import { quoteNames } from '../../../../shared/identity/names';
import { groupTag } from '../../../../shared/identity/planReport';
import {
  type IdentityProbeReport,
  type NameDomainReport,
  probeIdentity,
} from '../../../services/identity/identityProbe';
import { readCopyThroughStores } from '../../kit/realSeries';

function domainLines({ domain, distinctNames, groups, shape }: NameDomainReport, cap: number): string[] {
  // Counts the groups by class, for example `exact=3` where three groups share a class called
  // `exact`.
  const classes = [...groupBy(groups, (group) => group.identityClass)].map(([name, { length }]) => `${name}=${length}`);
  const bridged = groups.filter((group) => group.bridged).length;
  const summary = [
    `${distinctNames} distinct`,
    classes.join(' · ') || 'no identity groups',
    ...(bridged > 0 ? [`⚠ ${bridged} BRIDGED`] : []),
    `shape: ${shape.clauseShaped} clause / ${shape.nameLike} name-like`,
  ];
  // The cap holds for each domain by itself. With 11 groups and a cap of 8, eight are listed and
  // the last line says `+3 more`; the summary still counts all 11.
  return [
    `  ${domain}: ${summary.join(' · ')}`,
    ...groups.slice(0, cap).map((group) => `    ${groupTag(group)} ${quoteNames(group.members, ' ≟ ')}`),
    ...(groups.length > cap ? [`    … +${groups.length - cap} more groups (counted, not shown)`] : []),
  ];
}

const formatReport = (label: string, { domains }: IdentityProbeReport, cap = 8): string =>
  [`IDENTITY_DUMP ${label}`, ...domains.flatMap((domain) => domainLines(domain, cap))].join('\n');

/** Prints how alike the names of a series are, and leaves its file as it is. */
export async function runIdentityDump(dbPath: string): Promise<0> {
  // The probe is called inside the callback, so it reads while the copy is the open database.
  console.log(await readCopyThroughStores(dbPath, () => formatReport(dbPath, probeIdentity())));
  return 0;
}
