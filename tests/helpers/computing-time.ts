/** Milliseconds of computing, which other programs on a busy machine do not lengthen as they do waiting. */
export function computingTime(run: () => void): number {
  const start = process.cpuUsage();
  run();
  const { user, system } = process.cpuUsage(start);
  return (user + system) / 1000;
}
