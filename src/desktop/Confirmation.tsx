import { useStore } from 'zustand';
import { useAction } from '../widgets/notices/useAction';
import { ConfirmDialog } from '../widgets/panels/ConfirmDialog';
import { type ConfirmRequest, useFrame } from './frame';

/** Asks the frame's current question, if there is one. */
export function Confirmation() {
  const request = useStore(useFrame().confirmation);
  return request && <Question key={request.title} request={request} />;
}

function Question({ request }: { request: ConfirmRequest }) {
  const { confirmation } = useFrame();
  const { busy, attempt } = useAction();

  // By its action: the same question may have been reworded meanwhile.
  const close = () => confirmation.setState((now) => (now?.onConfirm === request.onConfirm ? null : now), true);
  const runAndClose = async () => {
    try {
      await request.onConfirm();
    } finally {
      close();
    }
  };
  const confirm = () => void attempt(runAndClose, 'Не удалось выполнить действие');

  return <ConfirmDialog {...request} open danger busy={busy} onConfirm={confirm} onCancel={close} />;
}
