import { messageOf } from '../../../shared/common/unknownValues';

/** The sentence with which a job that doesn't wait is refused; empty when it isn't. */
export function refusalOf(job: () => unknown): string {
  try {
    job();
    return '';
  } catch (failure) {
    return messageOf(failure);
  }
}

/** The same for a job that may wait. */
export async function thrownBy(job: () => unknown): Promise<string> {
  try {
    await job();
    return '';
  } catch (failure) {
    return messageOf(failure);
  }
}
