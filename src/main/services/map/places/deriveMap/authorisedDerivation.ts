import type { RunAsks, RunAuthorisationInput } from '../../../../../shared/types/ai/ai';
import type { Cancelled } from '../../../../../shared/types/ipc/series';
import type { DeriveScope, MapDeriveSummary } from '../../../../../shared/types/map/places';
import { authoriseRun, spendFor } from '../../../ai/runAuthorisation';
import { relationExtractorFor } from '../../../lanes/ingestEngines';
import { countRequests } from '../../../lanes/mapRelationExtractor';
import { deriveMap, hasPlacedAny, mapDerivationWorkload, placesToSend, rederiveScopeCounts } from '.';

interface DerivationRequest extends Pick<RunAuthorisationInput, 'book'> {
  scope?: DeriveScope;
  asks: RunAsks;
  /** Keeps a job with the series that the author was looking at, whichever she opens meanwhile. */
  pinned<T>(job: () => T | Promise<T>): Promise<T>;
}

function spendOf(places: ReturnType<typeof placesToSend>, scope?: DeriveScope) {
  const { confirmed, provisional } = rederiveScopeCounts();
  const placements =
    scope === 'revise-provisional'
      ? `Your ${provisional} unconfirmed placement(s) will be re-solved from the ${confirmed} you have confirmed. Confirmed placements are never moved.`
      : 'Your own positioned places are not moved.';
  const requests = countRequests(mapDerivationWorkload(places));
  const sent = requests > 1 ? `${requests} requests` : 'a single request';
  return spendFor('Place your world on the Globe', {
    amount: { count: places.length, basis: 'atMost', noun: 'place' },
    note: `This is the Globe — the round world map in the left-hand bar. Every place goes to the model in ${sent}. ${placements}`,
  });
}

/** The derivation that the author starts on the globe page. */
export async function deriveMapIfAuthorised({
  scope,
  book,
  asks,
  pinned,
}: DerivationRequest): Promise<MapDeriveSummary | Cancelled> {
  // As long as no place has a position, no answer could give one to another.
  if (!(await pinned(hasPlacedAny))) return pinned(() => deriveMap(null, scope));
  const places = await pinned(placesToSend);
  const spend = await pinned(() => spendOf(places, scope));
  const authorisation = await authoriseRun({ book, spend }, asks);
  if (!authorisation.ok) return { cancelled: true };
  const agreed = places.map(({ name }) => name);
  return pinned(() => deriveMap(relationExtractorFor(authorisation.provider), scope, agreed));
}
