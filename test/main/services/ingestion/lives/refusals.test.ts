import { evening, leadLives } from './kit';

/** What she has refused stays refused, and keeps back nothing else. */

/** More than a card can name beside what it shows. */
const about = (n: number): string =>
  ['build', 'height', 'greatest fear', 'greatest desire', 'backstory', 'occupation', 'hair color', 'eye color']
    .map((field) => `Gorm's ${field}: ${field} ${n}.`)
    .join(' ');

leadLives([
  {
    life: 'other news of a list is asked about after a long card was refused',
    evenings: [
      'Storm: Gorm is a smith. / Mill',
      evening(`… / Ford: ${about(1)} Gorm's speech patterns: swears. / Quay: ${about(2)} / Inn`, { answer: 'no' }),
      "… / Moor: Gorm's speech patterns: whispers. Gorm's age: 40. / End",
    ],
    asked: "Gorm's speech patterns: swears and whispers. Gorm's age: 40.",
  },
  {
    life: 'whoever learns of a secret after all is asked about, though an earlier guess was refused',
    evenings: [
      "Storm: The will's known by: Ada. / Ford / Mill",
      evening("Storm: The will's known by: Ada. / Ford: The will's known by: Zed. / Mill", { answer: 'no' }),
      "… / Inn: Now, the will's known by: Zed. The will is out.",
    ],
    bible: "The will is out. The will's known by: Ada and Zed.",
  },
]);
