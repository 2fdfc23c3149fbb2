import { Fragment, type ReactNode } from 'react';
import { AI_PROVIDERS, type AiProvider } from '../../../shared/ai/constants';
import {
  AI_PROVIDER_DATA_USE,
  DATA_USE_UNKNOWNS,
  type DataUseCase,
  type DataUseExtra,
  type DataUseSource,
  type DataUseVerdict,
  dataUseAsOfLabel,
  dataUseIsStale,
  GEMINI_BILLING_CHECK,
  GEMINI_BILLING_SOURCE,
  OLLAMA_CLOUD_DATA_USE,
  OLLAMA_EXTRAS,
  OWN_AI_APPS,
  type ProviderDataUse,
  VERDICT_WORDS,
} from '../../../shared/ai/dataUse';
import { Button } from '../shared/buttons/Button';
import { OutsideLink } from '../shared/buttons/OutsideLink';
import { Modal } from '../shared/dialogs/Modal';
import { Card } from '../shared/layout/Card';
import { Section } from '../shared/layout/Section';
import { Stack } from '../shared/layout/Stack';
import { Note } from '../shared/status/Note';
import { TONE_TEXT } from '../shared/tones';

export const DATA_USE_TITLE = 'How your text is used';
export type DataUseSection = AiProvider | 'ollama-cloud' | 'own-apps';

const VERDICT_CLASS: Record<DataUseVerdict, string> = {
  'not-trained': '',
  trained: TONE_TEXT.warning,
  depends: '',
  unknown: TONE_TEXT.muted,
};

const scrollTo = (element: HTMLElement | null): void => element?.scrollIntoView();

export function DataUseDialog({ section, onClose }: { section?: DataUseSection; onClose(): void }) {
  const stale = dataUseIsStale(new Date())
    ? ', which is a while ago: the companies may have changed their terms since'
    : '';
  // The dialog begins with the focus on it, since a link further up would scroll it back.
  const startIf = (id: DataUseSection | undefined) =>
    id === section ? { ref: id && scrollTo, tabIndex: -1, 'data-focus-first': true, style: { outline: 'none' } } : {};
  return (
    <Modal
      open
      staysOnClickBeside
      width="editor"
      title={DATA_USE_TITLE}
      onClose={onClose}
      actions={<Button onClick={onClose}>Close</Button>}
    >
      <p {...startIf(undefined)}>
        {`Some AI companies use what you send them to train new models; others do not. Which you pick can matter for an unpublished manuscript. You may use any of them: this is here so you can choose knowingly. What each company says depends on the kind of account, not on the model. As of ${dataUseAsOfLabel()}${stale}; this was gathered from stored copies and reports of their pages, not checked against the live ones, so follow the links before you rely on it.`}
      </p>
      <Section title="When Taleweft sends your text">
        {AI_PROVIDERS.map((provider) => (
          <div key={provider} {...startIf(provider)}>
            <Entry entry={AI_PROVIDER_DATA_USE[provider]}>
              {provider === 'google' && <Explained explain={GEMINI_BILLING_CHECK} sources={[GEMINI_BILLING_SOURCE]} />}
            </Entry>
          </div>
        ))}
        <div {...startIf('ollama-cloud')}>
          <Entry entry={OLLAMA_CLOUD_DATA_USE} />
        </div>
      </Section>
      <div {...startIf('own-apps')}>
        <Section
          title="When you paste it into your own AI app (Read it with your own AI)"
          note="Taleweft sends nothing on this route; your own app’s account and settings decide."
        >
          <Card>
            {OWN_AI_APPS.map(({ app, ...facts }) => (
              <Case key={app} account={app} {...facts} />
            ))}
          </Card>
        </Section>
      </div>
      <Section title="The Ollama app itself">
        {OLLAMA_EXTRAS.map((extra) => (
          <Explained key={extra.explain} {...extra} />
        ))}
      </Section>
      <Section title="What we could not find out">
        <ul className="list-disc space-y-1 pl-5 text-sm">
          {DATA_USE_UNKNOWNS.map((line) => (
            <li key={line}>{line}</li>
          ))}
        </ul>
      </Section>
    </Modal>
  );
}

const Entry = ({ entry, children }: { entry: ProviderDataUse; children?: ReactNode }) => (
  <Card title={entry.title}>
    {entry.cases.map((dataUse) => (
      <Case key={dataUse.account} {...dataUse} />
    ))}
    {children}
  </Card>
);

const Case = ({ account, verdict, ...facts }: DataUseCase) => (
  <Stack>
    <Note tone="plain">
      {account}: <strong className={VERDICT_CLASS[verdict]}>{VERDICT_WORDS[verdict]}</strong>
    </Note>
    <Explained {...facts} />
  </Stack>
);

const Explained = ({ explain, sources, pages }: DataUseExtra) => (
  <Stack>
    <Note tone="plain">{explain}</Note>
    <Sources sources={sources} />
    {pages && (
      <Note>
        {pages.map(({ label, url }, place) => (
          <Fragment key={url}>
            {place === 0 ? 'Read it there: ' : ' · '}
            <OutsideLink href={url}>{label}</OutsideLink>
          </Fragment>
        ))}
      </Note>
    )}
  </Stack>
);

const Sources = ({ sources }: { sources: DataUseSource[] }) =>
  sources.map(({ label, url, quote }) => (
    <Note key={quote}>
      “{quote}” <OutsideLink href={url}>{label}</OutsideLink>
    </Note>
  ));
