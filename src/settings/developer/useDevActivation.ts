import { useState } from 'react';
import type { FailureTexts } from '../../core/failure';
import type { Layout } from '../../core/layoutChoice';
import { useAction } from '../../widgets/notices/useAction';
import { useForLayout, useSession } from '../../widgets/session/SessionProvider';
import { administrationOf } from './administration';

const FAILURES: Record<Layout, FailureTexts> = {
  compact: 'Неверный код',
  wide: { refused: 'Неверный код Разработчика', unreachable: 'Ошибка сервера' },
};

export type DevActivation = ReturnType<typeof useDevActivation>;

/** Asks the server for the developer role. Call it above the sheet, so that a refused code survives closing. */
export function useDevActivation() {
  const administration = administrationOf(useSession());
  const failure = useForLayout(FAILURES);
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
