import { useState } from 'react';
import { showNotice } from '../../widgets/notices/notices';
import { useAction } from '../../widgets/notices/useAction';
import { useSession } from '../../widgets/session/SessionProvider';

/** The form for the server's address. Typing stores nothing; saving does, if a server answers there. */
export function useServerAddress() {
  const session = useSession();
  const [address, setAddress] = useState(session.environment.server.getServerUrl);
  const { busy, error, attempt } = useAction('inline');

  /** Resolves to whether the address was accepted. */
  const saveServerAddress = () =>
    attempt(async () => {
      const outcome = await session.changeServer(address);
      // After a sign-out the sign-in screen shows its own notice.
      if (outcome === 'reconnecting') showNotice('Адрес сервера обновлён, переподключение…', 'success');
      if (outcome === 'unchanged') showNotice('Адрес сервера сохранён', 'success');
    }, 'Не удалось сохранить адрес сервера');

  return { address, setAddress, busy, error, saveServerAddress };
}
