import { expect } from 'vitest';
import { type Act, evening, leadLives } from './kit';

/** She carries her novel to an AI of her own, and pastes what that says. It counts like the answers of a service. */

const pasted = (outline: string, how = {}) => evening(outline, { pastes: 2000, ...how });
const later = (outline: string, how = {}) => evening(outline, { answer: 'later', ...how });
const paid =
  (passages: number): Act =>
  ({ paid }) =>
    expect(paid).toBe(passages);

const NOVEL =
  "Storm: Wren is a nurse. The will's known by: Ada and Tom. / Mill: Zed is ill. / Ford: Again, Wren is a nurse.";

const WORE = 'She still wore the silver ring on its old bootlace.';
const GAVE = 'She had given the silver ring back, and he wore it on its old bootlace again.';
const CREW = 'Storm: Wren is a nurse. / Mill: Zed is ill. / Ford: Ada has the ring. / Inn: Tom is a smith.';

leadLives([
  {
    life: 'of a draft she is asked only what is new in it, though the AI finds more in the old sentences by now',
    evenings: [
      pasted(NOVEL, { overlooked: 'Zed' }),
      pasted(`${NOVEL.replace('Zed is ill.', "Zed is ill. Wren's build: tall.")} / Inn: Tom is a cook.`),
    ],
    asked: "Wren's build: tall. Tom is a cook.",
    bible: "Wren's build: tall. The will's known by: Ada and Tom.",
  },
  {
    life: 'nor what it finds by now in a chapter that has not changed, and comes in one packet with a new one',
    evenings: [pasted(NOVEL, { overlooked: 'Zed' }), pasted(`${NOVEL} / Inn: Tom is a cook.`, { pastes: 100_000 })],
    asked: 'Tom is a cook.',
  },
  {
    life: 'a trade that she has rewritten is a question, though a later chapter has the old one, and a service reads the next draft',
    evenings: [pasted(NOVEL), pasted(NOVEL.replace('nurse', 'spy')), `${NOVEL.replace('nurse', 'spy')} / Inn`],
    bible: 'Wren is a spy.',
  },
  {
    life: 'what a service was paid for is not paid again once she has pasted about it',
    evenings: [
      later(NOVEL),
      later('…', { pastes: 2000, model: 'of her own' }),
      later('…'),
      paid(0),
      later('… / Inn: Tom is a cook.', { pastes: 2000, model: 'of her own' }),
      later('… / Quay', { model: 'better' }),
      paid(2),
    ],
  },
  {
    life: 'packets of a draft that are still open may tell what the bible has, and until then no old sentence outdoes that',
    evenings: [
      pasted('Storm: Tom has the ring. / Mill / Ford: Ada has the ring.'),
      pasted('Storm: Tom has the ring. It rained. / Mill: Wren is ill. / Ford: Ivo has the ring.', { packets: [1, 3] }),
      ({ asked }) => expect(asked).toEqual([expect.stringContaining('ill')]),
      pasted('…'),
    ],
    asked: 'Ivo has the ring.',
    bible: 'Ivo has the ring.',
  },
  {
    life: 'nor do they change the bible before: who has a thing at the end is a question once the last one is read',
    evenings: [
      pasted(`Storm / Mill: Zed is ill. / Ford: ${WORE}`, { takes: { [WORE]: 'Ada has the ring.' } }),
      pasted(`Storm: It rained. / Mill: Zed is ill. / Ford: ${GAVE}`, { packets: [1] }),
      pasted('…', { takes: { [GAVE]: 'Tom has the ring.' } }),
    ],
    asked: 'Tom has the ring.',
    bible: 'Tom has the ring.',
  },
  {
    life: 'and those that count as answered tell what was answered, be it by an AI that has only read a part',
    evenings: [
      pasted(CREW, { packets: [3] }),
      later(`${CREW} / Hill`, { breaksOff: 'ring' }),
      pasted(CREW, { model: 'of her own' }),
    ],
    bible: CREW.replace(/\w+: /g, '').replaceAll(' /', ''),
  },
  {
    life: 'where a service has broken off, and she goes on by pasting, the next draft asks about nothing old',
    evenings: [
      later(CREW, { breaksOff: 'smith' }),
      pasted('…', { model: 'of her own' }),
      pasted(CREW.replace('smith', 'baker'), { model: 'of her own' }),
    ],
    asked: 'Tom is a baker.',
  },
  {
    life: 'the draft before tells its own again once she goes back to it, whoever had read it',
    evenings: [
      CREW,
      pasted('…', { model: 'of her own' }),
      pasted(CREW.replace('smith', 'baker'), { model: 'of her own' }),
      pasted(CREW, { model: 'of her own' }),
    ],
    asked: 'Tom is a smith.',
    bible: 'Tom is a smith.',
  },
]);
