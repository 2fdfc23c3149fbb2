import { counted } from '../../../shared/common/counted';
import { fanOutForecast } from '../../../shared/map/anchorWords';
import { MapNotice } from '../../components/map/MapNotice';
import { Button } from '../../components/shared/buttons/Button';
import { ChooseProviderAction } from '../../components/shared/ChooseProviderAction';
import { Note } from '../../components/shared/status/Note';
import type { Jobs } from './useGlobePage';
import { isActionable, type Registration } from './writes/useRegistration';

/** What the last acts came to. They lie in a corner and ask for no answer, so the author works on beside them. */
export function GlobeNotices({ view, registration }: Jobs<'view' | 'registration'>) {
  const { notice } = view;
  const dismissNotice = () => view.setNotice(null);
  return (
    <div className="absolute top-13 right-3 z-raised max-h-[calc(100%-4rem)] w-72 max-w-[calc(100%-1.5rem)] space-y-2 overflow-y-auto rounded-md shadow-raised empty:hidden">
      {notice && (
        <MapNotice role={notice.kind === 'failed' ? 'alert' : 'status'} onDismiss={dismissNotice}>
          <Note tone={notice.kind === 'failed' ? 'danger' : 'plain'}>{notice.message}</Note>
          <ChooseProviderAction message={notice.message} onLeave={dismissNotice} />
        </MapNotice>
      )}
      <RegistrationOffer {...registration} />
    </div>
  );
}

function RegistrationOffer({ offer, registering, dismiss, handleApplyRegistration }: Registration) {
  if (!offer) return null;
  const { rootFrameName, registrable, pairs, maxResidualDeg, warnings } = offer;
  const misfit = offer.kind === 'least-squares' ? ` They fit to within ${maxResidualDeg.toFixed(2)}°.` : '';
  return (
    <MapNotice role="status" onDismiss={dismiss}>
      <p className="text-sm font-semibold text-text-strong">{`Auto-place from ${rootFrameName}`}</p>
      {registrable && (
        <Note>{`Its local map can be laid on the globe by the ${counted(pairs.length, 'place')} you have put there.${misfit} ${fanOutForecast(offer)}`}</Note>
      )}
      {warnings.length > 0 && <Note tone="warning">{warnings.join('\n')}</Note>}
      {isActionable(offer) && (
        <Button small tone="accent" busy={registering && 'Placing…'} onClick={() => void handleApplyRegistration()}>
          {`Position ${counted(offer.willPlace + offer.willRefresh, 'place')}`}
        </Button>
      )}
    </MapNotice>
  );
}
