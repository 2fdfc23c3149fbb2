import type { Page } from 'playwright-core';

/** Runs in the page. Notes what each live region comes to say, and passes over the words that one arrives with. */
function listen(): void {
  const heard: string[] = [];
  Object.assign(window, { heard });
  const known = new WeakMap<Element, string>();
  const wordsOf = (node: Node): string => {
    if (node instanceof Element && node.ariaHidden === 'true') return '';
    return node instanceof Text ? node.data : [...node.childNodes].map(wordsOf).join('');
  };
  function look(): void {
    for (const region of document.querySelectorAll('#said, [role=status], [role=alert], [role=log]')) {
      const words = wordsOf(region);
      const before = known.get(region) ?? (region.role === 'alert' ? '' : words);
      if (words && words !== before) heard.push(words.trim());
      known.set(region, words);
    }
  }
  look();
  const changes = { subtree: true, childList: true, characterData: true, attributeFilter: ['aria-hidden'] };
  new MutationObserver(look).observe(document.body, changes);
}

/**
 * By then the page has said what there is to say. Between the pauses the page answers the test each time, which takes
 * as long under load as its own questions do: what she pressed may need several answers before it comes to words.
 */
const PAUSES = Array<number>(10).fill(50);

/** Hears the page as the strictest screen reader does. Answers what was said since it was last asked, once all is quiet. */
export async function listenTo(page: Page): Promise<() => Promise<string[]>> {
  await page.evaluate(listen);
  async function heard(): Promise<string[]> {
    for (const pause of PAUSES) await page.evaluate((ms) => new Promise((resolve) => setTimeout(resolve, ms)), pause);
    const words = await page.evaluate(() => (window as never as { heard: string[] }).heard.splice(0));
    return words.length > 0 ? [...words, ...(await heard())] : words;
  }
  return heard;
}
