/*
 * Answers the page's questions about what has been disclosed, and up to which point. The first
 * handlers record, clear and list disclosures; the later ones resolve a name, subject, timeline or
 * graph against a cutoff. A cutoff means little without a reading order, so those handlers first
 * turn bookId and arrangementId into one with orderForRequest and pass it on.
 */
import { listDisclosuresForVariantLink } from '../db/queries/disclosure/factDisclosures';
import { listArrangements } from '../db/queries/sections/arrangements';
import { laterNameOf, listKnownNames, resolveAsOf, resolveTwoReadings } from '../services/disclosure/asOf';
import { listAsOfCutoffs, orderForRequest, toArrangementListing } from '../services/disclosure/chapterOrder';
import * as disclosures from '../services/disclosure/disclosures';
import { assembleExposureAudit } from '../services/disclosure/exposureAudit';
import { assembleGraphAsOf } from '../services/disclosure/graphAsOf';
import { convertMembershipDisclosures } from '../services/disclosure/membership';
import { anchorProseDisclosures } from '../services/disclosure/proseAnchors';
import { resolveTimelineAsOf, resolveTimelineToldOrder } from '../services/disclosure/timelineAsOf';
import { handle, handleSeriesWrite } from './frame';

export function registerDisclosureChannels(): void {
  handle('disclosure:assemble', ({ subjectKind, subjectRef }) =>
    disclosures.assembleDisclosures(subjectKind, subjectRef),
  );
  // The origin 'human' is fixed here and not read from the claim, so the page can't choose it.
  // Converting memberships below is marked 'tool' in the same way.
  handle('disclosure:set', (claim) => disclosures.setDisclosure(claim, 'human'));
  handle('disclosure:setLinkDisclosure', (claim) => disclosures.setVariantLinkDisclosure(claim, 'human'));
  handle('disclosure:clearLinkDisclosure', disclosures.clearVariantLinkDisclosure);
  handle('disclosure:linkDisclosures', listDisclosuresForVariantLink);
  handle('disclosure:convertMembership', () => convertMembershipDisclosures('tool'));
  handleSeriesWrite('disclosure:anchorProse', () => anchorProseDisclosures('human'));

  handle('disclosure:cutoffs', listAsOfCutoffs);
  handle('disclosure:arrangements', (bookId) => listArrangements(bookId).map(toArrangementListing));

  // The order comes after the spread, so it replaces any order the page may have put in options.
  // The graphAsOf handler below relies on the same sequence.
  handle('disclosure:asOf', ({ subjectKind, subjectRef, cutoff, options, bookId, arrangementId }) =>
    resolveAsOf(subjectKind, subjectRef, cutoff, { ...options, order: orderForRequest(bookId, arrangementId) }),
  );
  // The lookup may end without a name; the ?? turns undefined into null, so the page gets one
  // value for "no later name".
  handle(
    'disclosure:laterName',
    async ({ subjectRef, cutoff, bookId, arrangementId }) =>
      (await laterNameOf(subjectRef, cutoff, orderForRequest(bookId, arrangementId))) ?? null,
  );
  handle('disclosure:knownNames', (cutoff, bookId, arrangementId) =>
    listKnownNames(cutoff, orderForRequest(bookId, arrangementId)),
  );
  handle('disclosure:twoReadings', ({ subjectKind, subjectRef, cutoff, bookId, arrangementId }) =>
    resolveTwoReadings(subjectKind, subjectRef, cutoff, orderForRequest(bookId, arrangementId)),
  );
  handle('disclosure:timelineAsOf', (cutoff, bookId, arrangementId) =>
    resolveTimelineAsOf(cutoff, orderForRequest(bookId, arrangementId)),
  );
  // A missing bookId becomes null for the resolver, while orderForRequest receives it just as it
  // came.
  handle('disclosure:timelineToldOrder', (bookId, arrangementId) =>
    resolveTimelineToldOrder(bookId ?? null, orderForRequest(bookId, arrangementId)),
  );
  handle('disclosure:graphAsOf', (cutoff, options, bookId, arrangementId) =>
    assembleGraphAsOf(cutoff, { ...options, order: orderForRequest(bookId, arrangementId) }),
  );
  handle('disclosure:exposureAudit', (bookId, arrangementId) =>
    assembleExposureAudit(orderForRequest(bookId, arrangementId)),
  );
}
