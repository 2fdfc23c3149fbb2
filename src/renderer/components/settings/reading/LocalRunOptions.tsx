/*
 * Offers the two switches for runs on this computer: processor only, and whether unattended runs
 * may start beside other work. Both settings are read together, and each tick shows the value that
 * was read, not a local copy. A change is written first and then read back.
 */
import { CO_TENANCY_ALLOW_ENV_VAR, LOCAL_RUN_CPU_ONLY_ENV_VAR } from '../../../../shared/ai/constants';
import { useActionsInTurn } from '../../../hooks/useAction';
import { useRequest } from '../../../hooks/useRequest';
import { Tick } from '../../shared/fields/Tick';
import { Fold } from '../../shared/layout/Fold';
import { Failure } from '../../shared/status/Failure';
import { Loaded } from '../../shared/status/Loaded';
import { forcedByEnvNote } from './forcedByEnvNote';

export function LocalRunOptions() {
  // Promise.all ties the two reads together: if one fails, neither switch is shown. The order here
  // must match the destructuring below.
  const request = useRequest(() => Promise.all([taleweft.localRun.get(), taleweft.coTenancy.get()]), []);
  // The reload waits for the write to resolve. A rejected write skips it, so the tick keeps the
  // last value read and the failure shows below.
  const store = useActionsInTurn((write: () => Promise<unknown>) => write().then(request.reload));
  // The processor switch maps two ways: 'cpu' is ticked, and unticking writes 'auto'. When the
  // environment decides a setting, its note says so instead of describing the switch.
  return (
    <Fold title="How it runs on this computer">
      <Loaded request={request}>
        {([localRun, coTenancy]) => (
          <div>
            <Tick
              label="Use the processor only"
              note={
                localRun.forcedByEnv
                  ? forcedByEnvNote(LOCAL_RUN_CPU_ONLY_ENV_VAR)
                  : 'Much slower, but it leaves the graphics card to your other work.'
              }
              checked={localRun.device === 'cpu'}
              onChange={(on) => store.run(() => taleweft.localRun.set(on ? 'cpu' : 'auto'))}
            />
            <Tick
              label="Let unattended runs start beside other work"
              note={
                coTenancy.forcedByEnv
                  ? forcedByEnvNote(CO_TENANCY_ALLOW_ENV_VAR)
                  : 'They may start while another program’s model is loaded in Ollama. In this window you are always asked first.'
              }
              checked={coTenancy.allowed}
              onChange={(on) => store.run(() => taleweft.coTenancy.set(on))}
            />
          </div>
        )}
      </Loaded>
      <Failure sentence={store.failure} />
    </Fold>
  );
}
