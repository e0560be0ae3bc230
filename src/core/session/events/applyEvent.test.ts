/*
 * Runs applyEvent over tables of cases, once with the compact and once with the wide layout
 * policy. A case names one event, what differs from the usual state and moment, and a see function
 * that reduces the resulting Change to the few values compared. The small helpers above the tables
 * do most of that reducing: room order, unread count, ids of the open messages, kinds of effects,
 * notification text. At the end the tables are joined into one list, and makeState builds the
 * state anew for each run.
 */
import { describe, expect, it } from 'vitest';
import type { VoiceParticipant } from '../../../../protocol/records';
import { compact, wide } from '../layoutPolicy';
import type { Moment, SessionEvent } from '../sessionEvent';
import { findRoom, type SessionState } from '../sessionState';
import {
  anna,
  away,
  boris,
  glancing,
  looking,
  makeMessage,
  makeRoom,
  makeState,
  openGroup,
} from '../testing/testRecords';
import { applyEvent } from './applyEvent';
import type { Change } from './change';

/**
 * One row of a table. Without state the fixtures stand as they are, and without moment the reader
 * counts as looking at the screen; the runner at the end fills both in.
 */
interface Case {
  when: string;
  state?: Partial<SessionState>;
  moment?: Moment;
  event: SessionEvent;
  /** What is looked at afterwards. */
  see(change: Change): unknown;
  /**
   * Compared with toEqual, so arrays and objects match by content, and a property that is
   * undefined counts as absent.
   */
  compact: unknown;
  /** Absent when both layouts agree. */
  wide?: unknown;
}

/**
 * With counted false the room list has not included this message yet, so the unread count still
 * has to rise. Cases override single fields by spreading it.
 */
const newMessage: SessionEvent = { kind: 'message:new', message: makeMessage('m2'), counted: false };
/**
 * Put on stored messages to show that an edit does not wipe their reactions.
 */
const thumbsUp = { emoji: '👍', count: 1, userIds: ['anna'] };
/**
 * The cast lets a participant do with the fields needed here. It equals what pressed('boris')
 * builds, so a state that holds caller and an event from callOf('boris') describe the same press.
 */
const caller = { socketId: 's', pressId: 'boris', userId: 'boris', displayName: 'Борис' } as VoiceParticipant;
/** "boris" and "boris again" are two presses of the same person. */
const pressed = (...presses: string[]) =>
  presses.map((pressId) => ({ ...caller, pressId, userId: pressId.split(' ')[0] as string }));
/**
 * The event lists everybody in the call, not just who is new: callOf('boris', 'vera') after a
 * state with caller means that vera has joined. She keeps the socketId and display name of caller;
 * only her pressId and userId differ.
 */
const callOf = (...presses: string[]): SessionEvent => ({
  kind: 'voice:room-state',
  roomId: 'group',
  participants: pressed(...presses),
});
/**
 * Shares socketId and pressId with caller, so userId, name and isBot are all that set it apart.
 */
const bot = { ...caller, userId: 'masha', displayName: 'Маша', isBot: true };
/** The server names the bot last. */
const withBot = (event: SessionEvent): SessionEvent =>
  event.kind === 'voice:room-state' ? { ...event, participants: [...event.participants, bot] } : event;

/**
 * One string shows both which rooms are there and in which order.
 */
const order = ({ state }: Change) => state.rooms.map(({ id }) => id).join();
const group = ({ state }: Change) => findRoom(state, 'group');
const chat = ({ state }: Change) => findRoom(state, 'dm');
/**
 * Gives undefined once the room is gone, which a comparison with 0 would not accept.
 */
const unread = (change: Change) => group(change)?.unreadCount;
/**
 * Gives undefined when no room is open, but an empty string for an open room without messages.
 */
const openIds = ({ state }: Change) => state.open?.messages.map(({ id }) => id).join();
/** The effects, without those for lists outside the open room. */
const effects = (change: Change) =>
  change.effects.flatMap(({ kind }) => (kind === 'emitMessageChange' ? [] : [kind])).join();
