import { divergenceLabel } from '../../../shared/sections/sectionDivergence';
import { type SectionRow, sectionOriginLabel } from '../../../shared/types/sections/section';

/** Where a chapter comes from; it stands under the title, whether that is read or typed. */
export function SectionOrigin({ section }: { section: SectionRow }) {
  const { origin, authoredBody, documentId, branchReason, divergence } = section;
  // A chapter that the author adds is stored as "imported" until she writes in it, but lies in no document.
  const isAddedHere = origin === 'imported' && documentId === null;
  const source = [
    sectionOriginLabel(isAddedHere ? 'authored' : origin),
    ...(authoredBody && documentId !== null ? ['edited here'] : []),
    ...(divergence.isVariant ? [divergenceLabel(divergence)] : []),
  ];
  return (
    <div className="text-sm text-muted">
      <p>{source.join(' · ')}</p>
      {branchReason !== '' && <p>{`Branched because: ${branchReason}`}</p>}
    </div>
  );
}
