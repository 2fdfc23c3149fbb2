import { consolidate, correct } from './acts';
import { evening, leadLives, promote } from './kit';

/** Who knows a secret, who is in a scene, how somebody speaks: what stays in a list once the words that told it are gone. */

const later = (outline: string) => evening(outline, { answer: 'later' });

leadLives([
  {
    life: 'a chapter that comes back alone takes nobody out of a secret whom the others let in on it',
    evenings: [
      "Storm: The will's known by: Ada. / Mill: The will's known by: Tom. The old will's known by: Ada. / Ford",
      evening("Storm: The will's known by: Ivo.", { from: 1 }),
    ],
    bible: "The will's known by: Tom and Ivo.",
  },
  {
    life: 'and takes out of a list what only it had told',
    evenings: [
      "Storm: Wren's speech patterns: hums. / Mill: Wren's speech patterns: swears. / Ford",
      evening("Mill: Wren's speech patterns: lisps.", { from: 2 }),
    ],
    bible: "Wren's speech patterns: hums and lisps.",
  },
  {
    life: 'whom a draft leaves out of a secret stays in on it where another book says so',
    evenings: [
      "Storm: The will's known by: Ada and Tom. / Mill / Ford",
      "Inn: The will's known by: Tom. The will is safe. / Quay / Well",
      "Storm: The will's known by: Ada. / Mill / Ford",
    ],
    bible: "The will's known by: Ada and Tom.",
  },
  {
    life: 'but not where only another world does, nor at the ball of another book',
    evenings: [
      "Storm: The will's known by: Ada and Tom. The ball's participants: Ada and Tom. / Mill / Ford",
      "Inn: The ball's participants: Tom and Zed. / Quay / Well",
      evening("Hill: The will's known by: Tom. / Moor / Gate", { hand: 'variant', called: 'tale' }),
      "Storm: The will's known by: Ada. The ball's participants: Ada. / Mill / Ford",
    ],
    bible: "The will's known by: Ada. The ball's participants: Ada.",
  },
  {
    life: 'how somebody spoke in a chapter that was cut is gone, though Consolidate had made one card of that and more',
    evenings: [
      later("Inn: Tom's speech patterns: swears. Tom Hill is ill. / Quay / Well"),
      consolidate('Tom'),
      promote,
      later("Storm: Wren's speech patterns: hums. / Mill: Wren Lane's speech patterns: swears. / Ford"),
      consolidate('Wren'),
      promote,
      "Storm: Wren's speech patterns: hums. / Mill: It rained. / Ford: Wren's speech patterns: lisps.",
    ],
    bible: "Wren's speech patterns: hums and lisps. Tom's speech patterns: swears.",
  },
  {
    life: 'whom she has typed into the card stays, though no draft has ever told of it',
    evenings: [
      later("Storm: The will's known by: Ada. / Mill / Ford"),
      correct('The will', { knownBy: ['Ada', 'Zed'] }),
      promote,
      "Storm: The will's known by: Ada. / Mill: It rained. / Ford: The will's known by: Ivo.",
    ],
    bible: "The will's known by: Ada and Zed and Ivo.",
  },
]);
