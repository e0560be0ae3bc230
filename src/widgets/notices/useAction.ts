import { useEffect, useRef, useState } from 'react';
import { describeError, type FailureTexts, isAbortError } from '../../core/failure';
import { showFailure } from './notices';

export interface Action {
  busy: boolean;
  /** Whether the attempt about this runs. */
  isBusyWith(subject: string): boolean;
  /** Why the last attempt failed, for an `ErrorLine`. Always empty when failures go into a notice. */
  error: string;
  /**
   * Runs the work, and answers whether it succeeded and the control is still there: only then may the caller close a
   * sheet, clear a field or move on. What holds in any case belongs into the work. It never throws. While one attempt
   * runs, another about the same subject does nothing. For a list, the subject is the id of the row.
   * `fallback` is shown for an error that has no sentence of its own.
   */
  attempt(work: () => Promise<unknown>, fallback: FailureTexts, subject?: string): Promise<boolean>;
  clearError(): void;
}

/** What a control needs around the operation it starts. */
export function useAction(showsFailure: 'inline' | 'notice' | ((text: string) => void) = 'notice'): Action {
  const [busyWith, setBusyWith] = useState<readonly string[]>([]);
  const [error, setError] = useState('');
  // A second press can come before the render that disables the control.
  const running = useRef<readonly string[]>([]);
  const isMounted = useRef(false);
  useEffect(() => {
    isMounted.current = true;
    return () => {
      isMounted.current = false;
    };
  }, []);

  const setRunning = (subjects: readonly string[]) => {
    running.current = subjects;
    setBusyWith(subjects);
  };

  const attempt: Action['attempt'] = async (work, fallback, subject = '') => {
    if (running.current.includes(subject)) return false;
    setRunning([...running.current, subject]);
    setError('');
    try {
      await work();
      return isMounted.current;
    } catch (failure) {
      const show = typeof showsFailure === 'function' ? showsFailure : setError;
      // A control that was closed meanwhile has no place for the failure.
      if (showsFailure === 'notice' || !isMounted.current) showFailure(failure, fallback);
      else if (!isAbortError(failure)) show(describeError(failure, fallback));
      return false;
    } finally {
      setRunning(running.current.filter((other) => other !== subject));
    }
  };

  return {
    busy: busyWith.length > 0,
    isBusyWith: (subject) => busyWith.includes(subject),
    error,
    attempt,
    clearError: () => setError(''),
  };
}
