import { type ReactNode, useState } from 'react';
import { ServerRefusal } from '../core/failure';
import type { Environment } from '../core/session/environment';
import type { Session } from '../core/session/session';
import { showStates } from '../widgets/gallery/states';
import { SessionProvider } from '../widgets/session/SessionProvider';
import { standInSession } from '../widgets/testing/standInSession';
import { AuthScreen } from './AuthScreen';
import { LoginView } from './LoginView';

/**
 * `after` drops its callback, so the endless attempt keeps its busy button instead of running out
 * of patience.
 */
const environment = {
  clock: { now: () => Date.now(), after: () => () => undefined },
  server: { getServerUrl: () => 'https://qel.example' },
} as unknown as Environment;

function Signing({ auth, notice, children }: { auth: Session['auth']; notice?: string; children: ReactNode }) {
  // Made once per mount: a new session on each draw would part the screen from the store its form
  // was built on.
  const [session] = useState(() => {
    const standIn = standInSession(
      { authNotice: notice ?? null },
      {
        auth,
        environment,
        // Accepts an address without using it, so the form puts the fixed one back into the field.
        changeServer: async () => 'unchanged',
        // Runs only when the form calls it, by which time `standIn` is assigned.
        clearAuthNotice: () => standIn.store.setState({ authNotice: null }),
      },
    );
    return standIn;
  });
  return (
    <SessionProvider session={session}>
      <div style={{ height: '100vh', margin: '0 -16px' }}>{children}</div>
    </SessionProvider>
  );
}

/**
 * Rejects anew on each call, so no rejection lies unhandled before someone submits.
 */
const refuse = () => Promise.reject(new ServerRefusal('Неверный логин или пароль', 401));
const never = () => new Promise<void>(() => undefined);
const changed = 'Пароль аккаунта был изменён. Войдите с новым паролем.';

export default showStates('Вход', {
  'Телефон: отказ': () => (
    <Signing auth={refuse}>
      <AuthScreen />
    </Signing>
  ),
  'Телефон: ждёт; сессию закончили': () => (
    <Signing auth={never} notice={changed}>
      <AuthScreen />
    </Signing>
  ),
  'Компьютер: отказ': () => (
    <Signing auth={refuse}>
      <LoginView />
    </Signing>
  ),
});
