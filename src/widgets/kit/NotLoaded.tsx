import { WifiOff } from 'lucide-react';
import { isRunning } from '../../core/runningWork';
import { layoutLocks } from '../overlays/useLayoutLock';
import { Button } from './Button';
import { Notice } from './Notice';

/** Stands for a screen whose code could not be fetched. */
export function NotLoaded() {
  const reloadLosesWork = isRunning('unsent') || layoutLocks.getState() > 0;

  return (
    <Notice
      icon={WifiOff}
      title="QEL не загрузился"
      action={<Button onClick={() => location.reload()}>Повторить</Button>}
    >
      Проверьте подключение к интернету.
      {reloadLosesWork && ' Повтор перезагрузит страницу, и неотправленное пропадёт.'}
    </Notice>
  );
}