/**
 * Title and body of the first notification, or undefined if the event announces nothing.
 */
const notification = (change: Change) =>
  change.effects.flatMap((effect) =>
    effect.kind === 'notify' ? [`${effect.request.title}: ${effect.request.body}`] : [],
  )[0];

/**
 * The first three rows look at the same event from different sides. The fixtures list dm before
 * group, so "group,dm" shows that the room moved to the front; its count goes from 0 to 1, and the
 * title joins room and sender because it is not a direct chat.
 */
const messageCases: Case[] = [
  { when: 'a message comes', event: newMessage, see: order, compact: 'group,dm' },
  { when: 'a message comes', event: newMessage, see: unread, compact: 1 },
  { when: 'a message comes', event: newMessage, see: notification, compact: 'group • Борис: Текст m2' },
  {
    when: 'a message comes that the room list has counted',
    event: { ...newMessage, counted: true },
    // The count stays as the list gave it, or the message would count twice. The reader still has
    // to hear of it.
    see: (change) => [unread(change), effects(change)],
    compact: [0, 'notify'],
  },
  {
    when: 'a message comes into the chat on the screen',
    state: { open: openGroup(makeMessage('m1')) },
    event: newMessage,
    // The message joins the open list and the count stays 0; markRead takes the place of notify.
    see: (change) => [openIds(change), unread(change), effects(change)],
    compact: ['m1,m2', 0, 'markRead'],
  },
  {
    when: 'a message comes while the window is visible without the focus',
    state: { open: openGroup() },
    moment: glancing,
    event: newMessage,
    // The layouts differ in what counts as reading. For compact a visible window is enough; wide
    // also wants the focus, and so counts the message and announces it.
    see: (change) => [unread(change), effects(change)],
    compact: [0, 'markRead'],
    wide: [1, 'notify'],
  },
  {
    when: 'a message comes while the Android app rests, whose push service announces it',
    moment: { ...away, isShellAsleep: true },
    event: newMessage,
    // The count still rises, but there is no notify effect, or the same message would be announced
    // twice.
    see: (change) => [unread(change), effects(change)],
    compact: [1, ''],
  },
  {
    when: 'one writes on another device',
    event: { ...newMessage, message: makeMessage('m2', { senderId: 'anna' }) },
    // The sender anna is the reader herself, so nothing is counted or announced, while the preview
    // still moves on to m2.
    see: (change) => [unread(change), effects(change), group(change)?.lastMessage?.id],
    compact: [0, '', 'm2'],
  },
  {
    when: 'a late message is older than the last one',
    state: { open: openGroup(makeMessage('m3')), rooms: [makeRoom('group', { lastMessage: makeMessage('m3') })] },
    event: newMessage,
    // m2 has to land before m3 instead of at the end, and an older message must not replace the
    // preview.
    see: (change) => [openIds(change), group(change)?.lastMessage?.id],
    compact: ['m2,m3', 'm3'],
  },
  {
    when: 'a late message belongs to a page that is not loaded yet',
    state: {
      open: { roomId: 'group', messages: [makeMessage('m3')], phase: 'ready', hasMore: true, loadingOlder: false },
    },
    event: newMessage,
    see: openIds,
    compact: 'm3',
  },
  {
    when: 'a message comes for a room that is gone',
    event: { ...newMessage, message: makeMessage('m2', { roomId: 'left' }) },
    // A message does not bring its room back: the list keeps its starting order, and nobody is
    // notified.
    see: (change) => [order(change), effects(change)],
    compact: ['dm,group', ''],
  },
  {
    when: 'a message is edited',
    state: { open: openGroup(makeMessage('m1', { reactions: [thumbsUp] })) },
    event: { kind: 'message:updated', message: makeMessage('m1', { text: 'Новый', editedAt: 5 }) },
    // The event names no reactions, so the one already on m1 has to survive: the text changes in
    // the open list and in the preview, while the number of reactions stays 1.
    see: (change) => {
      const shown = change.state.open?.messages[0];
      return [shown?.text, shown?.reactions.length, group(change)?.lastMessage?.text];
    },
    compact: ['Новый', 1, 'Новый'],
  },
  {
    when: 'the last message of a closed room is edited',
    state: {
      rooms: [makeRoom('group', { lastMessage: makeMessage('m1', { reactions: [thumbsUp] }) })],
    },
    event: { kind: 'message:updated', message: makeMessage('m1', { text: 'Новый' }) },
    // With the room closed, the preview is the only copy of the message here, so the reactions
    // have to be kept there too.
    see: (change) => [group(change)?.lastMessage?.text, group(change)?.lastMessage?.reactions],
    compact: ['Новый', [thumbsUp]],
  },
  {
    when: 'the newest message is deleted',
    state: { open: openGroup(makeMessage('m0'), makeMessage('m1')) },
    event: { kind: 'message:deleted', messageId: 'm1', roomId: 'group', newLastMessage: makeMessage('m0') },
    // The preview comes from newLastMessage in the event, not from the messages that happen to be
    // loaded.
    see: (change) => [openIds(change), group(change)?.lastMessage?.id],
    compact: ['m0', 'm0'],
  },
  {
    when: 'the only message is deleted, which may be unread',
    state: { rooms: [makeRoom('group', { lastMessage: makeMessage('m1'), unreadCount: 1 })] },
    event: { kind: 'message:deleted', messageId: 'm1', roomId: 'group', newLastMessage: null },
    // Here null says that no message is left. The event does not tell whether the deleted one was
    // unread, so the rooms are loaded again to get a correct count.
    see: (change) => [group(change)?.lastMessage, effects(change)],
    compact: [null, 'reloadRooms'],
  },
  {
    when: 'an older message is deleted',
    event: { kind: 'message:deleted', messageId: 'm0', roomId: 'group' },
    // Without the newLastMessage field, as opposed to null, the preview stays.
    see: (change) => group(change)?.lastMessage?.id,
    compact: 'm1',
  },
  {
    when: 'somebody reads',
    state: {
      open: openGroup(
        makeMessage('m1', { senderId: 'anna' }),
        makeMessage('m2'),
        makeMessage('m3', { senderId: 'anna' }),
      ),
    },
    event: { kind: 'messages:read', roomId: 'group', readerId: 'boris', readAt: 2 },
    // What boris has read are the messages of others up to readAt. So m1 from anna turns read, m2
    // is his own and stays as it was, and m3 is newer than readAt 2.
    see: ({ state }) => state.open?.messages.map(({ isRead }) => isRead),
    compact: [true, false, false],
  },
  {
    when: 'one reads on another device',
    state: { rooms: [makeRoom('group', { unreadCount: 4 })] },
    event: { kind: 'messages:read', roomId: 'group', readerId: 'anna', readAt: 2 },
    see: unread,
    compact: 0,
  },
  {
    when: 'a voice note is played',
    state: { open: openGroup(makeMessage('m1')) },
    event: { kind: 'message:listened', messageId: 'm1', roomId: 'group', listenedAt: 7 },
    // Two copies of the message change: the open one gets the time 7, and the preview gets its
    // isListened flag.
    see: (change) => [change.state.open?.messages[0]?.listenedAt, group(change)?.lastMessage?.isListened],
    compact: [7, true],
  },
  {
    when: 'a poll gets a vote',
    state: { open: openGroup(makeMessage('m1')) },
    event: {
      kind: 'poll:updated',
      messageId: 'm1',
      roomId: 'group',
      pollId: 'p',
      pollData: {
        id: 'p',
        question: 'Когда?',
        options: [],
        isAnonymous: false,
        isMultiple: false,
        totalVotes: 1,
        closed: false,
      },
    },
    // Both copies of the message take the new poll data, or the chat and the room list would show
    // different totals.
    see: (change) => [
      change.state.open?.messages[0]?.pollData?.totalVotes,
      group(change)?.lastMessage?.pollData?.totalVotes,
    ],
    compact: [1, 1],
  },
];

