/*
 * Drives the built page through its graph screen. openGraph puts fixed answers behind the bridge,
 * has the page navigate there, and returns helpers with a list of what the page asked to save. The
 * nodes lie in one drawing, so the tests reach them by window coordinates, which spot works out
 * from the known places with the shared geometry functions. This holds only while the view is as
 * it was framed: a test that pans or zooms first would click beside its target.
 */
import { expect, test } from 'vitest';
import { fittedView, toScreen } from '../../../src/shared/knowledge/view/graphGeometry';
import type { GraphAsOfView } from '../../../src/shared/types/disclosure/storyAsOf';
import type { GraphLayout } from '../../../src/shared/types/knowledge/graphView';
import { edge, node } from '../../shared/knowledge/graphFixture';
import { backendWith } from '../bookBackend';
import { type Answers, heldBack, openPage } from '../kit';

const [MARA, OREN, ILSE, WEIR] = ['Character:Mara', 'Character:Oren', 'Character:Ilse', 'Location:Weir'] as const;
/**
 * A square with sides of 200. Tests rely on points between the corners: (100, 0) is halfway from
 * Mara to Oren, (0, 100) halfway from Mara to Ilse, and (100, 100) is far from every corner. spot
 * frames its view around these four, so another place here shifts all the clicks.
 */
const PLACES = {
  [MARA]: { x: 0, y: 0 },
  [OREN]: { x: 200, y: 0 },
  [ILSE]: { x: 0, y: 200 },
  [WEIR]: { x: 200, y: 200 },
};
const FRIEND = { type: 'FRIEND_OF', label: 'Friend', category: 'social', symmetric: true };

/**
 * The channels in `more` are spread last, so an answer given by a test replaces the default for
 * the same channel. Whatever neither names is rejected by the bridge.
 */
async function openGraph(more: Answers = {}) {
  const saves: { layout: string; ids: string[]; placedBy: string }[] = [];
  // Only `force` has stored places. Another arrangement gets an empty object, so the page has to
  // compute it and then saves the result. Saves are not written back here: a second read gives the
  // same places again.
  const layouts: Record<string, GraphLayout> = { force: PLACES };
  const { answers } = backendWith(
    { One: 'It begins.' },
    {
      'graphview:getWholeGraph': () => ({
        nodes: Object.keys(PLACES).map((id) => node(id)),
        edges: [edge(MARA, OREN)],
        kinds: [],
      }),
      'graphview:getLayout': (layout) => layouts[layout] ?? {},
      'graphview:saveNodePositions': (layout, positions, placedBy) =>
        void saves.push({ layout, ids: positions.map(({ id }) => id), placedBy }),
      'graphview:getAudit': () => ({ findings: [], counts: {} }) as never,
      'variants:rollUp': () => ({ figures: [], scenes: [], places: [], props: [] }),
      'audit:listDismissedFindings': () => [],
      'rel:listTypes': () => [FRIEND] as never,
      'rel:listKinshipTerms': () => [],
      'writing:getCharacter': () => null,
      'disclosure:arrangements': () => [],
      'disclosure:knownNames': () => ({}),
      'disclosure:cutoffs': (bookId) => ({
        bookId: bookId ?? '',
        refusal: null,
        skipped: 0,
        skippedReason: '',
        cutoffs: [1, 2, 3].map((number) => ({
          chapterId: `c${number}`,
          number,
          ordinal: number,
          label: `Chapter ${number}`,
          position: { number } as never,
        })),
      }),
      ...more,
    },
  );
  const { page, push } = await openPage(answers, { width: 1600, height: 900 });
  // The page must be up before the push. An event goes to the listeners registered at that moment
  // and is not kept for later ones, so one sent too early would be lost.
  await page.getByRole('main').getByRole('listitem').first().waitFor();
  await push('ready:navigate', '/graph');
  await page.locator('#gv-cutoff').waitFor();
  const canvas = page.getByRole('img', { name: 'The knowledge graph' });

  /** Where a point of the drawing is in the window, while the view is as it was framed. */
  async function spot(at: { x: number; y: number }, padding = 48): Promise<[number, number]> {
    // While a layout is being computed the nodes are not at their final places.
    await page.locator('[aria-busy=false]').waitFor();
    // The view is framed when the page next draws.
    await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))));
    const box = (await canvas.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
    const view = fittedView(Object.values(PLACES), { ...box, zoom: 1, pan: at, textScale: 1 }, padding);
    const { x, y } = toScreen(at, view);
    // toScreen counts from the corner of the canvas, the mouse from the corner of the window,
    // hence the added offset.
    return [box.x + x, box.y + y];
  }
  return {
    page,
    saves,
    canvas,
    spot,
    inspector: page.getByRole('complementary', { name: 'Inspector' }),
    // The spot is worked out anew for each click, since a panel that has opened in the meantime
    // may have changed the size of the canvas.
    tap: async (at: { x: number; y: number }) => page.mouse.click(...(await spot(at))),
    // The name matches in part and in any case, and the click fails if two buttons fit. So
    // 'Remove' works only once no other button with that word is there.
    press: (name: string) => page.getByRole('button', { name }).click(),
    shown: (text: string) => page.getByText(text).waitFor(),
  };
}

