import { counted } from '../../../shared/common/counted';
import { fanOutForecast } from '../../../shared/map/frames/anchorWords';
import { MapNotice } from '../../components/map/MapNotice';
import { Button } from '../../components/shared/buttons/Button';
import { ChooseProviderAction } from '../../components/shared/ChooseProviderAction';
import { Note } from '../../components/shared/status/Note';
import type { Jobs } from './useGlobePage';
import { isActionable, type Registration } from './writes/useRegistration';

const ABOVE = '@max-lg/globe:mx-2 @max-lg/globe:mt-2 @max-lg/globe:max-h-[30%]';
const IN_THE_CORNER = 'top-13 right-3 @lg/globe:absolute @lg/globe:max-h-[60%] @lg/globe:w-72 @lg/globe:shadow-raised';

/**
 * What the last acts came to. They lie in a corner and ask for no answer, so the author works on beside them. Where the
 * corner would be the whole globe, they stand above it.
 */
export function GlobeNotices({ view, registration }: Jobs<'view' | 'registration'>) {
  const { notice } = view;
  const dismissNotice = () => view.setNotice(null);
  return (
    <div className={`z-raised shrink-0 space-y-2 overflow-y-auto rounded-md empty:hidden ${ABOVE} ${IN_THE_CORNER}`}>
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
