import { isDefiniteRefusal } from '../failure';

interface Creation<Trace, Made> {
  /** The same whenever the same thing is asked for, by the same person. */
  wanted: string;
  /** By this, `find` recognises what the attempt has made. */
  trace: Trace;
  make(): Promise<Made>;
  find(traces: readonly Trace[]): Promise<Made | undefined>;
}

export type Idempotent<Trace> = <Made>(creation: Creation<Trace, Made>) => Promise<Made>;

/**
 * The answer to a request may be lost after the server has done its part. Whoever asks for the same thing again then
 * gets what is there already, not a second one.
 */
export function createIdempotent<Trace>(): Idempotent<Trace> {
  /** Attempts without an answer, by what was wanted. */
  const unanswered = new Map<string, Trace[]>();

  return async ({ wanted, trace, make, find }) => {
    const earlier = unanswered.get(wanted) ?? [];
    const found = earlier.length > 0 ? await find(earlier) : undefined;
    if (found === undefined) unanswered.set(wanted, [...earlier, trace]);
    try {
      const made = found ?? (await make());
      unanswered.delete(wanted);
      return made;
    } catch (error) {
      if (isDefiniteRefusal(error)) unanswered.set(wanted, earlier);
      throw error;
    }
  };
}
