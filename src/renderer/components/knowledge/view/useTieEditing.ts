import { useRef, useState } from 'react';
import { unwrapIpcMessage } from '../../../../shared/ai/runOutcome';
import { characterNodeId, characterRelEdgeId } from '../../../../shared/knowledge/graphIds';
import type { GraphViewEdge, GraphViewNode } from '../../../../shared/knowledge/view/graphElements';
import {
  mapKinshipTerms,
  type TieEnd,
  type TieSentence,
  tieInWords,
  tieSentences,
} from '../../../../shared/records/kinship';
import { useAction } from '../../../hooks/useAction';
import { useRequest } from '../../../hooks/useRequest';
import type { GraphSource } from './useGraphData';

const PICK_FIRST = 'pick the FIRST character. (Tap the background to cancel.)';

export interface TieOffer {
  a: string;
  b: string;
  options: TieSentence[];
}

async function readEnd(name: string): Promise<TieEnd> {
  return { name, gender: (await taleweft.writing.getCharacter(name))?.gender ?? '' };
}

const edgeOf = ({ from, to, type }: TieSentence): GraphViewEdge => ({
  id: characterRelEdgeId(from, to, type),
  source: characterNodeId(from),
  target: characterNodeId(to),
  relType: type,
  kind: 'CHARACTER_REL',
  metadata: {},
});

export type TieEditing = ReturnType<typeof useTieEditing>;

/** Connect mode and the removal of a tie. Both change the drawing at once, without reading the graph again. */
export function useTieEditing({
  editEdges,
  setNotice,
  clearSelection,
}: {
  editEdges: GraphSource['editEdges'];
  setNotice(sentence: string | null): void;
  clearSelection(): void;
}) {
  const types = useRequest(() => taleweft.writing.listRelationshipTypes(), []).data ?? [];
  const terms = useRequest(() => taleweft.writing.listKinshipTerms(), []).data ?? [];
  const [connecting, setConnecting] = useState(false);
  const [first, setFirst] = useState<GraphViewNode | null>(null);
  const [offer, setOffer] = useState<TieOffer | null>(null);
  /** The edges stored since connect mode began: they are drawn whatever the filters say, as the result of the act. */
  const [justStored, setJustStored] = useState<readonly string[]>([]);
  /** A picker whose characters arrive after the pick was given up stays closed. */
  const picks = useRef(0);
  /** For a reload, during which the mode may have been switched. */
  const isConnecting = useRef(false);

  const tell = (problem: unknown): void => setNotice(unwrapIpcMessage(problem));
  const write = useAction(async (job: () => Promise<void>) => {
    setNotice(null);
    await job().catch(tell);
    // The notice says what came of it.
    return false;
  });

  function clearPick(): void {
    picks.current += 1;
    setFirst(null);
    setOffer(null);
  }

  function setConnectMode(isOn: boolean): void {
    isConnecting.current = isOn;
    setConnecting(isOn);
    clearPick();
    setJustStored([]);
    if (isOn) clearSelection();
    setNotice(isOn ? `Connect mode — ${PICK_FIRST}` : null);
  }

  async function openPicker(a: string, b: string): Promise<void> {
    const pick = ++picks.current;
    setNotice(null);
    const [end, otherEnd] = await Promise.all([readEnd(a), readEnd(b)]);
    if (pick === picks.current) setOffer({ a, b, options: tieSentences(end, otherEnd, types, mapKinshipTerms(terms)) });
  }

  function pick(node: GraphViewNode): void {
    if (node.type !== 'Character') setNotice('Relationships connect two characters. Pick a character node.');
    else if (first?.id === node.id) setNotice('Pick a DIFFERENT character — a relationship needs two people.');
    else if (first) openPicker(first.name, node.name).catch(tell);
    else {
      setFirst(node);
      setNotice(`Connecting from “${node.name}” — now pick the other character.`);
    }
  }

  function cancelPick(): void {
    clearPick();
    setNotice(`Cancelled — ${PICK_FIRST}`);
  }

  function pickHint({ id, type }: GraphViewNode): string {
    if (type !== 'Character') return 'Not a character — relationships connect two characters';
    if (!first) return 'Click to pick as the FIRST character';
    return first.id === id ? 'Already picked — choose a different character' : 'Click to pick as the SECOND character';
  }

  const writeTie = (option: TieSentence) =>
    write.run(async () => {
      await taleweft.writing.addCharacterRelationship(option.from, option.to, option.type);
      const edge = edgeOf(option);
      editEdges((edges) => (edges.some(({ id }) => id === edge.id) ? [...edges] : [...edges, edge]));
      setJustStored((ids) => [...ids, edge.id]);
      clearPick();
      setNotice(`Stored: ${option.label}`);
    });

  const removeTie = (from: string, to: string, type: string) =>
    write.run(async () => {
      await taleweft.writing.removeCharacterRelationship(from, to, type);
      editEdges((edges) => edges.filter(({ id }) => id !== characterRelEdgeId(from, to, type)));
      clearSelection();
      setNotice(`Removed: ${from} —${type}→ ${to}`);
    });

  const edgeSentence = (from: string, to: string, type: string): string =>
    tieInWords(from, types.find((known) => known.type === type)?.label ?? type, to);

  return {
    connecting,
    setConnectMode,
    first,
    pick,
    pickHint,
    cancelPick,
    offer,
    justStored,
    writing: write.busy,
    writeTie,
    removeTie,
    edgeSentence,
    startOver: () => setConnectMode(isConnecting.current),
  };
}