/**
 * The starting list is "dm,group", and group begins with 3 members and anna as createdBy, so the
 * expected values read as differences from that.
 */
const roomCases: Case[] = [
  {
    when: 'a room is added',
    event: { kind: 'room:added', room: makeRoom('new') },
    // The new room goes to the front, ahead of rooms that were there before.
    see: (change) => [order(change), effects(change)],
    compact: ['new,dm,group', 'joinRoom'],
  },
  {
    when: 'the room on the screen is added again, with its key',
    state: { open: openGroup() },
    event: { kind: 'room:added', room: makeRoom('group', { encryptedCode: 'copy' }) },
    // The id is already known, so the room is replaced where it stands and not listed twice. Since
    // the key may open messages that could not be read before, the room on the screen is loaded
    // again as well.
    see: (change) => [order(change), effects(change), group(change)?.encryptedCode],
    compact: ['dm,group', 'joinRoom,reloadOpenRoom', 'copy'],
  },
  {
    when: 'the room on the screen is deleted',
    state: { open: openGroup(), typing: { group: [{ userId: 'boris', name: 'Борис' }] } },
    event: { kind: 'room:deleted', roomId: 'group' },
    // Nothing of the room may stay behind: it leaves the list, closes on the screen and takes its
    // typing entry along.
    see: (change) => [order(change), change.state.open, change.state.typing, effects(change)],
    compact: ['dm', null, {}, 'forgetRoom'],
  },
  {
    when: 'somebody removes the reader from the room on the screen',
    state: { open: openGroup() },
    event: { kind: 'room:kicked', roomId: 'group' },
    // Looks at the last effect alone, which carries the notice. The notice names the room, so the
    // name has to be taken before the room leaves the list.
    see: (change) => [order(change), change.effects.at(-1)],
    compact: ['dm', { kind: 'showNotice', text: 'Вас исключили из «group»' }],
  },
  {
    when: 'somebody removes one from another room',
    event: { kind: 'room:kicked', roomId: 'group' },
    // The room was not on the screen, so it goes without a notice.
    see: (change) => [order(change), effects(change)],
    compact: ['dm', 'forgetRoom'],
  },
  {
    when: 'a room loses its owner and says nothing of its size',
    event: { kind: 'room:updated', id: 'group', name: 'Новое', displayName: 'Новое', displayAvatar: '', createdBy: '' },
    // Compact accepts the empty createdBy as it comes, while wide keeps anna. The event has no
    // memberCount, and the known 3 must not be lost over that.
    see: (change) => [group(change)?.displayName, group(change)?.createdBy, group(change)?.memberCount],
    compact: ['Новое', '', 3],
    wide: ['Новое', 'anna', 3],
  },
  {
    when: 'a pin is taken off with other changes of the room',
    state: { rooms: [makeRoom('group', { pinnedMessageId: 'm1', pinnedBy: 'anna', pinnedAt: 1 })] },
    event: { kind: 'room:updated', id: 'group', name: 'g', displayName: 'g', displayAvatar: '', pinnedMessageId: null },
    // Here null is a value that overwrites the stored pin, unlike a field that is left out.
    see: (change) => group(change)?.pinnedMessageId,
    compact: null,
  },
  {
    when: 'somebody leaves',
    event: { kind: 'room:member-left', roomId: 'group', userId: 'boris', memberCount: 7, newOwnerId: 'vera' },
    // The count is taken from the event and not reckoned from the old one: 3 becomes 7.
    see: (change) => [group(change)?.memberCount, group(change)?.createdBy, effects(change)],
    compact: [7, 'vera', 'emitMembersChange'],
  },
  {
    when: 'the last other member leaves',
    state: { rooms: [makeRoom('group', { memberCount: 1 })] },
    event: { kind: 'room:member-left', roomId: 'group', userId: 'boris' },
    // The event brings no number. Whatever is reckoned instead must not reach 0, because the
    // reader is still in the room.
    see: (change) => group(change)?.memberCount,
    compact: 1,
  },
  {
    when: 'one leaves on another device',
    event: { kind: 'room:member-left', roomId: 'group', userId: 'anna' },
    // The one who left is the reader, so the room itself goes, and no change of members is
    // reported for it.
    see: (change) => [order(change), effects(change)],
    compact: ['dm', 'forgetRoom'],
  },
  {
    when: 'somebody without a name leaves',
    event: { kind: 'room:member-left', roomId: 'group' },
    see: order,
    compact: 'dm',
    wide: 'dm,group',
  },
  {
    when: 'members change, with a number',
    event: { kind: 'room:members-changed', roomId: 'group', memberCount: 4, createdBy: 'vera' },
    // Both layouts take the number, but only compact takes the new owner, in line with the
    // room:updated case above.
    see: (change) => [group(change)?.memberCount, group(change)?.createdBy, effects(change)],
    compact: [4, 'vera', 'emitMembersChange'],
    wide: [4, 'anna', 'emitMembersChange'],
  },
  {
    when: 'members change, nobody says how',
    event: { kind: 'room:members-changed', roomId: 'group' },
    see: effects,
    compact: 'reloadRooms,emitMembersChange',
    wide: 'emitMembersChange',
  },
  {
    when: 'the list comes without the room on the screen',
    state: { open: openGroup() },
    event: { kind: 'rooms:loaded', rooms: [makeRoom('dm')] },
    // A loaded list is complete, so a room missing from it is treated as gone and closes even
    // while it is on the screen.
    see: (change) => [order(change), change.state.open, effects(change)],
    compact: ['dm', null, 'forgetRoom'],
  },
  {
    when: 'the list brings the key of what could not be read',
    state: { open: openGroup(makeMessage('m1', { text: '🔒 [Зашифрованное сообщение]' })) },
    event: { kind: 'rooms:loaded', rooms: [makeRoom('dm'), makeRoom('group', { encryptedCode: 'copy' })] },
    see: effects,
    compact: 'reloadOpenRoom',
  },
  {
    when: 'a preview becomes readable after a newer message has come',
    event: { kind: 'rooms:previews', messages: [makeMessage('m0')] },
    // The message m0 is older than the preview m1, so it arrives too late to be used.
    see: (change) => group(change)?.lastMessage?.id,
    compact: 'm1',
  },
];

