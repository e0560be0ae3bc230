import { type ReactNode, useState } from 'react';
import { useUnsentWork } from '../overlays/useUnsentWork';
import { ConfirmDialog } from './ConfirmDialog';

interface DiscardQuestion {
  /** Leaves at once if there is nothing to lose, or else after the answer. Every way out of the editor goes through it. */
  leaveBy(leave: () => void): void;
  isAsking: boolean;
  /** To be rendered beside the editor. */
  question: ReactNode;
}

/** Asks before an editor closes with somebody's work in it. */
export function useDiscardQuestion(hasWork: boolean): DiscardQuestion {
  const [asked, setAsked] = useState<{ leave: () => void } | null>(null);
  useUnsentWork(hasWork);
  const keepEditing = () => setAsked(null);
  const discard = () => {
    keepEditing();
    asked?.leave();
  };

  return {
    leaveBy: (leave) => (hasWork ? setAsked({ leave }) : leave()),
    isAsking: asked !== null,
    question: (
      <ConfirmDialog
        open={asked !== null}
        danger
        title="Отменить изменения?"
        description="Несохранённые изменения будут потеряны."
        confirmLabel="Сбросить"
        cancelLabel="Продолжить"
        onConfirm={discard}
        onCancel={keepEditing}
      />
    ),
  };
}