// The count of 1 makes the page ask before it runs a layout again, since that would discard a node
// placed by hand.
test('a click selects, a drag saves its one node, and each arrangement saves under its own name', async () => {
  const { page, saves, spot, tap, inspector, shown, press } = await openGraph({
    'graphview:handPlacedCount': () => 1,
    'graphview:clearLayout': () => undefined,
  });
  await tap(PLACES[MARA]);
  await inspector.getByText('Relationships · 1').waitFor();
  // Halfway along the one edge of the graph, 100 away from either end.
  await tap({ x: 100, y: 0 });
  await inspector.getByText('Mara → Oren').waitFor();
  // The middle of the square is 100 away from the edge and further from the nodes, so this click
  // hits empty ground.
  await tap({ x: 100, y: 100 });
  await shown('1 relationship on demand');
  // Selecting must not count as placing: three clicks have saved nothing.
  expect(saves).toEqual([]);

  await page.mouse.move(...(await spot(PLACES[ILSE])));
  await page.getByRole('tooltip').getByText('0 relationships in this view').waitFor();
  await page.mouse.down();
  // The steps in between make it a drag rather than a jump of the pointer.
  await page.mouse.move(...(await spot({ x: 50, y: 150 })), { steps: 3 });
  await page.mouse.up();
  await expect.poll(() => saves).toEqual([{ layout: 'force', ids: [ILSE], placedBy: 'hand' }]);
  // The node is found at its new place with the old framing, so a drag must not frame the view
  // again.
  await tap({ x: 50, y: 150 });
  await inspector.getByText('Ilse').waitFor();

  await page.getByLabel('Layout', { exact: true }).selectOption('grid');
  // Nothing was stored for the grid, so all four nodes are saved, marked as placed by the layout
  // and in the order of their ids, not in the order they were read.
  await expect.poll(() => saves[1]).toEqual({ layout: 'grid', ids: [ILSE, MARA, OREN, WEIR], placedBy: 'layout' });
  await press('Re-run layout');
  await shown('Re-run Grid? This discards 1 node');
  await page.getByRole('dialog').getByRole('button', { name: 'Re-run' }).click();
  // The second run gives one more save, equal to the first: three in all.
  await expect.poll(() => saves.slice(1)).toEqual([saves[1], saves[1]]);
});