/**
 * Which changes of the participants ring. Presses already seen, bots, the reader herself and a
 * call that she is in stay silent. In a group a new person rings in compact even when the call is
 * under way, but not in wide; in a direct chat a new press of the same friend rings in both.
 */
const callCases: Case[] = [
  {
    when: 'a call begins',
    event: callOf('boris'),
    see: notification,
    compact: '📞 group: Борис в голосовом звонке — нажмите, чтобы присоединиться',
    wide: '📞 group: Борис начал(а) голосовой звонок',
  },
  {
    when: 'a call begins in a room with an endless name',
    state: { rooms: [makeRoom('group', { displayName: 'я'.repeat(1_000_000) })] },
    event: callOf('boris'),
    // Splitting at the colon leaves the title. Of a million letters 200 remain before the
    // ellipsis, which is the cut excerpt makes when announceCall gives it no length.
    see: (change) => notification(change)?.split(':')[0],
    compact: `📞 ${'я'.repeat(200)}…`,
  },
  {
    when: 'a second person joins',
    state: { rooms: [makeRoom('group', { voiceParticipants: [caller] })] },
    event: callOf('boris', 'vera'),
    see: effects,
    compact: 'offerCall,notify',
    wide: '',
  },
  {
    when: 'somebody joins the call on a second device',
    state: { rooms: [makeRoom('group', { voiceParticipants: [caller] })] },
    event: callOf('boris', 'boris again'),
    see: effects,
    compact: '',
  },
  {
    when: 'a friend calls from another device while the first still counts as in the call',
    state: { rooms: [makeRoom('group', { type: 'dm', voiceParticipants: [caller] })] },
    event: callOf('boris', 'boris again'),
    see: effects,
    compact: 'offerCall,notify',
  },
  {
    when: 'a friend joins with a second device on a server that passes no presses on',
    state: { rooms: [makeRoom('group', { type: 'dm', voiceParticipants: [{ ...caller, pressId: '' }] })] },
    event: {
      kind: 'voice:room-state',
      roomId: 'group',
      participants: ['s', 'second'].map((socketId) => ({ ...caller, socketId, pressId: '' })),
    },
    see: effects,
    compact: '',
  },
  {
    when: 'a caller is back after a break',
    state: { seenPresses: { group: ['boris'] } },
    event: callOf('boris'),
    see: effects,
    compact: '',
  },
  {
    when: 'the same person calls again',
    state: { seenPresses: { group: ['boris'] } },
    event: callOf('boris again'),
    see: effects,
    compact: 'offerCall,notify',
  },
  {
    when: 'somebody joins a call that was declined',
    state: { rooms: [makeRoom('group', { voiceParticipants: [caller] })] },
    moment: { ...looking, isDeclined: () => true },
    event: callOf('boris', 'vera'),
    // Here effects is the list in the change, not the helper of that name. An effect other than
    // notify maps to false, so [false, true] reads as offerCall followed by a quiet notification:
    // declining silences the call but does not hide it. In wide a second person causes no effect,
    // hence the empty list.
    see: ({ effects }) => effects.map((effect) => effect.kind === 'notify' && effect.request.isQuiet),
    compact: [false, true],
    wide: [],
  },
  {
    when: 'the device wakes up, and who called before it slept calls again',
    state: { rooms: [makeRoom('group', { voiceParticipants: [caller] })] },
    event: { kind: 'rooms:loaded', rooms: [makeRoom('group', { voiceParticipants: pressed('boris again') })] },
    see: effects,
    compact: 'offerCall,notify',
  },
  {
    when: 'the list brings a call that began while the connection was away',
    event: { kind: 'rooms:loaded', rooms: [makeRoom('group', { voiceParticipants: [caller] })] },
    see: notification,
    compact: '📞 group: Борис в голосовом звонке — нажмите, чтобы присоединиться',
    wide: '📞 group: Борис начал(а) голосовой звонок',
  },
  {
    when: 'the first list brings a call',
    state: { roomsPhase: 'loading', rooms: [] },
    event: { kind: 'rooms:loaded', rooms: [makeRoom('group', { voiceParticipants: [caller] })] },
    see: effects,
    compact: '',
  },
  {
    when: 'a call begins while the app sleeps, whose own service rings',
    moment: { ...away, isShellAsleep: true },
    event: callOf('boris'),
    see: effects,
    compact: 'offerCall',
  },
  { when: 'one joins on another device', event: callOf('boris', 'anna'), see: effects, compact: '' },
  {
    when: 'a bot comes into the call',
    state: { rooms: [makeRoom('group', { voiceParticipants: [caller] })] },
    event: withBot(callOf('boris')),
    see: effects,
    compact: '',
  },
  {
    when: 'a bot is there first',
    state: { rooms: [makeRoom('group', { voiceParticipants: [bot] })] },
    event: withBot(callOf('boris')),
    see: notification,
    compact: '📞 group: Борис в голосовом звонке — нажмите, чтобы присоединиться',
    wide: '📞 group: Борис начал(а) голосовой звонок',
  },
  {
    when: 'somebody joins the call that one is in',
    moment: { ...looking, isInCall: () => true },
    event: callOf('boris'),
    // Nobody needs to be called, yet the list of participants must still be updated, so it holds
    // one person afterwards.
    see: (change) => [effects(change), group(change)?.voiceParticipants.length],
    compact: ['', 1],
  },
];

