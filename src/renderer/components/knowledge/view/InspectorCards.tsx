/*
 * Shows a node as a card: its label and type, its variants if it has any, and its metadata as a
 * list. With a reader at some chapter, the card first looks up what that reader learns later and
 * marks those fields; without one it lists the metadata plainly. MetaList also serves for the
 * properties of edges.
 */
import { type GraphNodeSummary, VARIANT_GLYPH } from '../../../../shared/knowledge/view/graphElements';
import type { GraphMetadata, VariantIdentity } from '../../../../shared/types/knowledge/graphView';
import { Caption } from '../../shared/layout/Caption';
import { Badge } from '../../shared/status/Chip';
import { Failure } from '../../shared/status/Failure';
import { Note } from '../../shared/status/Note';
import type { ReaderAtChapter } from './useGraphCutoff';
import { useLaterFields } from './useLaterFields';

/**
 * Lists become one line: ["a", "b"] reads "a, b", and an empty list becomes empty text.
 */
const renderValue = (value: GraphMetadata[string]): string => (Array.isArray(value) ? value.join(', ') : String(value));

/** `later` names the fields that the reader learns only afterwards, with where. */
export function MetaList({ metadata, later }: { metadata: GraphMetadata; later?: ReadonlyMap<string, string> }) {
  // Tests the rendered text and not the value, so blank strings and empty lists drop out while 0
  // and false stay.
  const entries = Object.entries(metadata).filter(([, value]) => renderValue(value).trim() !== '');
  if (entries.length === 0) return <Note>No additional metadata.</Note>;
  return (
    <dl className="space-y-2">
      {entries.map(([key, value]) => (
        <div key={key}>
          <dt className="text-xs text-muted">{key}</dt>
          <dd className="font-serif text-sm wrap-anywhere whitespace-pre-line">{renderValue(value)}</dd>
          {later?.has(key) && (
            <dd className="text-xs text-warning-text">{`The reader learns this only in ${later.get(key)}`}</dd>
          )}
        </div>
      ))}
    </dl>
  );
}

/**
 * The siblings do not include this variant, hence the + 1: two siblings give "One of 3 variants".
 */
function VariantCard({ variant: { label, baseName, siblings } }: { variant: VariantIdentity }) {
  return (
    <div className="space-y-1 rounded-sm border border-special-text/30 bg-special-text/6 p-2.5 text-sm wrap-anywhere">
      <p className="font-medium text-special-text">{`${VARIANT_GLYPH} One of ${siblings.length + 1} variants of “${baseName}”`}</p>
      <p>{`This one: ${label || 'unlabelled (the base figure)'}`}</p>
      <p className="text-xs text-muted">Also exists as</p>
      <ul className="font-serif">
        {siblings.map((name) => (
          <li key={name}>{name}</li>
        ))}
      </ul>
    </div>
  );
}

/**
 * The metadata waits for the later fields, so it is not shown unmarked in the meantime. If the
 * lookup yields no fields, only the failure or the remark on the name can appear.
 */
function MetadataAsOf({ node, reader }: { node: GraphNodeSummary; reader: ReaderAtChapter }) {
  const { fields, name, failure } = useLaterFields(node, reader);
  return (
    <>
      <Failure sentence={failure} />
      {name && <p className="text-xs text-warning-text">{`The reader learns this name only in ${name}`}</p>}
      {fields && <MetaList metadata={node.metadata} later={fields} />}
    </>
  );
}

export function NodeCard({
  node,
  heading,
  reader,
}: {
  node: GraphNodeSummary;
  heading?: string;
  /** Null while all chapters are shown. */
  reader: ReaderAtChapter | null;
}) {
  // The lookup sits in a component of its own because a hook cannot be called conditionally; this
  // way it runs only when there is a reader. A heading also brings a dividing line, which
  // separates the two ends of an edge.
  return (
    <div className={`space-y-2 ${heading ? 'border-t border-border pt-3' : ''}`}>
      {heading && <Caption>{heading}</Caption>}
      <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
        <p className="font-serif text-lg leading-snug font-semibold wrap-anywhere text-text-strong">{node.label}</p>
        <Badge>{node.type}</Badge>
      </div>
      {node.variant && <VariantCard variant={node.variant} />}
      {reader ? <MetadataAsOf node={node} reader={reader} /> : <MetaList metadata={node.metadata} />}
    </div>
  );
}
