import { WifiOff } from 'lucide-react';
import { isRunning } from '../../core/runningWork';
import { Button } from './Button';
import { Notice } from './Notice';

/** Stands for a screen whose code could not be fetched. */
export function NotLoaded() {
  return (
    <Notice
      icon={WifiOff}
      title="QEL не загрузился"
      action={<Button onClick={() => location.reload()}>Повторить</Button>}
    >
      Проверьте подключение к интернету.
      {isRunning('unsent') && ' Повтор перезагрузит страницу, и неотправленное пропадёт.'}
    </Notice>
  );
}
