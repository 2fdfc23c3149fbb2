import { vi } from 'vitest';
import { getRawDatabase } from '../../../../../src/main/db/database';
import { merge, remove, undoMerge } from './acts';
import { type Act, evening, leadLives } from './kit';

/** Her computer takes this evening for one in 2040. On the next one its clock is right again. */
const in2040 =
  (act: string | Act): Act =>
  async (series) => {
    vi.setSystemTime('2040-01-01');
    try {
      await (typeof act === 'string' ? evening(act) : act)(series);
    } finally {
      vi.useRealTimers();
    }
    // Here SQLite has asked the system itself.
    for (const table of ['documents', 'identity_merges'])
      getRawDatabase().exec(
        `UPDATE ${table} SET created_at = '2040-01-01 00:00:00' WHERE rowid = (SELECT max(rowid) FROM ${table})`,
      );
  };

leadLives([
  {
    life: 'whoever lives again in the last draft is alive, though her clock was ahead when she handed in the first',
    evenings: [in2040('Storm: Wren is alive. / Mill'), 'Storm: Wren is dead. / Mill', 'Storm: Wren is alive. / Mill'],
    asked: 'Wren is alive.',
    bible: 'Wren is alive.',
  },
  {
    life: 'nor does a new look, which waits, give way to that of a draft from then',
    evenings: [
      "Storm: Wren's build: tall. / Mill / Ford",
      in2040("Storm: Wren's build: tall. Now, Wren's build: broad. / Mill / Ford"),
      evening("Storm: Wren's build: tall. Now, Wren's build: broad. / Mill: Wren's build: lean. / Ford", {
        answer: 'later',
      }),
      evening("Storm: Wren's build: tall. Now, Wren's build: broad. / Mill: Wren's build: lean. / Ford: It rained.", {
        answer: 'later',
      }),
    ],
    asked: "Wren's build: lean.",
  },
  {
    life: 'nor is anybody lost whom she deleted then, and whom another book tells of',
    evenings: [
      'Storm: Wren is a nurse. / Mill / Ford',
      in2040(remove('Wren')),
      'Inn: Again, Wren is a nurse. / Quay / Well',
    ],
    bible: 'Wren is a nurse.',
  },
  {
    life: 'nor what a draft has told since she merged two then, once she undoes that',
    evenings: [
      'Storm: Ada is ill. / Mill: Eve is a nurse. / Ford',
      in2040(merge('Eve', 'Ada')),
      'Storm: Ada is ill. / Mill: Ada is a nurse. / Ford',
      undoMerge,
    ],
    bible: 'Ada is a nurse. Eve is a nurse.',
  },
]);
