import { WifiOff } from 'lucide-react';
import { isRunning, reloadPage } from '../../core/runningWork';
import { Button } from './Button';
import { Notice } from './Notice';

interface NotLoadedProps {
  /** Tries again within the page. Without it the page is reloaded. */
  onRetry?: () => void;
}

/** Stands for a screen whose code could not be fetched. */
export function NotLoaded({ onRetry }: NotLoadedProps) {
  return (
    <Notice
      icon={WifiOff}
      title="QEL не загрузился"
      action={<Button onClick={onRetry ?? reloadPage}>Повторить</Button>}
    >
      Проверьте подключение к интернету.
      {!onRetry && isRunning('unsent') && ' Повтор перезагрузит страницу, и неотправленное пропадёт.'}
    </Notice>
  );
}
