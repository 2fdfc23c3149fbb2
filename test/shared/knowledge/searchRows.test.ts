import { expect, test } from 'vitest';
import { expandRows, readableSnippet, routeOfRow } from '../../../src/shared/knowledge/searchRows';
import type { SearchHit } from '../../../src/shared/types/knowledge/search';

test.each<[SearchHit['entityType'], SearchHit['openTargets'], (string | null)[]]>([
  ['location', ['editor', 'map'], ['/writers-room?open=location%3ARue%20%26%20Co', '/map?place=Rue%20%26%20Co']],
  ['location', ['unpositioned'], ['/map?place=Rue%20%26%20Co']],
  ['scene_profile', ['unchoreographed'], ['/map?tab=timeline&scene=Rue%20%26%20Co']],
  ['scene_profile', [], [null]],
  ['prose', undefined, [null]],
])('a %s found in %j opens at %j', (entityType, openTargets, routes) => {
  const hit = { entityType, openTargets, entityKey: 'Rue & Co', title: '', snippet: '', rank: 0 };
  expect(expandRows([hit]).map(routeOfRow)).toEqual(routes);
});

test.each<[SearchHit['entityType'], string, string]>([
  ['character_profile', '[] «harbour» pilot ["Wren","the Gull"] []', '«harbour» pilot Wren, the Gull'],
  ['location', 'wary [{"name":"«Quay»","description":""},{"name":"Mole","description":"wet"}]', 'wary «Quay» Mole wet'],
  ['prop_profile', 'called "the «eye»" [sic]', 'called "the «eye»" [sic]'],
  ['draft', 'He wrote [] and ["«no»"]', 'He wrote [] and ["«no»"]'],
])('the snippet of a %s reads as words: %s', (entityType, snippet, readable) => {
  expect(readableSnippet({ entityType, snippet })).toBe(readable);
});
