import { divergenceLabel, isAsWritten } from '../../../shared/sections/sectionDivergence';
import { type SectionRow, sectionOriginLabel } from '../../../shared/types/sections/section';

function originOf({ origin, authoredBody, documentId }: SectionRow): string {
  // A chapter that the author adds is stored as "imported" until she writes in it, but lies in no document.
  if (origin === 'imported' && documentId === null) return 'authored';
  // She has planned it here, and a file has brought its words.
  if (origin === 'authored' && documentId !== null && !authoredBody) return 'detected';
  return origin;
}

/** Where a chapter comes from; it stands under the title, whether that is read or typed. */
export function SectionOrigin({ section }: { section: SectionRow }) {
  const { authoredBody, documentId, branchReason, divergence } = section;
  const source = [
    sectionOriginLabel(originOf(section)),
    ...(authoredBody && documentId !== null ? ['edited here'] : []),
    ...(divergence.isVariant && !isAsWritten(section) ? [divergenceLabel(divergence)] : []),
  ];
  return (
    <div className="text-sm text-muted">
      <p>{source.join(' · ')}</p>
      {branchReason !== '' && <p>{`Branched because: ${branchReason}`}</p>}
    </div>
  );
}
