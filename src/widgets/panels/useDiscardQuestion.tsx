import { type ReactNode, useEffect, useState } from 'react';
import { getDesktopBridge } from '../../core/native/desktopBridge';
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
  useBrowserQuestion(hasWork);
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

/** Where the browser's own back button or a closed tab ends the whole page, only the browser can ask. */
function useBrowserQuestion(hasWork: boolean): void {
  useEffect(() => {
    // The desktop shell would ask nothing, and keep its window open.
    if (!hasWork || getDesktopBridge()) return undefined;
    const ask = (event: BeforeUnloadEvent) => event.preventDefault();
    window.addEventListener('beforeunload', ask);
    return () => window.removeEventListener('beforeunload', ask);
  }, [hasWork]);
}
