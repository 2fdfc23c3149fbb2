import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { closeDatabase, initDatabase } from '../../src/main/db/database';
import { answerMediaRequest } from '../../src/main/mediaScheme';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';

test('pictures come from the open series and from nowhere else', () =>
  withTemporaryFolder(async (folder) => {
    mkdirSync(join(folder, 'media'));
    writeFileSync(join(folder, 'media', 'ab12.png'), 'a picture');
    writeFileSync(join(folder, 'secret.png'), 'a secret');
    const read = async (address: string) => {
      const answer = await answerMediaRequest(address);
      return answer && [answer.type, Buffer.from(answer.body).toString()];
    };
    expect(await read('kelmo-media://ab12.png')).toBeNull();

    initDatabase(join(folder, 'taleweft.db'));
    const picture = ['image/png', 'a picture'];
    expect(await read('kelmo-media://ab12.png')).toEqual(picture);
    expect(await read('kelmo-media://AB12.PNG')).toEqual(picture);
    expect(await read('kelmo-media:///ab12.png')).toEqual(picture);
    for (const name of ['absent.png', '..%2Fsecret.png', '/../secret.png', '..', '%00', '%', '']) {
      expect(await read(`kelmo-media://${name}`), name).toBeNull();
    }
    closeDatabase();
  }));
