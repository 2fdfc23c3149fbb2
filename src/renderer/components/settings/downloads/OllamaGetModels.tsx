/*
 * Lets the user download an Ollama model by typing its name or by picking from a list of
 * suggestions. The progress lives in the shared download store, so the buttons here only start,
 * cancel and show it. A download without a button in either place gets a row of its own under the
 * name field. The catalog is read when the fold is first opened, and a refresh is a separate
 * press.
 */
import { useEffect, useState } from 'react';
import { LIBRARY_SITE } from '../../../../shared/ai/constants';
import type { CatalogAnswer } from '../../../../shared/types/ipc/ai';
import { useAction } from '../../../hooks/useAction';
import { forgetEndedDownloads, useModelDownloads } from '../../../stores/modelDownloads';
import { Button } from '../../shared/buttons/Button';
import { Field } from '../../shared/fields/Field';
import { Fold } from '../../shared/layout/Fold';
import { Section } from '../../shared/layout/Section';
import { Toolbar } from '../../shared/layout/Toolbar';
import { Failure } from '../../shared/status/Failure';
import { Code, Note } from '../../shared/status/Note';
import { downloadSize, OllamaDownloadButton } from './OllamaDownloadButton';

/** Getting a local model, by its name or from those that fit this computer. Nothing starts without a press. */
export function OllamaGetModels() {
  const [typed, setTyped] = useState('');
  // The name that was confirmed, as opposed to the text being typed. While it is set, the download
  // button for it replaces the plain one.
  const [picked, setPicked] = useState('');
  const [catalog, setCatalog] = useState<CatalogAnswer | null>(null);
  // The list is replaced only once the new one has arrived, so a failed refresh leaves the old one
  // on screen. Opening the fold passes false and reads only while there is no list; the refresh
  // button passes true.
  const reading = useAction(async (refresh: boolean) => setCatalog(await taleweft.ollama.catalog(refresh)));
  const downloads = useModelDownloads();
  // The effect returns the function instead of calling it, so ended downloads are forgotten when
  // this component goes away, not when it appears.
  useEffect(() => forgetEndedDownloads, []);

  // Tells whether a model already has a button, in the name field or among the suggestions.
  // Without this test a model that was just picked would show its download twice. An installed
  // suggestion has no button, so it doesn't count.
  const hasControl = (name: string): boolean =>
    name === picked || Boolean(catalog?.suggestions.some(({ model, installed }) => model === name && !installed));
  // Spaces around the name are dropped. Enter on a blank field picks nothing, as the result is
  // empty and the plain button stays.
  const pick = () => setPicked(typed.trim());
  // Any edit withdraws the pick, so the button can't refer to a name the field no longer shows. A
  // download already started goes on: say "qwen2.5:7b" is running and the text is changed, then it
  // moves to a row of its own, unless the suggestions offer it.
  function type(text: string): void {
    setTyped(text);
    setPicked('');
  }

  return (
    <>
      <Section
        title="Download a model by name"
        note={`A name and a size, as ${LIBRARY_SITE}/library lists them (for example qwen2.5:7b). It is saved on this computer; nothing about your story is sent.`}
      >
        <Toolbar
          field={
            <Field
              code
              hideLabel
              label="Model name"
              placeholder="qwen2.5:7b"
              value={typed}
              onChange={type}
              onEnter={pick}
            />
          }
        >
          {picked ? (
            <OllamaDownloadButton key={picked} model={picked} takesOver />
          ) : (
            <Button disabled={!typed.trim()} onClick={pick}>
              Download…
            </Button>
          )}
        </Toolbar>
        {[...downloads.keys()]
          .filter((model) => !hasControl(model))
          .map((model) => (
            <OllamaDownloadButton key={model} model={model} label={`Download ${model}`} />
          ))}
      </Section>
      <Fold title="Suggested models for this computer" onOpen={() => catalog || reading.run(false)}>
        <Button small busy={reading.busy && 'Reading…'} onClick={() => reading.run(true)}>
          {`Refresh the list from ${LIBRARY_SITE}`}
        </Button>
        {catalog && <Note>{originOf(catalog)}</Note>}
        {catalog?.notice && <Note tone="warning">{catalog.notice}</Note>}
        <Failure sentence={reading.failure} />
        {catalog && <Suggestions {...catalog} />}
      </Fold>
    </>
  );
}

/**
 * The first ten characters of an ISO timestamp are its date, and the time is left out.
 */
const originOf = ({ source, refreshedAt }: CatalogAnswer): string =>
  source === LIBRARY_SITE
    ? `From ${LIBRARY_SITE}, most popular first — refreshed ${refreshedAt?.slice(0, 10)}.`
    : 'The list that came with Taleweft. Refresh for what is popular now.';

/**
 * A model that is installed gets a note in place of a button. The count of models that are too big
 * is mentioned only above zero, with its own wording for exactly one.
 */
const Suggestions = ({ rule, suggestions, tooBig }: CatalogAnswer) => (
  <>
    <Note>{`For each model, the largest size that fits: ${rule}.`}</Note>
    <ul className="divide-y divide-border">
      {suggestions.map(({ model, bytes, installed }) => (
        <li key={model} className="flex flex-wrap items-center gap-x-3 gap-y-1 py-1.5">
          <Code>{model}</Code>
          <span className="grow text-sm text-muted">{downloadSize(bytes)}</span>
          {installed ? (
            <Note tone="success">on this computer</Note>
          ) : (
            <OllamaDownloadButton model={model} label={`Download (${downloadSize(bytes)})`} />
          )}
        </li>
      ))}
    </ul>
    {tooBig > 0 && (
      <Note>
        {tooBig === 1
          ? `${tooBig} more model is too big for this computer.`
          : `${tooBig} more models are too big for this computer.`}
      </Note>
    )}
    <Note>After a download, choose it for a job under “Which one reads your notes”. Nothing is chosen for you.</Note>
  </>
);
