import { type ReactNode, useState } from 'react';
import { counted } from '../../../../shared/common/counted';
import type { MergeSubjectKind } from '../../../../shared/types/identity/identity';
import type { VariantCreation, VariantOptions } from '../../../../shared/types/records/variants';
import { useRequest } from '../../../hooks/useRequest';
import { DisclosurePanel } from '../../disclosure/DisclosurePanel';
import { AuthorshipNotice } from '../../facts/AuthorshipNotice';
import { FactProvenancePanel } from '../../facts/FactProvenancePanel';
import { SupersededPanel, useSupersededCount } from '../../facts/SupersededPanel';
import { useHasImportedCanon, useUnratifiedCount } from '../../facts/useSubjectFacts';
import { ImagePanel } from '../../pictures/ImagePanel';
import type { StagedImages } from '../../pictures/useStagedImages';
import { Fold } from '../../shared/layout/Fold';
import type { Tab } from '../../shared/layout/TabBar';
import { Empty } from '../../shared/status/Loaded';
import { Note } from '../../shared/status/Note';
import { VariantsPanel } from '../../variants/VariantsPanel';
import { listFor } from '../../variants/variantRequests';

/** What the shared tabs say of one kind of record. */
export interface SubjectWords {
  /** As in "2 pictures of this place". */
  noun: string;
  pictures: string;
  variants: string;
  copyNote: string;
  /** Stands above the earlier values. */
  reference?: ReactNode;
}

/**
 * The tabs that characters, locations and props share, and the notice that stands above them. `name` is the stored
 * one: a new record has none, and its tabs ask for a Save first.
 */
export function useSubjectTabs({
  kind,
  name,
  words,
  pictures,
  createVariant,
}: {
  kind: MergeSubjectKind;
  name: string | undefined;
  words: SubjectWords;
  pictures: StagedImages;
  createVariant(name: string, label: string, options: VariantOptions): Promise<VariantCreation>;
}): Record<'images' | 'variants' | 'provenance' | 'reference', Tab> & { notice: ReactNode } {
  const listed = useRequest(async () => (name === undefined ? [] : listFor(kind, name)), [kind, name]);
  const [relisted, setRelisted] = useState<string[]>();
  const variants = relisted ?? listed.data ?? [];
  const unratified = useUnratifiedCount(kind, name);
  const superseded = useSupersededCount(kind, name);
  const hasImportedCanon = useHasImportedCanon(kind, name);

  const onceSaved = (purpose: string, pane: (name: string) => ReactNode): ReactNode =>
    name === undefined ? <Empty>{`Save the ${kind} first${purpose}.`}</Empty> : pane(name);

  return {
    notice: name !== undefined && <AuthorshipNotice subjectHasImportedCanon={hasImportedCanon} />,
    images: {
      id: 'images',
      label: 'Images',
      count: pictures.count,
      countHint: `${counted(pictures.count, 'picture')} of this ${words.noun}`,
      content: onceSaved(' to add pictures', (name) => (
        <ImagePanel name={name} description={words.pictures} pictures={pictures} />
      )),
    },
    variants: {
      id: 'variants',
      label: 'Variants',
      count: variants.length,
      countHint: `${counted(variants.length, 'other variant')} of this ${words.noun}`,
      content: onceSaved(' to manage variants', (name) => (
        <VariantsPanel
          kind={kind}
          subjectRef={name}
          variants={variants}
          onVariantsChanged={setRelisted}
          onCreate={(label, options) => createVariant(name, label, options)}
          description={words.variants}
          copyNote={words.copyNote}
        />
      )),
    },
    provenance: {
      id: 'provenance',
      label: 'Provenance',
      count: unratified,
      countHint: `${counted(unratified, 'provisional fact')} awaiting your review`,
      countTone: 'warning',
      content: onceSaved(' to see provenance', (name) => (
        <>
          {/* Above the facts, whose passages may run to many screens. */}
          <Fold flush title="What the reader knows">
            <DisclosurePanel subjectKind={kind} subjectRef={name} />
          </Fold>
          <FactProvenancePanel subjectKind={kind} subjectRef={name} />
        </>
      )),
    },
    reference: {
      id: 'reference',
      label: 'Reference',
      count: superseded,
      countHint: `${counted(superseded, 'earlier value')} kept as reference`,
      content: (
        <>
          {words.reference && <Note>{words.reference}</Note>}
          {onceSaved('', (name) => (
            <SupersededPanel subjectKind={kind} subjectRef={name} />
          ))}
        </>
      ),
    },
  };
}
