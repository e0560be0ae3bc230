import { useSessionState } from '../../../widgets/session/SessionProvider';
import css from './ReconnectingBanner.module.css';

/** Shown while the connection is down, which explains why a sent message doesn't appear yet. */
export function ReconnectingBanner() {
  const isConnected = useSessionState(({ connected }) => connected);
  if (isConnected) return null;

  return (
    <div role="status" className={css.warning}>
      Переподключение к серверу…
    </div>
  );
}
