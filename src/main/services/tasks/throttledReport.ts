import type { TaskReport } from './taskRegistry';

const INTERVAL_MS = 100;

/**
 * Each report is a line in the log and a message to the page, and fast work counts thousands of steps a second. Of
 * the reports that only count on, a few a second get through; the first, the last and all others always do.
 */
export function throttledReport(report: TaskReport): TaskReport {
  let lastReport = { stage: '', at: 0 };
  return (stage, detail, patch) => {
    const at = performance.now();
    const countsOn = patch?.progress && !patch.batchId && patch.progress.done < patch.progress.total;
    if (countsOn && stage === lastReport.stage && at - lastReport.at < INTERVAL_MS) return;
    lastReport = { stage: countsOn ? stage : '', at };
    report(stage, detail, patch);
  };
}
