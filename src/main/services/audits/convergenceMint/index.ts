/** The author's word that a meeting split the story, and taking it back. */

export { mintOnTimeline, undoMintOnTimeline } from './authorActs';
export { getMintForEvent, mintConvergence } from './mint';
export { undoMint } from './undo';
