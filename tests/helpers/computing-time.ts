/** Milliseconds of computing, which other programs on a busy machine do not lengthen as they do waiting. */
export function computingTime(run: () => void): number {
  const spent = computingClock();
  run();
  return spent();
}

/** The same for work that waits in between: what has been spent since. */
export function computingClock(): () => number {
  const start = process.cpuUsage();
  return () => {
    const { user, system } = process.cpuUsage(start);
    return (user + system) / 1000;
  };
}
