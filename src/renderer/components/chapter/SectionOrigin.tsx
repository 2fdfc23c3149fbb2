import { divergenceLabel } from '../../../shared/sections/sectionDivergence';
import { type SectionRow, sectionOriginLabel } from '../../../shared/types/sections/section';

/** Where a chapter comes from; it stands under the title, whether that is read or typed. */
export function SectionOrigin({ section }: { section: SectionRow }) {
  const { origin, authoredBody, documentId, branchReason, divergence } = section;
  // A chapter that the author adds is stored as "imported" until she writes in it, but lies in no document.
  const isAddedHere = origin === 'imported' && documentId === null;
  // It stands beside a chapter, but what it began as is the model's text and not that chapter's.
  const isAsWritten = origin === 'promoted' && !divergence.changed;
  const source = [
    sectionOriginLabel(isAddedHere ? 'authored' : origin),
    ...(authoredBody && documentId !== null ? ['edited here'] : []),
    ...(divergence.isVariant && !isAsWritten ? [divergenceLabel(divergence)] : []),
  ];
  return (
    <div className="text-sm text-muted">
      <p>{source.join(' · ')}</p>
      {branchReason !== '' && <p>{`Branched because: ${branchReason}`}</p>}
    </div>
  );
}
