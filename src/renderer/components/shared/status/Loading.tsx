/** Seen only when an answer takes its time: a word that comes and goes at once reads as a flicker. */
export const Loading = () => (
  <p role="status" className="p-8 text-center text-muted transition-opacity delay-300 starting:opacity-0">
    Loading…
  </p>
);
