/*
 * Offers one tick for notifications at the end of long tasks. The tick shows the stored setting,
 * and a change is written first and then read back.
 */
import { DEFAULT_NOTIFY_ON_FINISH } from '../../../shared/app/appearance';
import { useActionsInTurn } from '../../hooks/useAction';
import { useRequest } from '../../hooks/useRequest';
import { Tick } from '../shared/fields/Tick';
import { Card } from '../shared/layout/Card';
import { Section } from '../shared/layout/Section';
import { Failure } from '../shared/status/Failure';

export function NotificationsSection() {
  // Until the first answer arrives, or if it fails, data is missing and the tick shows the
  // default.
  const { data, failure, reload } = useRequest(() => taleweft.notify.get(), []);
  // The reload follows only a write that succeeded. Its failure has a line apart from the loading
  // one, which alone offers a retry.
  const store = useActionsInTurn((on: boolean) => taleweft.notify.set(on).then(reload));
  return (
    <Section title="Notifications">
      <Failure sentence={failure} onRetry={reload} />
      <Failure sentence={store.failure} />
      <Card>
        <Tick
          label="Tell me when a long task has finished"
          note="A notification of your system, which reaches you in other programs too."
          checked={data?.notifyOnFinish ?? DEFAULT_NOTIFY_ON_FINISH}
          onChange={store.run}
        />
      </Card>
    </Section>
  );
}
