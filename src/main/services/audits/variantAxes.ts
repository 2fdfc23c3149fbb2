import { type AuditAxis, axesOf, type VariantAxes } from '../../../shared/audits/crossVariant';
import { closeGroups } from '../../../shared/records/variantGroups';
import { hasSeries } from '../../db/database';
import { listVariantLinks } from '../../db/queries/records/variants/entityVariants';

/** Two variants of a character are two movers, so their link says nothing about where either may be. */
const POSITIONAL_AXES = ['event', 'location'] as const;
const STRUCTURAL_AXES = ['character', 'location', 'persona'] as const;

/** Shows that an audit loads its axes once, and not once a finding. */
export const crossVariantInstrumentation = { loads: 0 };

function buildAxes(axes: readonly AuditAxis[]): VariantAxes {
  crossVariantInstrumentation.loads += 1;
  return axesOf(axes.map((axis) => [axis, hasSeries() ? closeGroups(listVariantLinks(axis)) : []]));
}

export const loadVariantAxes = (): VariantAxes => buildAxes(POSITIONAL_AXES);
export const loadStructuralAxes = (): VariantAxes => buildAxes(STRUCTURAL_AXES);
