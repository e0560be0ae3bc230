/**
 * The longest time in ms for which the page's thread was busy during the work; 0 if nothing took 50 ms. A late timer
 * would also tell how busy the machine is.
 */
export async function longestTask(work: () => Promise<unknown>): Promise<number> {
  // What came before must not count as the same task.
  await new Promise((resolve) => setTimeout(resolve));
  const start = performance.now();
  let longest = 0;
  const note = (tasks: PerformanceEntryList) => {
    for (const { startTime, duration } of tasks) if (startTime >= start - 1) longest = Math.max(longest, duration);
  };
  const observer = new PerformanceObserver((tasks) => note(tasks.getEntries()));
  observer.observe({ type: 'longtask' });
  await work();
  // A task is reported after its end.
  for (let frame = 0; frame < 2; frame += 1) await new Promise(requestAnimationFrame);
  note(observer.takeRecords());
  observer.disconnect();
  return longest;
}
