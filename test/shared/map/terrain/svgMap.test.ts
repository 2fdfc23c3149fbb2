import { expect, test } from 'vitest';
import { finishAtOnce } from '../../../../src/shared/common/steps';
import { normalizeSvgMap } from '../../../../src/shared/map/terrain/svgMap';

const read = (text: string, excludeLayers?: string[]) => finishAtOnce(normalizeSvgMap(text, { excludeLayers }));
/** y is flipped to 100 − y. */
const drawing = (body: string): string => `<svg viewBox="0 10 100 90">${body}</svg>`;
const coast = (body: string) => read(drawing(`<g id="coast">${body}</g>`));
const LINE = '<line x1="0" y1="0" x2="1" y2="1"/>';

test.each([
  ['<path id="7" d="M0 0 10 0v10h-5Z"/>', ['0,100,10,100,10,90,5,90,0,100']],
  ['<path d="9 M9 9 m-8-8 l.5.5 1e1,0 M5 5V6"/>', ['1,99,1.5,98.5,11.5,98.5', '5,95,5,94']],
  ['<path d="M0 0C1 0 2 0 3 0s1 0 2 0"/>', ['0,100,3,100,5,100']],
  ['<rect rx="9" stroke-width="3" width="2%" height="1px"/>', ['0,100,2,100,2,99,0,99,0,100']],
  ['<polygon points="0,0 1,1"/><polyline points="0,0 1,1 2"/>', ['0,100,1,99']],
  [`<g transform="translate(5) scale(2)"><g/>${LINE}</g>${LINE}`, ['5,100,7,98', '0,100,1,99']],
  [`<g transform="scale(1 2)"><line transform="matrix(0 1 1 0 3 4)" x1="0" y1="0" x2="1" y2="0"/></g>`, ['3,92,3,90']],
  [`<defs>${LINE}</defs><!-- ${LINE} --><linearGradient x1="0"/>`, []],
])('%s is drawn', (body, expected) => {
  const { features, warnings } = coast(body);
  expect([features.map(({ coordinates }) => String(coordinates)), warnings]).toEqual([expected, []]);
});

test('curves are cut into straight pieces, and a smooth one mirrors the one before', () => {
  const [wave, circle] = coast('<path d="M0 0C0 40 40 40 40 0S80-40 80 0"/><circle cx="5" r="2"/>').features;
  expect(wave?.coordinates).toEqual(
    expect.arrayContaining([
      [20, 70],
      [60, 130],
    ]),
  );
  expect(circle).toMatchObject({ geometryType: 'Polygon', sourceId: 'svg:coast:1:0' });
  expect(circle?.coordinates[0]).toHaveLength(33);
});

test.each([
  [`<g transform="rotate(0)"><g>${LINE}</g></g>`, ' (<line>): unsupported transform'],
  ['<path id="d"/>', ': <path> with no d'],
  ['<path d="M0 0L1 1a1 1 0 0 0 2 2"/>', ': <path> uses arc or quadratic'],
  ['<path d="M0 0L5 5 7Z"/>', ': <path> has a command that lacks a number'],
  ['<polygon points="x"/>', ': <polygon> with no points'],
  ['<line x1="0" y1="0" x2="1" y2="far"/>', ': <line> missing an endpoint'],
  ['<rect width="0" height="1"/>', ': <rect> without a positive size'],
  ['<circle rx="1"/>', ': <circle> without a positive radius'],
])('%s is skipped', (body, warning) => {
  expect(coast(body)).toMatchObject({
    features: [],
    warnings: [expect.stringContaining(`"coast" element 0${warning}`)],
  });
});

test('a layer is known by its outermost group', () => {
  const names = ['Rivers and Roads', 'Seashore', 'Town walls', 'Labels', 'FRAME', 'label_font', 'Woods'];
  const groups = names.map((id) => `<g id="${id}"><g id="lake">${LINE}</g>${LINE}</g>`);
  const { layers, warnings } = read(drawing(groups.join('') + LINE), ['WOODS']);
  expect(layers.map(({ featureKind, reason, vertices }) => `${featureKind ?? reason} ${vertices}`).join()).toBe(
    'river 4,coastline 4,other 4,other 4,decoration 0,decoration 0,excluded 0,other 2',
  );
  expect(warnings.map((warning) => warning.split('"')[1])).toEqual(['Labels', '(root)']);
});

const many = (text: string): string => text.repeat(300_000);

test.each([
  ['no drawing', '<html></html>', 'not an SVG document'],
  ['no height', `<svg viewBox="0 0 9 0">${LINE}</svg>`, 'no usable viewBox'],
  ['tags that never end', `<svg viewBox="0 0 1 1">${many('<g <!-- ')}`, 'may be cut off'],
  ['a transform that never ends', drawing(`<g id="sea"><path transform="${many('aa')})${many('a(')}"/></g>`), 'no d'],
  ['curves without end', drawing(`<path d="M0 0${many('c0 1e9 1e9 1e9 1e9 0 ')}"/>`), 'vertices — nothing imported'],
])('a file with %s gives a warning, and soon', (_, text, warning) => {
  expect(read(text)).toMatchObject({ features: [], warnings: [expect.stringContaining(warning)] });
});