// None of these nodes has a stored place, so the force layout has to place all 3000 and is still
// busy when the grid is chosen. Its result must then be dropped.
test('a layout that another arrangement overtakes saves nothing', async () => {
  const nodes = Array.from({ length: 3000 }, (_, at) => node(`Character:${at}`));
  // Halving the index makes a tree: node 5 hangs on node 2, node 2 on node 1. Node 0 is tied to
  // itself.
  const edges = nodes.map(({ id }, at) => edge(id, `Character:${at >> 1}`));
  const { page, saves } = await openGraph({ 'graphview:getWholeGraph': () => ({ nodes, edges, kinds: [] }) });
  await page.getByLabel('Layout', { exact: true }).selectOption('grid');
  await expect.poll(() => saves.length).toBe(1);
  // Were the first still running, it would end before this one.
  await page.getByLabel('Layout', { exact: true }).selectOption('force');
  // The busy state has to be seen first. Otherwise the wait for its end could be met by the idle
  // state before the layout starts.
  await page.locator('[aria-busy=true]').waitFor();
  await page.locator('[aria-busy=false]').waitFor();
  // A save by the overtaken layout would show up as one more `force`.
  await expect.poll(() => saves.map(({ layout }) => layout)).toEqual(['grid', 'force']);
});

test('a tie is drawn between two characters and removed again; one that is refused keeps its picker', async () => {
  const writes: string[] = [];
  // Read anew at every call, so emptying it later lets the same press succeed.
  let refusal = 'Cannot create relationship.';
  const { page, tap, press, shown } = await openGraph({
    'writing:addCharacterRelationship'(...tie) {
      if (refusal) throw new Error(refusal);
      writes.push(`+${tie}`);
    },
    'writing:removeCharacterRelationship': (...tie) => void writes.push(`-${tie}`),
  });
  await press('Connect…');
  // A place cannot be an end of the tie. The two refusals, this one and the second click on Mara,
  // leave connect mode on, and Mara stays the first end until Ilse is picked.
  await tap(PLACES[WEIR]);
  await shown('Pick a character node.');
  await tap(PLACES[MARA]);
  await tap(PLACES[MARA]);
  await shown('Pick a DIFFERENT character');
  await tap(PLACES[ILSE]);
  await press('Mara is the Friend of Ilse');
  await page.getByRole('dialog').getByText(refusal).waitFor();
  refusal = '';
  // The same button is pressed again without a new pick, which works only if the refusal left the
  // picker open.
  await press('Mara is the Friend of Ilse');
  await shown('Stored: Mara is the Friend of Ilse');

  // The answer for the whole graph never contains this tie, so the click can only hit what the
  // page added to its drawing after the write.
  await tap({ x: 0, y: 100 });
  await press('Remove this relationship');
  await shown('Remove Mara is the Friend of Ilse?');
  await press('Remove');
  await shown('Removed: Mara —FRIEND_OF→ Ilse');
  expect(writes).toEqual(['+Mara,Ilse,FRIEND_OF', '-Mara,Ilse,FRIEND_OF']);
  await press('Reload');
  await page.getByText('Edited —').waitFor({ state: 'detached' });
});

/**
 * Only the hidden ids differ between the tests. The lists and counts are empty, just enough for
 * the page to read.
 */
function asOfView(hidden: string[]): GraphAsOfView {
  const none = { visible: [], notYet: [], unplaceable: [] };
  const counts = { visible: 0, notYet: 0, unplaceable: 0 };
  return { hidden, nodes: none, edges: none, tally: { nodes: counts, edges: counts } } as unknown as GraphAsOfView;
}

// Chapter 1 answers late, chapter 2 at once, and chapter 3 fails. Each would leave its own trace
// in the count of nodes: 1 for the first, 3 for the second.
test('the chapter picker names only a chapter that is drawn', async () => {
  const late = heldBack();
  const { page, canvas, shown } = await openGraph({
    async 'disclosure:graphAsOf'(position) {
      // The position is the one that the cutoffs answer of openGraph handed out, so its number
      // tells the chapters apart.
      const { number } = position as never as { number: number };
      if (number === 1) await late.until;
      if (number === 3) throw new Error('No arrangement is the working one.');
      const hidden = number === 1 ? [OREN, ILSE, WEIR] : [WEIR];
      return asOfView(hidden);
    },
  });
  const chapter = page.locator('#gv-cutoff select');
  const state = async () => [await chapter.inputValue(), await canvas.getAttribute('aria-label')];
  await chapter.selectOption('c1');
  // While chapter 1 is under way, the picker still names what is drawn: everything.
  expect(await state()).toEqual(['__all__', 'The knowledge graph: 4 nodes']);
  await chapter.selectOption('c2');
  // The first answer arrives after the second choice. Were it drawn, the label would speak of 1
  // node.
  late.arrive();
  await expect.poll(state).toEqual(['c2', 'The knowledge graph: 3 nodes']);
  await chapter.selectOption('c3');
  await shown('No arrangement is the working one.');
  // A failed choice leaves both the picker and the drawing at chapter 2.
  expect(await state()).toEqual(['c2', 'The knowledge graph: 3 nodes']);
});

