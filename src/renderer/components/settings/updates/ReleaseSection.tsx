import { useState } from 'react';
import { APP_VERSION } from '../../../../shared/app/appVersion';
import { RELEASE_SITE } from '../../../../shared/support/makerAddresses';
import { downloadLabel, type ReleaseVerdict } from '../../../../shared/support/releaseList';
import { useAction } from '../../../hooks/useAction';
import { Button } from '../../shared/buttons/Button';
import { Section } from '../../shared/layout/Section';
import { Toolbar } from '../../shared/layout/Toolbar';
import { Callout } from '../../shared/status/Callout';
import { Failure } from '../../shared/status/Failure';

const VERDICT_TONES = { newer: 'warning', current: 'success', unreadable: 'muted' } as const;

const couldNotRun = (sentence: string): string => `The check could not run: ${sentence}`;

/** The list of releases is read when the author presses the button, and at no other time. */
export function ReleaseSection() {
  const [verdict, setVerdict] = useState<ReleaseVerdict | null>(null);
  const download = useAction((url: string) => taleweft.release.open(url), couldNotRun);
  const check = useAction(async () => {
    download.setFailure(null);
    setVerdict(await taleweft.release.check());
  }, couldNotRun);

  return (
    <Section
      title="Taleweft updates"
      note={
        <>
          You have Taleweft <strong className="font-semibold text-text-strong">{APP_VERSION}</strong>
          {`. The button reads the list of releases at ${RELEASE_SITE}; nothing about you or your work is sent.`}
        </>
      }
      actions={
        <Button busy={check.busy && 'Checking…'} onClick={() => check.run()}>
          Check for a newer release
        </Button>
      }
    >
      <Failure sentence={download.failure ?? check.failure} />
      {verdict && (
        <Callout role="status" tone={VERDICT_TONES[verdict.kind]}>
          {verdict.say}
        </Callout>
      )}
      {verdict?.kind === 'newer' && verdict.downloads.length > 0 && (
        <Toolbar>
          {verdict.downloads.map((offer) => (
            <Button key={offer.url} hint={offer.url} onClick={() => download.run(offer.url)}>
              {downloadLabel(offer)}
            </Button>
          ))}
        </Toolbar>
      )}
    </Section>
  );
}
