/*
 * Provides sample states of the watch party's cards for the gallery. The sample room and chat pass
 * through the same normalizers as protocol data, so the cards receive complete records although
 * the samples leave fields out. The new room form needs only a session; the other cards also need
 * the party store to be filled, which a wrapper does when it mounts.
 */
import { type ComponentType, useLayoutEffect } from 'react';
import { normalizePartyChatMessage, normalizePartyState } from '../../../../protocol/media/normalizeParty';
import type { OwnUser } from '../../../../protocol/records';
import { showStates } from '../../../widgets/gallery/states';
import { SessionProvider } from '../../../widgets/session/SessionProvider';
import { standInSession } from '../../../widgets/testing/standInSession';
import { watchParty } from '../watchParty';
import { PartyChat } from './company/PartyChat';
import { PartyPeople } from './company/PartyPeople';
import { NewPartyForm } from './lobby/NewPartyForm';
import { QueueCard } from './queue/QueueCard';

/**
 * The id matches the host of the sample room and the userId put into the store, so the session and
 * the party agree on who is looking.
 */
const session = standInSession({ user: { id: 'anna', displayName: 'Анна' } as OwnUser });

/**
 * The samples cover uneven cases: a member with a pause request, one with a long name and no
 * online flag, and a title repeated three times to fill its row. A currentIndex of -1 equals no
 * row's index, so no track is marked as current.
 */
const party = normalizePartyState({
  party: {
    id: 'evening',
    name: 'Вечер кино',
    hostUserId: 'anna',
    members: [
      { userId: 'anna', username: 'anna', displayName: 'Анна', online: true, isHost: true },
      { userId: 'lev', username: 'lev', displayName: 'Лев', online: true, pauseRequested: true },
      { userId: 'marina', username: 'marina', displayName: 'Марина Константиновна Ветрова-Ладожская' },
    ],
    queue: [
      { id: 'dawn', title: 'Рассвет на Ладоге', kind: 'video', duration: 754, addedByName: 'Анна' },
      { id: 'long', title: 'Очень длинная песня о дороге домой '.repeat(3), kind: 'audio', addedByName: 'Лев' },
    ],
    playback: { currentIndex: -1 },
  },
})?.party;

/**
 * The normalizer may give nothing for a line. The empty array then makes flatMap drop it, so the
 * result holds only messages.
 */
const chat = [
  { id: '1', kind: 'system', text: 'Лев вошёл в комнату' },
  { id: '2', senderId: 'lev', senderDisplayName: 'Лев', text: 'Поставьте на паузу, я за чаем' },
  { id: '3', senderId: 'anna', senderDisplayName: 'Анна', text: 'Ждём' },
].flatMap((line) => normalizePartyChatMessage({ ...line, createdAt: Date.now() }) ?? []);

/** The page has one party, so all the cards show the same one, as its host sees it. */
function InParty({ Piece }: { Piece: ComponentType<{ compact: boolean }> }) {
  // The cards first render with whatever the store holds, then this fills it before the browser
  // paints, so that first state is not seen.
  useLayoutEffect(() => watchParty.store.setState({ userId: 'anna', party, chat }), []);
  return (
    <SessionProvider session={session}>
      <Piece compact={innerWidth < 768} />
    </SessionProvider>
  );
}

/**
 * The width is read at render time only, so resizing the window does not by itself switch a card
 * between its arrangements.
 */
export default showStates('Совместный просмотр', {
  'Новая комната': () => (
    <SessionProvider session={session}>
      <NewPartyForm compact={innerWidth < 768} isMainAction />
    </SessionProvider>
  ),
  Очередь: () => <InParty Piece={QueueCard} />,
  Участники: () => <InParty Piece={PartyPeople} />,
  Чат: () => <InParty Piece={PartyChat} />,
});
