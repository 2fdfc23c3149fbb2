import type { Recorder } from '../../kit/selfCheck';

/** One assertion of several named conditions. Its detail names those that don't hold. */
export function allHold({ ok }: Recorder, label: string, conditions: Record<string, boolean>): void {
  const broken = Object.keys(conditions).filter((name) => !conditions[name]);
  ok(label, broken.length === 0, `not so: ${broken.join('; ')}`);
}

export const areDistinct = (values: readonly unknown[]): boolean => new Set(values).size === values.length;

export const isFilled = (text: string | undefined): boolean => text !== undefined && text.trim() !== '';
