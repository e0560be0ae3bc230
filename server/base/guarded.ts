import { isDiskFull } from './refusal';

/** For listeners and timers: an error that escapes from one of them would end the process. */
export function runGuarded(label: string, work: () => void): void {
  try {
    work();
  } catch (error) {
    // A full disk is no fault of the code, and may last for days.
    console.error(`${label}:`, isDiskFull(error) ? 'the disk is full' : error);
  }
}
