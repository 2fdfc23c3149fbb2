/** What a page hands to either map drawing. */

/** Panels that lie over the map's edges. The map is fitted between them. */
export interface FitAround {
  top?: Element | null;
  bottom?: Element | null;
}

/**
 * Who stands where at the playhead. The drawing listens by itself, so that a playing story renders no component.
 * It draws again when it is told of a change, and when the page hands it another feed.
 */
export interface MoverFeed<Mover, Glyph> {
  read(): { movers: readonly Mover[]; carrierGlyphs: readonly Glyph[] };
  subscribe(onChange: () => void): () => void;
}

export interface MoverOptions<Mover, Glyph> {
  /** Without it nobody is drawn. */
  moverFeed?: MoverFeed<Mover, Glyph> | null;
  selectedMoverKey?: string | null;
  onGlyphClick?(key: string): void;
  /** One key picks that mover; several ask for the list of them. */
  onMoverStackClick?(keys: string[]): void;
  /** Without it movers can't be dragged. */
  onMoverDrop?(moverKey: string, placeNames: string[]): void;
}