test('at a chapter, what the record says and the reader learns only later is marked', async () => {
  const exposed = (factId: string, ref: string) =>
    ({
      factId,
      eventKind: 'exposed',
      knower: { kind: 'audience', ref: '' },
      position: { rung: 'chapter', ref },
    }) as never;
  // Fact `o` is the occupation, told in chapter 1, and fact `r` the role, untold until chapter 3.
  // At chapter 1 just the role is ahead of the reader.
  const { page, shown } = await openGraph({
    'graphview:getWholeGraph': () => ({
      nodes: [{ ...node(MARA), metadata: { role: 'the murderer', occupation: 'doctor' } }],
      edges: [],
      kinds: [],
    }),
    'disclosure:graphAsOf': () => asOfView([]),
    'disclosure:asOf': () => ({ told: [exposed('o', 'c1')], untold: [exposed('r', 'c3')] }) as never,
    'disclosure:laterName': () => 'chapter 2; until then: Mr. Hollis',
    'bible:assembleFacts': () =>
      ({
        facts: [
          { id: 'o', field: 'occupation' },
          { id: 'r', field: 'role' },
        ],
      }) as never,
  });
  await page.locator('#gv-cutoff select').selectOption('c1');
  await page.getByRole('combobox', { name: 'Find a node' }).click();
  await page.getByRole('option', { name: 'Mara' }).click();
  await shown('The reader learns this only in Chapter 3');
  await shown('The reader learns this name only in chapter 2; until then: Mr. Hollis');
  // The note on the name has these words too, but must not add a second definition, nor may the
  // occupation be marked.
  const marked = page.getByRole('definition').filter({ hasText: 'only in' });
  expect(await marked.count()).toBe(1);
});

test('connect mode that is switched on during a reload stays on', async () => {
  const late = heldBack();
  let reads = 0;
  const { page, press, shown } = await openGraph({
    // The first read answers at once, and later ones wait for the test. A reload brings one node
    // instead of two, so '1 of 1 nodes' proves that the new graph has replaced the old one before
    // the button is checked.
    async 'graphview:getWholeGraph'() {
      const isReload = reads++ > 0;
      if (isReload) await late.until;
      return { nodes: (isReload ? [MARA] : [MARA, OREN]).map((id) => node(id)), edges: [], kinds: [] };
    },
  });
  await press('Reload');
  await shown('Reading the graph…');
  await press('Connect…');
  late.arrive();
  await shown('1 of 1 nodes');
  expect(await page.locator('#gv-connect').getAttribute('aria-pressed')).toBe('true');
});

test('what was fitted into the view stays fitted when the window shrinks', async () => {
  const { page, spot, inspector } = await openGraph();
  await page.locator('#gv-fit').click();
  await page.setViewportSize({ width: 900, height: 600 });
  // The page may fit the view some time after the resize, so the click is repeated, each time at a
  // spot worked out from the present size. The 60 is the padding that goes with the fit button, in
  // place of the 48 of the first framing.
  await expect
    .poll(async () => {
      await page.mouse.click(...(await spot(PLACES[WEIR], 60)));
      return inspector.getByText('Weir').count();
    })
    .toBeGreaterThan(0);
});

test('in a small window the panels leave the larger part to the graph', async () => {
  const { page, canvas } = await openGraph();
  await page.setViewportSize({ width: 800, height: 530 });
  // The shorter side counts: of a height of 530, more than 280 is over half.
  await expect.poll(() => canvas.evaluate((it) => Math.min(it.clientWidth, it.clientHeight))).toBeGreaterThan(280);
});
