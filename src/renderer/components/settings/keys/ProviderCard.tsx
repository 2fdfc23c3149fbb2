/*
 * Manages one AI provider: saving, checking and removing its key, or checking the connection when
 * it runs without a key. All three actions go through one runner, so they share the busy flag, the
 * failure and the result line. When one resolves, the parent is told and hands down a new status,
 * from which the header and the notes are drawn. A provider without a key also gets its server's
 * health and the model downloads.
 */
import { useState } from 'react';
import { AI_PROVIDER_ACCESS, providerNeedsApiKey } from '../../../../shared/ai/constants';
import { counted } from '../../../../shared/common/counted';
import type { KeyStatus, KeyTestResult } from '../../../../shared/types/ai/ai';
import type { HealthCheckResult } from '../../../../shared/types/app/support';
import { useAction } from '../../../hooks/useAction';
import { useDownloadLanded } from '../../../stores/modelDownloads';
import { DataUseLine } from '../../ai/DataUseLine';
import { Button } from '../../shared/buttons/Button';
import { ConfirmDialog } from '../../shared/dialogs/ConfirmDialog';
import { Field } from '../../shared/fields/Field';
import { Card } from '../../shared/layout/Card';
import { Fold } from '../../shared/layout/Fold';
import { Stack } from '../../shared/layout/Stack';
import { Toolbar } from '../../shared/layout/Toolbar';
import { Failure } from '../../shared/status/Failure';
import { Code, Note } from '../../shared/status/Note';
import { ResultLine } from '../../shared/status/ResultLine';
import { OllamaGetModels } from '../downloads/OllamaGetModels';
import { HealthRow } from '../health/HealthRow';
import { WHAT_IT_FUNDS } from './whatItFunds';

/** `onDone` follows every action that worked: a key decides who can read the author's notes. */
export function ProviderCard({ status, onDone }: { status: KeyStatus; onDone(): void }) {
  const { provider, label, source, hasStoredKey } = status;
  const needsKey = providerNeedsApiKey(provider);
  const [typedKey, setTypedKey] = useState('');
  const [result, setResult] = useState<KeyTestResult | null>(null);
  // Filled only for a provider that needs no key, by the check below.
  const [health, setHealth] = useState<HealthCheckResult | null>(null);
  const [confirming, setConfirming] = useState(false);
  // The shared busy flag can't tell which action is running. This one does, so the label "Saving…"
  // appears on the save button and "Checking…" doesn't appear on the other.
  const [isSaving, setIsSaving] = useState(false);
  // The old result goes first, so it can't be taken for the answer to the new action. If act
  // rejects, neither the result nor onDone follows; an answer with ok set to false is still an
  // answer and passes through both.
  const { run, busy, failure, setFailure } = useAction(async (act: () => Promise<KeyTestResult>) => {
    setResult(null);
    setResult(await act());
    onDone();
  });
  // What the check said of the server's models is no longer true.
  useDownloadLanded(() => {
    // What a check said about a key doesn't depend on the models on this computer, so it stays.
    if (needsKey) return;
    setResult(null);
    setHealth(null);
  });

  async function check(): Promise<KeyTestResult> {
    const answer = await taleweft.apiKey.test(provider);
    // A server is asked for its health as well, since the row below can offer a fix where the
    // answer of the test is only a sentence. A rejection here makes the whole check fail.
    if (!needsKey) setHealth(await taleweft.ollama.status());
    return answer;
  }
  async function save(): Promise<KeyTestResult> {
    // The computer may ask for its keyring's password first.
    setIsSaving(true);
    // The flag is lowered on success and failure alike. On failure the lines below don't run, so
    // the typed key stays in the field for another try.
    await taleweft.apiKey.save(provider, typedKey).finally(() => setIsSaving(false));
    setTypedKey('');
    return { ok: true, detail: 'Saved. Use "Check this key" to confirm it works.' };
  }
  async function remove(): Promise<KeyTestResult> {
    await taleweft.apiKey.delete(provider);
    // Reached only after the key was deleted. A failure leaves the dialog open and is shown there,
    // while the card holds back its own failure line.
    setConfirming(false);
    return { ok: true, detail: 'Removed from this computer.' };
  }
  function askToRemove(): void {
    // The dialog shows the shared failure, so one left by an earlier check or save would look like
    // a failed removal.
    setFailure(null);
    setConfirming(true);
  }

  // Only health that is not "ok" gets a row. Before the first check health is null, and so is
  // this.
  const trouble = health?.status === 'ok' ? null : health;
  // Both the button and Enter in the field depend on this, so a blank key or a second save during
  // a running action doesn't go out.
  const canSave = !busy && typedKey.trim() !== '';
  return (
    <Card title={label} actions={<KeySource {...status} />}>
      <AboutProvider {...status} />
      <Stack>
        {needsKey && (
          <Toolbar
            field={
              <Field
                secret
                hideLabel
                label={`Key for ${label}`}
                placeholder={hasStoredKey ? 'Paste a new key to replace the saved one' : 'Paste your key here'}
                value={typedKey}
                onChange={setTypedKey}
                onEnter={() => canSave && run(save)}
              />
            }
          >
            <Button
              tone={canSave ? 'primary' : 'plain'}
              busy={isSaving && 'Saving…'}
              disabled={!canSave && !isSaving}
              onClick={() => run(save)}
            >
              Save
            </Button>
          </Toolbar>
        )}
        <Toolbar>
          <Button
            small
            hint="Free — spends nothing"
            busy={busy && !isSaving && 'Checking…'}
            disabled={isSaving || (needsKey && source === 'none')}
            onClick={() => run(check)}
          >
            {needsKey ? 'Check this key (free)' : 'Check the connection (free)'}
          </Button>
          {needsKey && (
            <Button small tone="quiet" disabled={busy || !hasStoredKey} onClick={askToRemove}>
              Remove
            </Button>
          )}
        </Toolbar>
        {/* The row of a server that is not well may quote the check's sentence. */}
        {result && !trouble?.found.includes(result.detail) && <CheckResult {...result} />}
        <Failure sentence={confirming ? null : failure} />
      </Stack>
      {trouble && (
        <div role="status">
          <HealthRow result={trouble} />
        </div>
      )}
      {!needsKey && <OllamaGetModels />}
      <ConfirmDialog
        open={confirming}
        onOpenChange={setConfirming}
        title={`Remove the key for ${label}?`}
        description="It is removed from this computer only, and stays valid with the provider. To use it again you will have to paste it again."
        confirmLabel="Remove the key"
        loading={busy}
        failure={failure}
        onConfirm={() => run(remove)}
      />
    </Card>
  );
}

