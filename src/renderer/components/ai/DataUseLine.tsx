import { useState } from 'react';
import type { AiProvider } from '../../../shared/ai/constants';
import {
  allProvidersShort,
  dataUseAsOfLabel,
  dataUseForModels,
  dataUseIsStale,
  OLLAMA_CLOUD_DATA_USE,
  OWN_AI_APPS_SHORT,
} from '../../../shared/ai/dataUse';
import { useRequest } from '../../hooks/useRequest';
import { Button } from '../shared/buttons/Button';
import { Note } from '../shared/status/Note';
import { DATA_USE_TITLE, DataUseDialog, type DataUseSection } from './DataUseDialog';

function DataUseLink({ section }: { section?: DataUseSection }) {
  const [open, setOpen] = useState(false);
  return (
    <>
      <Button tone="link" className="font-normal!" onClick={() => setOpen(true)}>
        {DATA_USE_TITLE}
      </Button>
      {open && <DataUseDialog section={section} onClose={() => setOpen(false)} />}
    </>
  );
}

interface Summary {
  text: string;
  section?: DataUseSection;
}

function summaryOf(provider: AiProvider | null, models: readonly string[]): Summary {
  if (!provider) return { text: allProvidersShort() };
  const entry = dataUseForModels(provider, models);
  return { text: entry.short, section: entry === OLLAMA_CLOUD_DATA_USE ? 'ollama-cloud' : provider };
}

/** A saved model may run in Ollama's cloud, and the line must not call that local. */
async function summaryOfChosen(): Promise<Summary> {
  const { chosen, overridden, selected } = await taleweft.ingestProvider.get();
  // A choice that can't run leaves the default in `selected`, which nobody chose.
  if (!chosen || overridden) return summaryOf(null, []);
  const { tiers } = await taleweft.models.get(selected);
  return summaryOf(selected, Object.values(tiers ?? {}));
}

/** Stands wherever the page names the AI that will read the author's text. */
export function DataUseLine({
  provider,
  models = [],
  ownApps = false,
}: {
  provider: AiProvider | 'chosen';
  models?: readonly string[];
  /** The author pastes the text into an app of her own. */
  ownApps?: boolean;
}) {
  const namedProvider = provider === 'chosen' ? null : provider;
  const { data: ofChosen } = useRequest(async () => (namedProvider ? null : summaryOfChosen()), [namedProvider]);
  const { text, section }: Summary = ownApps
    ? { text: OWN_AI_APPS_SHORT, section: 'own-apps' }
    : (ofChosen ?? summaryOf(namedProvider, models));
  return (
    <Note>
      {text}
      {dataUseIsStale(new Date()) && ` (as of ${dataUseAsOfLabel()}; terms may have changed)`}{' '}
      <DataUseLink section={section} />
    </Note>
  );
}
