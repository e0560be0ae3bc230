import { useEffect, useRef, useState } from 'react';
import { describeError, type FailureTexts, isAbortError } from '../../core/failure';
import { showFailure } from './notices';

export interface Action {
  busy: boolean;
  /** Why the last attempt failed, for an `ErrorLine`. Always empty when failures go into a notice. */
  error: string;
  /**
   * Runs the work, and answers whether it succeeded and the control is still there: only then may the caller close a
   * sheet, clear a field or move on. What holds in any case belongs into the work. It never throws. While one attempt
   * runs, another does nothing.
   * `fallback` is shown for an error that has no sentence of its own.
   */
  attempt(work: () => Promise<unknown>, fallback: FailureTexts): Promise<boolean>;
  clearError(): void;
}

/** What a control needs around the operation it starts. */
export function useAction(showsFailure: 'inline' | 'notice' | ((text: string) => void) = 'notice'): Action {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');
  // A second press can come before the render that disables the control.
  const isRunning = useRef(false);
  const isMounted = useRef(false);
  useEffect(() => {
    isMounted.current = true;
    return () => {
      isMounted.current = false;
    };
  }, []);

  const attempt: Action['attempt'] = async (work, fallback) => {
    if (isRunning.current) return false;
    isRunning.current = true;
    setBusy(true);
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
      isRunning.current = false;
      setBusy(false);
    }
  };

  return { busy, error, attempt, clearError: () => setError('') };
}
