/*
 * Draws the main navigation and the counters on its tabs. The numbers come from the session, the
 * party status and the updater, and a press goes to the frame as an openTab action. The
 * highlighted tab comes from useActiveTab, which TabScreen uses too, so the bar and the screen
 * above it agree.
 */
import { CodeXml, LayoutGrid, type LucideIcon, MessageCircle, Phone, UserRound, Users } from 'lucide-react';
import { callersIn } from '../../protocol/calls';
import { haptic } from '../core/native/haptic';
import { usePartyStatus } from '../media/party/usePartyStatus';
import { useHasAppUpdate } from '../settings/updates/screens/useUpdater';
import { type NounForms, pluralForm } from '../widgets/format/plural';
import { Count } from '../widgets/kit/Count';
import { Icon } from '../widgets/kit/Icon';
import { useSessionState } from '../widgets/session/SessionProvider';
import { useFrame } from './frame';
import type { Tab } from './navigation';
import css from './TabBar.module.css';
import { useActiveTab } from './TabScreen';

/**
 * The order here is the order on the screen. The dev entry is filtered out in TabBar for people
 * without the role.
 */
const TABS: { id: Tab; label: string; icon: LucideIcon }[] = [
  { id: 'chats', label: 'Чаты', icon: MessageCircle },
  { id: 'friends', label: 'Друзья', icon: Users },
  { id: 'calls', label: 'Звонки', icon: Phone },
  { id: 'apps', label: 'Приложения', icon: LayoutGrid },
  { id: 'dev', label: 'DEV', icon: CodeXml },
  { id: 'profile', label: 'Профиль', icon: UserRound },
];

/**
 * Russian needs three forms, as for 1, 2 and 5: 1 новая заявка, 2 новые заявки, 5 новых заявок.
 * The lists below keep the same order.
 */
const REQUESTS: NounForms = ['новая заявка', 'новые заявки', 'новых заявок'];
const CALLS: NounForms = ['идущий звонок', 'идущих звонка', 'идущих звонков'];
const INVITATIONS: NounForms = ['приглашение', 'приглашения', 'приглашений'];
const UPDATES: NounForms = ['обновление', 'обновления', 'обновлений'];

export function TabBar() {
  const { go } = useFrame();
  const activeTab = useActiveTab();
  // Comparing with true makes a missing user or an unset flag count as no.
  const isDev = useSessionState(({ user }) => user?.isDev === true);
  const requests = useSessionState(({ incoming }) => incoming.length);
  // Rooms are counted, not people: two rooms with three callers and one give 2. The selector
  // returns a number because a filtered array would be a new value each time.
  const calls = useSessionState(
    ({ rooms }) => rooms.filter((room) => callersIn(room.voiceParticipants).length > 0).length,
  );
  const invitations = usePartyStatus(({ invites }) => invites.length);
  const hasAppUpdate = useHasAppUpdate();

  const open = (tab: Tab) => {
    haptic();
    go({ kind: 'openTab', tab });
  };

  return (
    <nav className={css.bar} aria-label="Разделы">
      {TABS.filter(({ id }) => id !== 'dev' || isDev).map(({ id, label, icon }) => (
        <button
          key={id}
          type="button"
          className={css.tab}
          aria-current={id === activeTab ? 'page' : undefined}
          onClick={() => open(id)}
          {...(id === 'dev' && { 'data-qel-mobile-dev-tab': 'true' })}
        >
          <Icon of={icon} />
          {label}
          {id === 'friends' && <TabCount value={requests} noun={REQUESTS} />}
          {id === 'calls' && <TabCount value={calls} noun={CALLS} />}
          {id === 'apps' && <TabCount value={invitations} noun={INVITATIONS} />}
          {id === 'profile' && <TabCount value={hasAppUpdate ? 1 : 0} noun={UPDATES} />}
        </button>
      ))}
    </nav>
  );
}

/**
 * A zero is passed on to Count like other values. The update on the profile tab is a yes or no,
 * turned into 1 or 0 to fit.
 */
function TabCount({ value, noun }: { value: number; noun: NounForms }) {
  return (
    <span className={css.count}>
      <Count value={value} size="small" label={pluralForm(value, noun)} />
    </span>
  );
}
