/*
 * Tells the user about a lost connection and messages still waiting to be sent, both read from the
 * session. `ReconnectingBanner` shows for either one, `UnsentBanner` only when something is
 * waiting.
 */
import { type NounForms, pluralForm } from '../../../widgets/format/plural';
import { useSessionState } from '../../../widgets/session/SessionProvider';
import css from './ReconnectingBanner.module.css';

/**
 * Forms for 1, 2 and 5 messages; the verb changes with the noun.
 */
const UNSENT: NounForms = ['сообщение отправится само', 'сообщения отправятся сами', 'сообщений отправятся сами'];

/** Explains why a sent message doesn't appear yet. */
export function ReconnectingBanner() {
  const isConnected = useSessionState(({ connected }) => connected);
  const unsentCount = useSessionState((state) => state.unsentCount);
  if (isConnected && unsentCount === 0) return null;

  return (
    <div role="status" className={css.warning}>
      {describe(isConnected, unsentCount)}
    </div>
  );
}

/** For where no chat is in sight. */
export function UnsentBanner() {
  const hasUnsent = useSessionState(({ unsentCount }) => unsentCount > 0);
  return hasUnsent && <ReconnectingBanner />;
}

/**
 * Connected with nothing unsent never gets here. Offline with 5 unsent gives "Нет связи. 5
 * сообщений отправятся сами".
 */
function describe(isConnected: boolean, unsentCount: number): string {
  if (isConnected) return `Отправка… Осталось сообщений: ${unsentCount}`;
  if (unsentCount === 0) return 'Переподключение к серверу…';
  return `Нет связи. ${unsentCount}\u00a0${pluralForm(unsentCount, UNSENT)}`;
}
