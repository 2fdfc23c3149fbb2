/**
 * Describes the controls of the graph's toolbar as plain data, so that their order, glyphs and
 * words stand in one list. A caller takes the whole list or asks toolbarControl for one entry by
 * its id. In the list, icon and mode entries carry a glyph, and mode entries also carry a word for
 * each of their two states; the type leaves these fields optional, so a new entry has to keep to
 * that by itself.
 */
export interface ToolbarControl {
  /**
   * The key for toolbarControl, which returns the first match: a second entry with the same id
   * would never be found that way.
   */
  id: string;
  /** A drop-down, a button that is only its glyph, a switch with glyph and word, or an outcome put in words. */
  kind: 'value' | 'icon' | 'mode' | 'inline';
  /**
   * Set on the icon and mode entries; the value and inline ones do without.
   */
  glyph?: string;
  /** What a screen reader says. */
  name: string;
  /**
   * Says what the control does and what it may cost, such as the hand-moved nodes that a re-run
   * discards.
   */
  tip: string;
  /**
   * The word beside the glyph while the mode is off, with onLabel for when it is on. For gv-edges,
   * off reads "All at once" and on reads "On demand".
   */
  offLabel?: string;
  onLabel?: string;
  /** It is shown only where it applies. */
  conditional?: true;
}

/** The toolbar of the knowledge graph, in its order. */
export const TOOLBAR_CONTROLS: readonly ToolbarControl[] = [
  {
    id: 'gv-kind',
    kind: 'value',
    name: 'Relationship',
    tip: 'Which relationship feed is drawn. One kind at a time — every feed is listed, including the ones that draw nothing.',
    conditional: true,
  },
  {
    id: 'gv-connection',
    kind: 'value',
    name: 'Which nodes to draw',
    tip: 'Show everything, only the nodes with a relationship in this feed, or only the ones nothing points at — the abandoned and the unexplained.',
  },
  {
    id: 'gv-weight',
    kind: 'value',
    name: 'Node size',
    tip: "What a character node's size means. The tool ranks; the judgement stays yours.",
  },
  { id: 'gv-layout', kind: 'value', name: 'Layout', tip: 'How the nodes are arranged on the canvas.' },
  { id: 'gv-book', kind: 'value', name: 'Book', tip: 'Which book the reading order and the chapter cutoff apply to.' },
  {
    id: 'gv-arrangement',
    kind: 'value',
    name: 'Arrangement',
    tip: 'The reading order in force — the spine, or a named arrangement of it.',
  },
  {
    id: 'gv-cutoff',
    kind: 'value',
    name: 'Chapter',
    tip: 'As of the end of this chapter, who and what has the reader met?',
  },
  // Never a circular arrow: that is the reload, which loses nothing.
  {
    id: 'gv-rerun',
    kind: 'icon',
    glyph: '⁘',
    name: 'Re-run layout',
    tip: 'Lay this arrangement out again from scratch. Discards any nodes you have moved by hand — you will be asked first.',
  },
  {
    id: 'gv-unplaceable',
    kind: 'inline',
    name: 'Chapters that could not be placed',
    tip: 'These could not be placed in the told order at all. Click to read why — or to put the panel away.',
    conditional: true,
  },
  {
    id: 'gv-connect',
    kind: 'mode',
    glyph: '⇄',
    name: 'Connect mode',
    tip: 'Connect two characters with a relationship. Nodes stop being draggable while it is on.',
    offLabel: 'Connect…',
    onLabel: 'Connect mode',
  },
  {
    id: 'gv-reality',
    kind: 'mode',
    glyph: '◆',
    name: 'Reality',
    tip: 'Choose which variant of each figure is on screen — how many of one figure are shown, and which one',
    offLabel: 'Reality',
    onLabel: 'Reality (filtered)',
  },
  {
    id: 'gv-edges',
    kind: 'mode',
    glyph: '⌁',
    name: 'Edges on demand',
    tip: 'Draw every relationship in the chosen feed at once, or only the ones you select — one hop out.',
    offLabel: 'All at once',
    onLabel: 'On demand',
  },
  { id: 'gv-zoom-out', kind: 'icon', glyph: '−', name: 'Zoom out', tip: 'Zoom out, about the middle of the view' },
  { id: 'gv-zoom-in', kind: 'icon', glyph: '+', name: 'Zoom in', tip: 'Zoom in, about the middle of the view' },
  {
    id: 'gv-fit',
    kind: 'icon',
    glyph: '⤢',
    name: 'Fit',
    tip: 'Fit the view to the selected node and its neighbours — or to everything currently drawn when nothing is selected.',
  },
  {
    id: 'gv-reload',
    kind: 'icon',
    glyph: '⟳',
    name: 'Reload',
    tip: 'Re-read the graph and refresh the audit. This one re-fits the view.',
  },
];

/**
 * Gives back the entry of the list itself, not a copy, so a change made to it would show wherever
 * the list is read.
 */
export function toolbarControl(id: string): ToolbarControl {
  const control = TOOLBAR_CONTROLS.find((entry) => entry.id === id);
  // An unknown id stops here with its name in the message; otherwise the caller would get
  // undefined and fail later, at the first field it reads.
  if (!control) throw new Error(`graphChrome: no toolbar control named "${id}" — add it to TOOLBAR_CONTROLS.`);
  return control;
}
