import { useStore } from 'zustand';
import { ConfirmDialog } from '../widgets/kit/ConfirmDialog';
import { useAction } from '../widgets/notices/useAction';
import { useEscapeHandler } from '../widgets/overlays/useEscapeHandler';
import { type ConfirmRequest, useFrame } from './frame';

/** Asks the frame's current question, if there is one. */
export function Confirmation() {
  const request = useStore(useFrame().confirmation);
  return request && <Question key={request.title} request={request} />;
}

function Question({ request }: { request: ConfirmRequest }) {
  const { confirmation } = useFrame();
  const { busy, attempt } = useAction();
  // The busy dialog ignores Escape, which must not close what lies beneath it instead.
  useEscapeHandler(busy, () => undefined);

  const close = () => confirmation.setState((current) => (current === request ? null : current), true);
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
