import { useState } from 'react';
import type { FailureTexts } from '../../core/failure';
import { useAction } from '../../widgets/notices/useAction';
import { useSession } from '../../widgets/session/SessionProvider';
import { administrationOf } from './administration';

export type DevActivation = ReturnType<typeof useDevActivation>;

/** Asks the server for the developer role. Call it above the dialog, so that a refused code survives closing. */
export function useDevActivation(failure: FailureTexts) {
  const administration = administrationOf(useSession());
  const [code, setCode] = useState('');
  const { error, attempt, clearError } = useAction('inline');

  const reset = () => {
    setCode('');
    clearError();
  };
  /** Resolves to whether the code was accepted. */
  const activateDeveloper = async () => {
    const isAccepted = await attempt(() => administration.activateDev(code), failure);
    if (isAccepted) reset();
    return isAccepted;
  };
  return { code, setCode, error, reset, activateDeveloper };
}