/**
 * The name must end at a colon, a slash or the end of the text. So localhost with a port matches,
 * while localhost.example does not, although it begins the same way. The http or https prefix is
 * required, and case is ignored.
 */
const isThisComputer = (host: string): boolean =>
  /^https?:\/\/(localhost|127\.[\d.]+|0\.0\.0\.0|\[::1?\])(:|\/|$)/i.test(host);

/**
 * Says in the card's header where the key comes from, or where the server runs for a provider
 * without one.
 */
function KeySource({ provider, source, maskedKey, envVars, host }: KeyStatus) {
  if (!providerNeedsApiKey(provider)) {
    return (
      <Note>{host && !isThisComputer(host) ? `Runs at ${host}` : `Runs on this computer — ${host ?? 'local'}`}</Note>
    );
  }
  if (source === 'none') return <Note>No key set</Note>;
  // A source without a masked key is a key that is known to exist but couldn't be read, so it must
  // not be announced as in use.
  if (!maskedKey) return <Note tone="warning">Saved, but this computer’s keyring stayed locked</Note>;
  return (
    <Note>
      <strong className="font-semibold text-success-text">In use</strong>
      {source === 'stored' ? ' — the key you saved here ' : ` — from this computer’s environment (${envVars[0]}) `}
      <Code>{maskedKey}</Code>
    </Note>
  );
}

/**
 * Explains what the provider is used for and adds warnings where they apply. The one about the
 * host appears only for an address outside this computer, the one about the variable only when a
 * saved key and an environment key exist together.
 */
function AboutProvider({ provider, source, hasEnvKey, envVars, host }: KeyStatus) {
  const { funds, caveat } = WHAT_IT_FUNDS[provider];
  return (
    <Stack>
      <Note>{(providerNeedsApiKey(provider) ? 'What this key does: ' : 'What this does: ') + funds}</Note>
      {caveat && <Note tone="warning">{caveat}</Note>}
      <DataUseLine provider={provider} />
      {host && !isThisComputer(host) && (
        <Note tone="warning">
          {`${AI_PROVIDER_ACCESS[provider].hostEnvVar} names the address ${host}. If that is another computer, your notes are sent to it.`}
        </Note>
      )}
      {source === 'stored' && hasEnvKey && (
        <Note tone="plain">{`This computer also has a ${envVars[0]} variable set. The key you saved here overrides it.`}</Note>
      )}
    </Stack>
  );
}

/**
 * A check may answer without models, which then count as an empty list and leave the fold out. The
 * fold is also left out when ok is false, whatever the list holds.
 */
const CheckResult = ({ ok, detail, models = [] }: KeyTestResult) => (
  <>
    <ResultLine ok={ok}>{detail}</ResultLine>
    {ok && models.length > 0 && (
      <Fold title={`${counted(models.length, 'model')} this key can use`}>
        <Note>
          <Code>{models.join('\n')}</Code>
        </Note>
      </Fold>
    )}
  </>
);
