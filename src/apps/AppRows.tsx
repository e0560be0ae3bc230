import { Icon } from '../widgets/kit/Icon';
import css from './AppRows.module.css';
import { MINI_APP_IDS, MINI_APPS, type MiniAppId } from './miniApps';

interface AppRowsProps {
  compact?: boolean;
  current?: MiniAppId | null;
  onOpen: (app: MiniAppId) => void;
}

/** The mini-apps as a list: the hub of a phone, and the sidebar's section on a desktop. */
export function AppRows({ compact, current, onOpen }: AppRowsProps) {
  return MINI_APP_IDS.map((id) => (
    <button
      key={id}
      type="button"
      className={compact ? css.card : css.row}
      data-qel-app-card={id}
      aria-current={id === current || undefined}
      onClick={() => onOpen(id)}
    >
      <span className={css.icon}>
        <Icon of={MINI_APPS[id].icon} size={compact ? 24 : 20} />
      </span>
      <b>{MINI_APPS[id].title}</b>
      <small>{MINI_APPS[id].about[compact ? 'compact' : 'wide']}</small>
    </button>
  ));
}
