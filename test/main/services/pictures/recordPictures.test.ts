import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { crc32 } from 'node:zlib';
import { encode } from 'bmp-ts';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test } from 'vitest';
import {
  addEntityImage,
  removeEntityImage,
  stageImageFile,
} from '../../../../src/main/services/pictures/recordPictures';
import { emptySeriesForEachTest } from '../../emptySeries';

let folder = '';
let root = '';

emptySeriesForEachTest();
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'pictures-'));
  root = join(folder, 'media');
});
afterEach(() => {
  rmSync(folder, { recursive: true });
});

function source(name: string, content: string | Buffer): string {
  writeFileSync(join(folder, name), content);
  return join(folder, name);
}

test('one picture under two endings is two files with one small copy, which stays until both are gone', async () => {
  const sketch = await sharp({ create: { width: 3, height: 6, channels: 3, background: 'red' } })
    .jpeg()
    .toBuffer();
  const add = (name: string) =>
    addEntityImage({ kind: 'prop', ref: 'Key', sourcePath: source(name, sketch), addedBy: 'human' }, root);
  const [one, other] = [await add('sketch.jpg'), await add('sketch.JPEG')];
  expect(readdirSync(root)).toHaveLength(3);
  expect(await sharp(join(root, one.thumbName)).metadata()).toMatchObject({ format: 'png', width: 256, height: 512 });
  removeEntityImage(one.id, root);
  expect(readdirSync(root).sort()).toEqual([other.fileName, other.thumbName].sort());
  removeEntityImage(other.id, root);
  expect(readdirSync(root)).toEqual([]);
});

test('a picture whose files a power cut has emptied is whole once it is added again', async () => {
  const red = await sharp({ create: { width: 3, height: 6, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  const path = source('red.png', red);
  const stored = Object.values(await stageImageFile(root, path)).map((name) => join(root, name));
  const whole = stored.map((file) => readFileSync(file));
  for (const file of stored) writeFileSync(file, '');
  await stageImageFile(root, path);
  expect(stored.map((file) => readFileSync(file))).toEqual(whole);
});

test('the small copy of a bitmap has its colours', async () => {
  const red = encode({ width: 1, height: 1, bitPP: 24, data: Buffer.from([0, 0, 0, 255]) }).data;
  const { thumbName } = await stageImageFile(root, source('scan.bmp', red));
  const { channels } = await sharp(join(root, thumbName)).stats();
  expect(channels.map(({ mean }) => mean)).toEqual([255, 0, 0, 255]);
});

test('a picture that is too large or damaged says so', async () => {
  const small = await sharp({ create: { width: 1, height: 1, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  await expect(stageImageFile(root, source('cut off.png', small.subarray(0, -20)))).rejects.toThrow('damaged');
  // Only its head says that it has 300 megapixels.
  small.writeUInt32BE(20_000, 16);
  small.writeUInt32BE(15_000, 20);
  small.writeUInt32BE(crc32(small.subarray(12, 29)), 29);
  await expect(stageImageFile(root, source('map.png', small))).rejects.toThrow('is too large');
});

test.each([
  { what: 'a text', content: 'Not a picture.' },
  {
    what: 'a drawing that could carry a script',
    content: '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>',
  },
])('$what is no picture, whatever its ending says', async ({ content }) => {
  const path = source('sketch.png', content);
  await expect(stageImageFile(root, path)).rejects.toThrow('Only PNG');
  expect(existsSync(root)).toBe(false);
});