/**
 * The state holds copies of a person in rooms, messages and friends. These cases check that the
 * copies change together.
 */
const peopleCases: Case[] = [
  {
    when: 'a friend comes online',
    state: { friends: [{ friendshipId: 'f', status: 'accepted', user: boris }] },
    event: { kind: 'user:presence', userId: 'boris', online: true, lastSeen: 9 },
    // Three places are touched: the direct chat, its dmPeer and the entry among the friends.
    see: (change) => [chat(change)?.online, chat(change)?.dmPeer?.lastSeen, change.state.friends[0]?.user.online],
    compact: [true, 9, true],
  },
  {
    when: 'a friend takes another name and key',
    state: {
      open: { roomId: 'dm', messages: [makeMessage('m1')], phase: 'ready', hasMore: false, loadingOlder: false },
    },
    event: { kind: 'user:updated', id: 'boris', displayName: 'Боря', publicKeyJwk: 'key 2' },
    // The name is replaced in the chat's title, in the preview of another room and in the loaded
    // messages. The new key cannot be patched in like that, so the open room is loaded again.
    see: (change) => [
      chat(change)?.displayName,
      group(change)?.lastMessage?.senderDisplayName,
      change.state.open?.messages[0]?.senderDisplayName,
      effects(change),
    ],
    compact: ['Боря', 'Боря', 'Боря', 'reloadOpenRoom'],
  },
  {
    when: 'the own profile changes on another device',
    event: { kind: 'user:updated', id: anna.id, displayName: 'Аня' },
    see: effects,
    compact: 'mergeUser',
  },
  {
    when: 'somebody types',
    event: { kind: 'typing:update', roomId: 'group', userId: 'boris', user: boris, isTyping: true },
    // The name is stored beside the id. An entry must not stay for good, so expireTyping goes with
    // it.
    see: (change) => [change.state.typing, effects(change)],
    compact: [{ group: [{ userId: 'boris', name: 'Борис' }] }, 'expireTyping'],
  },
  {
    when: 'somebody has long stopped typing',
    state: { typing: { group: [{ userId: 'boris', name: 'Борис' }] } },
    event: { kind: 'typing:expired', roomId: 'group', userId: 'boris' },
    // With the last person gone the room's key goes too, leaving an empty object and not an empty
    // list under group.
    see: ({ state }) => state.typing,
    compact: {},
  },
];

