/** For listeners and timers: an error that escapes from one of them would end the process. */
export function runGuarded(label: string, work: () => void): void {
  try {
    work();
  } catch (error) {
    console.error(`${label}:`, error);
  }
}
