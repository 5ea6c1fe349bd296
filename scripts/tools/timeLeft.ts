/** Such as "2m 5s", from the mean time of the items that are done; the times are in milliseconds. */
export function estimateTimeLeft(elapsed: number, done: number, total: number): string {
  const seconds = Math.round(((elapsed / done) * Math.max(0, total - done)) / 1000);
  return `${Math.floor(seconds / 60)}m ${seconds % 60}s`;
}
