import { counted } from '../common/counted';

/** "10 minutes 46 seconds"; from an hour on, without the seconds. */
export function formatDuration(seconds: number): string {
  const whole = Math.round(seconds);
  if (whole < 60) return counted(whole, 'second');
  const minutes = Math.floor(whole / 60);
  if (minutes >= 60) return `${counted(Math.floor(minutes / 60), 'hour')} ${counted(minutes % 60, 'minute')}`;
  const remainder = whole % 60;
  return remainder === 0 ? counted(minutes, 'minute') : `${counted(minutes, 'minute')} ${counted(remainder, 'second')}`;
}
