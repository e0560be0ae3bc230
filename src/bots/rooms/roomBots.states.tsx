/*
 * Shows the settings panel in four states for the gallery, with no network. Each state builds its
 * own session whose fetch answers from the given list, so the panel runs its usual loading and
 * error paths.
 */
import { useState } from 'react';
import type { OwnUser } from '../../../protocol/records';
import { createServerAccess } from '../../core/server/serverAccess';
import type { Environment } from '../../core/session/environment';
import { showStates } from '../../widgets/gallery/states';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { standInSession } from '../../widgets/testing/standInSession';
import RoomBotSettingsPanel from './RoomBotSettingsPanel';

/**
 * Fields left out get their defaults when the list is normalized. The second bot has no
 * hasRoomKey, so its status is the missing key, although it is paused too.
 */
const bots = [
  {
    id: 'guide',
    username: 'guide_bot',
    name: 'Проводник',
    hasRoomKey: true,
    traits: 'Знает все тропы',
    currentTopic: 'Поход на Ладогу',
  },
  {
    id: 'captain',
    username: 'captain_bot',
    name: 'Капитан с очень длинным именем',
    enabled: false,
    personaMode: 'character',
  },
];

/** Its server gives the list, or nothing, and refuses every change. */
function sessionWith(list: object | undefined) {
  // Without a list the GET gets a 500 as well, which brings up the load error.
  const fetch: typeof window.fetch = async (_, init) =>
    list && init?.method === 'GET' ? Response.json(list) : Response.json({}, { status: 500 });
  const storage = { getItem: () => null, setItem() {}, removeItem() {}, names: () => [] };
  const environment = { server: createServerAccess({ storage, fetch, homeUrl: '' }) } as Environment;
  // Subscribing has to return a function, since the store calls it when the last viewer leaves.
  const subscribe = () => () => undefined;
  return standInSession(
    { user: { id: 'anna', isDev: true } as OwnUser },
    { environment, registerAbility: subscribe, onMembersChange: subscribe },
  );
}

function Bots({ list, canManage = true }: { list?: object; canManage?: boolean }) {
  // The initializer runs once per mount. A new session at each render would lose the loaded list.
  const [session] = useState(() => sessionWith(list));
  return (
    <SessionProvider session={session}>
      <div style={{ maxWidth: 420 }}>
        <RoomBotSettingsPanel roomId="hike" canManageGroup={canManage} onBotsChanged={() => undefined} />
      </div>
    </SessionProvider>
  );
}

/**
 * A list without serviceConfigured counts as not configured, so the third state also shows the
 * banner, in the developer's wording because the user has isDev.
 */
export default showStates('Бот в группе', {
  'Для владельца': () => <Bots list={{ bots, serviceConfigured: true }} />,
  'Для участника': () => <Bots list={{ bots: bots.slice(0, 1), serviceConfigured: true }} canManage={false} />,
  'Нет ни бота, ни ключа': () => <Bots list={{ bots: [] }} />,
  'Список не загрузился': () => <Bots />,
});
