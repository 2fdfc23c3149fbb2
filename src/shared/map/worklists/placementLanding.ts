/**
 * Where the author stands after she has put a place on the globe: at its inspector, or, while she places several,
 * still at the list that she is working through.
 */
export const placementLanding = (placeSeveral: boolean): { rightTab: 'inspector' | null; retainRow: boolean } => ({
  rightTab: placeSeveral ? null : 'inspector',
  retainRow: placeSeveral,
});
