import axe from 'axe-core';
import type { Page } from 'playwright-core';

/** What is serious or critical on the page, once it has read what it shows. */
export async function faultsOf(page: Page, where: string): Promise<string[]> {
  await page.locator('main > *').first().waitFor();
  await page.getByText('Loading…').first().waitFor({ state: 'detached' });
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(axe.source);
  const { violations } = await page.evaluate(async () => {
    // A colour that is on its way to another has no contrast to judge.
    for (const motion of document.getAnimations()) if (motion instanceof CSSTransition) motion.finish();
    return (window as never as { axe: typeof axe }).axe.run({ resultTypes: ['violations'] });
  });
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ html }) => `${where}: ${id}: ${html}`));
}
