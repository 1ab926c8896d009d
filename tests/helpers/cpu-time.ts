/**
 * Returns the CPU time in milliseconds. Unlike elapsed time, it does not depend on other tests and programs.
 */
export function measureCpuTime(run: () => void): number {
  const stopTimer = startCpuTimer();
  run();
  return stopTimer();
}

/** Measures work that waits in between. The returned function returns the CPU time since the start. */
export function startCpuTimer(): () => number {
  const start = process.threadCpuUsage();
  return () => {
    const { user, system } = process.threadCpuUsage(start);
    return (user + system) / 1000;
  };
}
