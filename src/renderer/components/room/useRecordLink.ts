import { useEffect, useState } from 'react';
import { useLocation, useSearchParams } from 'react-router';
import { type EditorBackedType, isEditorBacked, readRecordLink } from '../../../shared/app/links';
import type { BibleLists } from '../../stores/recordWrites';
import { useWritingStore } from '../../stores/writingStore';
import type { OpenEditor } from './roomActions';

function editorOf(type: EditorBackedType, key: string, tab: string | null, lists: BibleLists): OpenEditor | undefined {
  const findRecord = <Row extends { name: string }>(rows: Row[]) => rows.find(({ name }) => name === key);
  switch (type) {
    case 'character_profile': {
      const record = findRecord(lists.characters);
      return record && { kind: 'character', record, tab: tab ?? undefined };
    }
    case 'location': {
      const record = findRecord(lists.locations);
      return record && { kind: 'location', record };
    }
    case 'prop_profile': {
      const record = findRecord(lists.props);
      return record && { kind: 'prop', record };
    }
    case 'story_arc': {
      const record = findRecord(lists.storyArcs);
      return record && { kind: 'story_arc', record };
    }
    case 'secret': {
      const record = findRecord(lists.secrets);
      return record && { kind: type, record };
    }
    case 'series_bible':
      return lists.seriesBible ? { kind: type } : undefined;
    case 'role':
    case 'reference':
      return findRecord(type === 'role' ? lists.roles : lists.references) && { kind: type, name: key };
    case 'draft':
      return lists.drafts.find(({ filename }) => filename === key) && { kind: type, name: key };
  }
}

/**
 * Reads the bible as soon as the graph is connected, and then opens the record that the address names, if it names
 * one. The link leaves the address, so that Back doesn't follow it again. Answers why it opened nothing.
 */
export function useRecordLink(openEditor: (editor: OpenEditor) => void): { problem: string; dismiss(): void } {
  const isConnected = useWritingStore(({ neo4jState }) => neo4jState === 'connected');
  // A new one for each visit, also when the same link is followed again before the page was drawn without it.
  const visit = useLocation();
  const [params, setParams] = useSearchParams();
  const [problem, setProblem] = useState('');
  const [open, tab] = [params.get('open'), params.get('tab')];

  // biome-ignore lint/correctness/useExhaustiveDependencies: a link brings a reading of its own, and its end needs none
  useEffect(() => {
    if (isConnected && open === null) void useWritingStore.getState().loadWorldData();
  }, [isConnected]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each link is followed once
  useEffect(() => {
    if (!isConnected || open === null) return;
    let isCurrent = true;
    async function follow({ type, key }: { type: string; key: string }): Promise<void> {
      await useWritingStore.getState().loadWorldData();
      if (!isCurrent) return;
      const store = useWritingStore.getState();
      const editor = isEditorBacked(type) && editorOf(type, key, tab, store);
      if (editor) openEditor(editor);
      else setProblem(store.worldFailure ?? `Couldn't open ${type} "${key}" — not found in this series.`);
      const otherParams = [...params].filter(([name]) => name !== 'open' && name !== 'tab');
      setParams(otherParams, { replace: true });
    }
    void follow(readRecordLink(open));
    return () => {
      isCurrent = false;
    };
  }, [isConnected, visit]);

  return { problem, dismiss: () => setProblem('') };
}
