/*
 * Draws one button for each mini-app and reports a click through `onOpen`; which app is open is
 * for the parent to decide. The player's state and the watch party's state feed the lines and
 * badges, so these follow playback and invitations without any props.
 */
import { excerpt } from '../core/tools/excerpt';
import { useSharedStandalonePlayerState } from '../media/engine/sharedPlayerState';
import { usePartyStatus } from '../media/party/usePartyStatus';
import { Count } from '../widgets/kit/Count';
import { Icon } from '../widgets/kit/Icon';
import { Tag } from '../widgets/kit/Tag';
import css from './AppRows.module.css';
import { MINI_APP_IDS, MINI_APPS, type MiniAppId } from './miniApps';

interface AppRowsProps {
  compact?: boolean;
  /**
   * Null and undefined both mean that no row is marked: `aria-current` is then left out.
   */
  current?: MiniAppId | null;
  onOpen: (app: MiniAppId) => void;
}

/** The mini-apps as a list: the hub of a phone, and the sidebar's section on a desktop. */
export function AppRows({ compact, current, onOpen }: AppRowsProps) {
  const { currentTrack } = useSharedStandalonePlayerState();
  const party = usePartyStatus(({ summary }) => summary);
  const invitations = usePartyStatus(({ invites }) => invites.length);
  // A missing or empty value gives way to the app's description. The wide layout shows the
  // description in any case.
  const running: Partial<Record<MiniAppId, string | null>> = {
    watch_party: party && `Активно: ${party.name}`,
    player: currentTrack && `Сейчас: ${excerpt(currentTrack.title)}`,
  };
  const isInvited = (id: MiniAppId) => id === 'watch_party' && invitations > 0;
  // One element for two places: on the icon when compact, after the title when wide. A compact
  // card also spells the number out in a tag.
  const badge = <Count size="small" value={invitations} />;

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
        {compact && isInvited(id) && <span className={css.badge}>{badge}</span>}
      </span>
      <b>
        {MINI_APPS[id].title}
        {isInvited(id) && (compact ? <Tag>Приглашения: {invitations}</Tag> : badge)}
      </b>
      <small>{(compact && running[id]) || MINI_APPS[id].about[compact ? 'compact' : 'wide']}</small>
    </button>
  ));
}
