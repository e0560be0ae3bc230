import { useCallback, useEffect, useState } from 'react';
import { failureText, Unreachable } from '../../../core/failure';
import { createLatest } from '../../../core/tools/latest';

export interface PanelMessage {
  kind: 'ok' | 'error';
  text: string;
  /** The failure of a load, which the next successful load takes away. */
  isLoadFailure?: boolean;
}

const failureMessage = (error: unknown): PanelMessage => ({
  kind: 'error',
  text: failureText(error, 'Что-то пошло не так. Попробуйте ещё раз.'),
});

/**
 * What every panel for a service of the server does: it loads a status, runs one action at a time and shows one
 * message. Both arguments must keep their identity, or the status is loaded again.
 *
 * Without a status the form holds only starting values: saving them would overwrite the server's settings.
 */
export function useServicePanel<Status, Action extends string>(
  loadStatus: () => Promise<Status>,
  fillForm: (status: Status) => void,
) {
  const [status, setStatus] = useState<Status | null>(null);
  const [loading, setLoading] = useState(true);
  const [action, setAction] = useState<Action | null>(null);
  const [message, setMessage] = useState<PanelMessage | null>(null);
  /** A load that another one or a save has overtaken would bring old settings back. */
  const [loads] = useState(createLatest);

  const reload = useCallback(
    async (load = loadStatus): Promise<void> => {
      const { isLatest } = loads.begin();
      try {
        const loaded = await load();
        if (!isLatest()) return;
        setStatus(loaded);
        fillForm(loaded);
        setMessage((shown) => (shown?.isLoadFailure ? null : shown));
      } catch (error) {
        if (!isLatest()) return;
        setMessage({ ...failureMessage(error), isLoadFailure: true });
      }
      setLoading(false);
    },
    [loadStatus, fillForm, loads],
  );
  useEffect(() => void reload(), [reload]);

  function takeSavedStatus(saved: Status): void {
    loads.cancel();
    setStatus(saved);
  }

  /** The work answers with the text of its success. */
  async function run(next: Action, work: () => Promise<string>): Promise<'done' | 'refused' | 'unreachable'> {
    setAction(next);
    setMessage(null);
    try {
      setMessage({ kind: 'ok', text: await work() });
      return 'done';
    } catch (error) {
      setMessage(failureMessage(error));
      return error instanceof Unreachable ? 'unreachable' : 'refused';
    } finally {
      setAction(null);
    }
  }

  const isBusy = action !== null;
  const canSave = status !== null && !isBusy;
  return { status, loading, action, isBusy, canSave, message, setMessage, reload, takeSavedStatus, run };
}
