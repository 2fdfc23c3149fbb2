import axe from 'axe-core';
import type { Page } from 'playwright-core';
import { THEMES } from '../../src/shared/app/appearance';

/** What is serious or critical on the page in either theme, once it has read what it shows. */
export async function faultsOf(page: Page, where: string): Promise<string[]> {
  await page.locator('main > *').first().waitFor();
  await page.getByText('Loading…').first().waitFor({ state: 'detached' });
  // The words of a message follow it a moment later.
  await page.locator('[role=status] > [aria-hidden]').first().waitFor({ state: 'detached' });
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(axe.source);
  const faults: string[] = [];
  for (const theme of THEMES) {
    // The themes differ in their colours alone, so the second needs only the rules about these.
    const rules = theme === THEMES[0] ? {} : { runOnly: ['color-contrast', 'link-in-text-block'] };
    const { violations } = await page.evaluate(
      async ([applied, options]) => {
        document.documentElement.dataset.theme = applied;
        // A colour that is on its way to another has no contrast to judge.
        for (const motion of document.getAnimations()) if (motion instanceof CSSTransition) motion.finish();
        return (window as never as { axe: typeof axe }).axe.run({ resultTypes: ['violations'], ...options });
      },
      [theme, rules] as const,
    );
    for (const { id, impact, nodes } of violations) {
      if (impact !== 'serious' && impact !== 'critical') continue;
      faults.push(...nodes.map(({ html }) => `${where}, ${theme}: ${id}: ${html}`));
    }
  }
  return faults;
}