/**
 * Events that leave the state as it is and ask for a single effect.
 */
const accountCases: Case[] = [
  {
    when: 'the account is deleted',
    event: { kind: 'auth:deleted' },
    // Compares whole effects and not just their kinds, because the notice must tell the reader why
    // the session ended.
    see: (change) => change.effects,
    compact: [{ kind: 'endSession', notice: 'Этот аккаунт удалён.' }],
  },
  {
    when: 'the password was changed elsewhere',
    event: { kind: 'auth:password-changed' },
    see: (change) => change.effects,
    compact: [{ kind: 'endSession', notice: 'Пароль аккаунта был изменён. Войдите с новым паролем.' }],
  },
  { when: 'a member needs a key', event: { kind: 'room:key-request' }, see: effects, compact: 'shareKeysSoon' },
  { when: 'a key is changed', event: { kind: 'room:key-rotated' }, see: effects, compact: 'reloadRooms' },
  { when: 'friends change', event: { kind: 'friends:updated' }, see: effects, compact: 'reloadFriends' },
];

// The const assertion makes each pair a tuple, so layout and policy get types of their own and not
// a union of both.
describe.each([
  ['compact', compact],
  ['wide', wide],
] as const)('%s layout', (layout, policy) => {
  // Vitest fills $when in from the row, so a failing test is named after its case.
  it.each([...messageCases, ...roomCases, ...callCases, ...peopleCases, ...accountCases])(
    '$when',
    ({ state, moment = looking, event, see, ...expected }) => {
      // The rest object holds compact and, where given, wide, so the next line can ask whether
      // wide is there at all.
      const change = applyEvent(makeState(state), event, policy, moment);
      // Asks for the presence of wide and not for its value. An empty string is a real
      // expectation, as when a second person joins a call, and must not fall back to compact.
      expect(see(change)).toEqual(layout === 'wide' && 'wide' in expected ? expected.wide : expected.compact);
    },
  );
});
