import {
  allowCoTenancyMetaKey,
  CO_TENANCY_ALLOW_ENV_VAR,
  LOCAL_RUN_CPU_ONLY_ENV_VAR,
  LOCAL_RUN_DEVICES,
  type LocalRunDevice,
  localRunDeviceMetaKey,
} from '../../../../shared/ai/constants';
import { getSettingIfReadable, setSetting } from '../../../db/queries/app/settings';

const isSwitchedOn = (variable: string): boolean => /^(1|true)$/i.test(process.env[variable] ?? '');

export const localRunDeviceForcedByEnv = (): boolean => isSwitchedOn(LOCAL_RUN_CPU_ONLY_ENV_VAR);

export const resolveLocalRunDevice = (): LocalRunDevice =>
  localRunDeviceForcedByEnv() || getSettingIfReadable(localRunDeviceMetaKey()) === 'cpu' ? 'cpu' : 'auto';

export function setLocalRunDevice(device: LocalRunDevice): void {
  if (!LOCAL_RUN_DEVICES.includes(device)) throw new Error(`Unknown local run device: ${device}`);
  setSetting(localRunDeviceMetaKey(), device);
}

export const coTenancyAllowedForcedByEnv = (): boolean => isSwitchedOn(CO_TENANCY_ALLOW_ENV_VAR);

/** Whether a run without a window may start beside another program's models. The window always asks. */
export const resolveAllowCoTenancy = (): boolean =>
  coTenancyAllowedForcedByEnv() || getSettingIfReadable(allowCoTenancyMetaKey()) === '1';

export function setAllowCoTenancy(allowed: boolean): void {
  setSetting(allowCoTenancyMetaKey(), allowed === true ? '1' : '0');
}
