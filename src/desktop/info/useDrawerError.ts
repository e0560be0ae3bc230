import { useState } from 'react';
import { showNotice } from '../../widgets/notices/notices';
import { type Action, useAction } from '../../widgets/notices/useAction';

/** The drawer's one error: it stays in the banner until it is dismissed or the next operation starts. */
export interface DrawerError {
  text: string;
  report(text: string): void;
  clear(): void;
}

export function useDrawerError(): DrawerError {
  const [text, setText] = useState('');
  const report = (failure: string) => {
    setText(failure);
    showNotice(failure, 'error');
  };
  return { text, report, clear: () => setText('') };
}

/** `useAction` for a control of the drawer. */
export function useDrawerAction(error: DrawerError): Pick<Action, 'busy' | 'attempt'> {
  const { busy, attempt } = useAction(error.report);
  return {
    busy,
    attempt: (...request) => {
      error.clear();
      return attempt(...request);
    },
  };
}
