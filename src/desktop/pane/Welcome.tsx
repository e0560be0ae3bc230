/*
 * Renders a fixed screen that asks the user to choose a chat or search for a person, drawn over
 * the default chat background settings. It takes no props and reads no state.
 */
import { ChatBackgroundLayer } from '../../settings/chatBackground/ChatBackgroundLayer';
import { DEFAULT_CHAT_BG_SETTINGS } from '../../settings/chatBackground/options';
import { Logo } from '../../widgets/kit/Logo';
import css from './Welcome.module.css';

export function Welcome() {
  return (
    <div className={css.place}>
      <ChatBackgroundLayer chatBgUrl="" settings={DEFAULT_CHAT_BG_SETTINGS} />
      <div className={css.welcome}>
        <Logo />
        <h2>Выберите чат или начните новый диалог</h2>
        <p>
          Используйте поле поиска слева, чтобы найти друга по <b>@username</b> или выберите группу.
        </p>
      </div>
    </div>
  );
}
