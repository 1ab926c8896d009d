/** Milliseconds of computing, which other tests and programs do not lengthen as they do waiting. */
export function computingTime(run: () => void): number {
  const spent = computingClock();
  run();
  return spent();
}

/** The same for work that waits in between: what has been spent since. */
export function computingClock(): () => number {
  const start = process.threadCpuUsage();
  return () => {
    const { user, system } = process.threadCpuUsage(start);
    return (user + system) / 1000;
  };
}
