import { divergenceLabel, isAsWritten } from '../../../shared/sections/sectionDivergence';
import { originOfWords, type SectionRow, sectionOriginLabel } from '../../../shared/types/sections/section';

/** Where a chapter comes from; it stands under the title, whether that is read or typed. */
export function SectionOrigin({ section }: { section: SectionRow }) {
  const { authoredBody, documentId, branchReason, divergence } = section;
  const source = [
    sectionOriginLabel(originOfWords(section, () => authoredBody)),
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
