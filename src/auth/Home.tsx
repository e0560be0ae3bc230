/*
 * Shows the signed-in user's avatar and names, with a button that ends the session through
 * `logout`. The user is read from the session state, and nothing is drawn while there is none.
 */
import { LogOut } from 'lucide-react';
import { Avatar } from '../widgets/avatar/Avatar';
import { Button } from '../widgets/kit/Button';
import { useSession, useSessionState } from '../widgets/session/SessionProvider';
import css from './Home.module.css';

/** Who is signed in, and the way out. */
export default function Home() {
  // `logout` is handed on below as a bare function, so it has to work without `this`.
  const session = useSession();
  const user = useSessionState((state) => state.user);
  // Stands after both hooks, so their order is the same with and without a user.
  if (!user) return null;

  return (
    <main className={css.home}>
      <div className="qel-chat-pattern-layer" />
      <section className={css.person}>
        <Avatar url={user.avatarUrl} name={user.displayName} frameId={user.profileStyle.frameId} size={112} glow />
        <h1>{user.displayName}</h1>
        <p>@{user.username}</p>
        <Button icon={LogOut} onClick={session.logout}>
          Выйти из аккаунта
        </Button>
      </section>
    </main>
  );
}
