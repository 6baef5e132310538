/**
 * Counts what was stored on the server. A list that comes back into view compares the count with the one of its
 * last load: it reloads once after any save above it, whoever saved and however many screens stood between.
 */
let count = 0;

export const changes = {
  note(): void {
    count++;
  },
  count: (): number => count,
};
