import { expect, test } from 'vitest';
import { storeText } from '../../../../src/main/runs/kit/citedText';
import { buildLexiconPrior } from '../../../../src/main/services/ingestion/priors/lexiconPrior';
import { emptySeriesForEachTest } from '../../emptySeries';

emptySeriesForEachTest();

test('the words between two speeches are not among those in quotation marks', async () => {
  const speech = '"We shall never see the harbour again before winter," said he, "unless the "kelm" turns."\n';
  storeText('The Salt Road', speech.repeat(3), 'hash');
  expect((await buildLexiconPrior()).targets.map(({ span }) => span)).toEqual(['kelm']);
});
